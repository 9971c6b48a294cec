#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"

namespace Kova
{

/// Corrects cross-talk with fixed weights for a site and its four direct neighbours.
class BayerCrossTalkCorrection : public ImageOperation
{
public:
    /// For even rows; in odd ones `above` and `below` change places.
    struct Weights
    {
        double beside;
        double above;
        double below;
        double centre;
    };

    static const ParameterTable<BayerCrossTalkCorrection>& parameters();

    Weights weights() const;

    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    ImageShape outputShape(const ImageShape& input) const override { return {1, input.rows, input.cols}; }
    void compute(const Image& input, Image& output, Frame& frame) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    double m_central = 1.0; ///< 0: whatever makes the weights add up to 1
    double m_horizontal = 0.0;
    double m_vertical = 0.0;
    double m_verticalSkew = 0.0;
};

}

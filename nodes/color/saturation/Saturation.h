#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"

namespace Kova
{

/// Scales the saturation in the model of hue, lightness and saturation. Results are cut, not rounded.
class Saturation : public ImageOperation
{
public:
    static const ParameterTable<Saturation>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    void compute(const Image& input, Image& output, Frame& frame) const override;
    void row(ConstRows in, Rows out, int width, int y) const override;
    int computedPlanes() const override { return keepsColors() ? 0 : 3; }
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    /// The way there and back would lose a code here and there.
    bool keepsColors() const { return m_factor == 1.0; }

    double m_factor = 1.0;
};

}

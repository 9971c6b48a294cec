#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"
#include "nodes/shared/PixelBlocks.h"

namespace Kova
{

/// Replaces red, green and blue by one weighted sum of them.
class Monochrome : public ImageOperation
{
public:
    static const ParameterTable<Monochrome>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    bool isIdentity() const override { return m_inputIsGrey; }
    void row(ConstRows in, Rows out, int width, int y) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    double weightSum() const { return (m_greenWeight + m_redWeight) + m_blueWeight; }
    Rgb effectiveWeights() const;

    double m_redWeight = 0.2126;
    double m_greenWeight = 0.7152;
    double m_blueWeight = 0.0722;
    bool m_normalizes = true; ///< the weights are scaled to a sum of 1

    bool m_inputIsGrey = false;
};

}

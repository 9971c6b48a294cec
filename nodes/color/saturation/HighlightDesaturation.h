#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"
#include "nodes/shared/PixelBlocks.h"

namespace Kova
{

/// Fades the darkest and the brightest pixels to the grey of their luma.
class HighlightDesaturation : public ImageOperation
{
public:
    static const ParameterTable<HighlightDesaturation>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    void compute(const Image& input, Image& output, Frame& frame) const override;
    void row(ConstRows in, Rows out, int width, int y) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    /// Those of ITU-R BT.601.
    static constexpr Rgb lumaWeights{0.299, 0.587, 0.114};

    double greyShare(double luma) const;

    // Lumas from 0 to 1. Colour sets in between dark and low, and fades between mid and high.
    double m_dark = 0.0;
    double m_low = 0.05;
    double m_mid = 0.85;
    double m_high = 0.95;
};

}

/*
 * Fades pixels to grey where their luma is very low or very high, and keeps the colours in
 * between. prepare refuses images with too few planes and thresholds out of order; row then finds
 * the share of grey from the luma and blends by it. The shader carries its own copy of the ramps,
 * so a change to greyShare has to be made there too.
 */
#include "nodes/color/saturation/HighlightDesaturation.h"

#include "nodes/shared/FrameLog.h"

namespace Kova
{

const ParameterTable<HighlightDesaturation>& HighlightDesaturation::parameters()
{
    using Self = HighlightDesaturation;
    static const ParameterTable<Self> table{
        {"setDarkThreshold", &Self::m_dark, "0.0"},
        {"setLowThreshold", &Self::m_low, "0.05"},
        {"setMidThreshold", &Self::m_mid, "0.85"},
        {"setHighThreshold", &Self::m_high, "0.9"},
    };
    return table;
}

void HighlightDesaturation::prepare(Frame& /*frame*/, const ImageShape& input)
{
    if (input.planes < 3)
        throw ErrorValue("number of colors to small (%d), must be 3 at least", input.planes);
    // Equal neighbours pass. In this order a ramp that is reached has a divisor above 0, and its
    // share stays between 0 and 1.
    if (m_dark > m_low || m_low > m_mid || m_mid > m_high)
        throw ErrorValue("thresholds (%f, %f,%f,%f) are not monotone", m_dark, m_low, m_mid, m_high);
}

void HighlightDesaturation::compute(const Image& input, Image& output, Frame& frame) const
{
    logFrame(frame, "HighlightDesaturationCpuNode processing %dx%dx%d, w=(%f,%f,%f) dark,low,mid,high=(%f,%f,%f,%f)",
             shapeOf(input), lumaWeights.red, lumaWeights.green, lumaWeights.blue, m_dark, m_low, m_mid, m_high);
    ImageOperation::compute(input, output, frame);
}

/// In this order no luma reaches a ramp between equal thresholds.
double HighlightDesaturation::greyShare(double luma) const
{
    if (luma < m_dark)
        return 1.0;
    // With dark 0 and low 0.05, a luma of 0.01 gives 0.8. The share falls to 0 at low.
    if (luma < m_low)
        return (m_low - luma) / (m_low - m_dark);
    if (luma <= m_mid)
        return 0.0;
    // With mid 0.85 and high 0.9, a luma of 0.875 gives 0.5.
    return luma < m_high ? (luma - m_mid) / (m_high - m_mid) : 1.0;
}

void HighlightDesaturation::row(ConstRows in, Rows out, int width, int /*y*/) const
{
    forEachPixel(in, out, width, [this](const Rgb& pixel) {
        constexpr double scale = 65536.0;
        const double luma =
            ((pixel.green * lumaWeights.green + pixel.red * lumaWeights.red) + pixel.blue * lumaWeights.blue) / scale;
        const double share = greyShare(luma);
        // Brings the luma back to the scale of the samples. At a luma of 0.875 and a share of 0.5
        // this is 28672, and a red of 60000 becomes 30000 + 28672 = 58672.
        const double grey = (share * luma) * scale;
        const auto blend = [=](double value) { return ((1.0 - share) * value + grey) + 0.5; };
        return Rgb{blend(pixel.red), blend(pixel.green), blend(pixel.blue)};
    });
}

GpuPasses HighlightDesaturation::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    constexpr const char* text = R"(
float greyShare(float luma)
{
    if (luma <= dark)
        return 1.0;
    if (luma < low)
        return (low - luma) / (low - dark);
    if (luma <= mid)
        return 0.0;
    return luma < high ? (luma - mid) / (high - mid) : 1.0;
}
void main()
{
    vec3 color = pixel().rgb;
    float luma = dot(color, weights);
    gl_FragColor = opaque(mix(color, vec3(luma), greyShare(luma)));
})";
    return {GpuPass(text)
                .uniform("weights", {lumaWeights.red, lumaWeights.green, lumaWeights.blue})
                .uniform("dark", m_dark)
                .uniform("low", m_low)
                .uniform("mid", m_mid)
                .uniform("high", m_high)};
}

}

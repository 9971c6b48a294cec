#include "nodes/color/balance/ColorOffset.h"

#include "foundation/TargetClones.h"
#include "nodes/shared/FrameLog.h"

#include <utility>

namespace Kova
{
namespace
{

KOVARAW_CLONES
void addToSamples(const std::uint16_t* in, std::uint16_t* out, int width, int offset)
{
    // Beyond this every sample ends at black or white anyway, and the sum could overflow.
    const int bounded = std::clamp(offset, -65535, 65535);
    for (int x = 0; x < width; ++x)
        out[x] = static_cast<std::uint16_t>(std::min(std::max(in[x] + bounded, 0), 65535));
}

}

const ParameterTable<ColorOffset>& ColorOffset::parameters()
{
    using Self = ColorOffset;
    static const ParameterTable<Self> table{
        Parameter<Self>("offset", "setColorOffset", &Self::setAll, "0")
            .type(ValueType::Int)
            .description("Offset added to red, green and blue. Can be negative."),
        Parameter<Self>::undeclared("setRedColorOffset", &Self::offsetOf<0>),
        Parameter<Self>::undeclared("setGreenColorOffset", &Self::offsetOf<1>),
        Parameter<Self>::undeclared("setBlueColorOffset", &Self::offsetOf<2>),
    };
    return table;
}

const ParameterTable<ColorOffsetRgb>& ColorOffsetRgb::parameters()
{
    using Self = ColorOffsetRgb;
    static const ParameterTable<Self> table{
        Parameter<Self>::undeclared("setColorOffset", &Self::setAll),
        {"redOffset", "setRedColorOffset", &Self::offsetOf<0>, "0"},
        {"greenOffset", "setGreenColorOffset", &Self::offsetOf<1>, "0"},
        {"blueOffset", "setBlueColorOffset", &Self::offsetOf<2>, "0"},
    };
    return table;
}

bool ColorOffset::setAll(const boost::any& value)
{
    const int offset = boost::any_cast<int>(value);
    const std::array<int, 3> offsets{offset, offset, offset};
    return std::exchange(m_offsets, offsets) != offsets;
}

void ColorOffset::compute(const Image& input, Image& output, Frame& frame) const
{
    logFrame(frame, "ColorOffsetCpuNode processing %dx%dx%d, offsets: r %d, g %d, b %d", shapeOf(input), m_offsets[0],
             m_offsets[1], m_offsets[2]);
    ImageOperation::compute(input, output, frame);
}

void ColorOffset::row(ConstRows in, Rows out, int width, int /*y*/) const
{
    for (int plane = 0; plane < std::min(in.planes(), 3); ++plane)
        addToSamples(in[plane], out[plane], width, m_offsets[static_cast<std::size_t>(plane)]);
}

GpuPasses ColorOffset::gpuPasses(Frame& frame, const ImageShape& input) const
{
    const auto [red, green, blue] = m_offsets;
    logDrawing(frame, "ColorOffsetGpuNode processing %dx%d, offsets: r %d, g %d, b %d", input, red, green, blue);
    return {GpuPass("void main() { gl_FragColor = clamp(pixel() + offsets, 0.0, 1.0); }")
                .uniform("offsets", {red / 65535.0, green / 65535.0, blue / 65535.0, 0.0})};
}

}

/*
 * Adds a whole-number offset to red, green and blue, set by one value for all or by one for each
 * colour. Both parameter tables write to the same m_offsets, whichever message arrives, and differ
 * in which parameters they declare. compute and gpuPasses leave the arithmetic to the shared base
 * class.
 */
#include "nodes/color/balance/ColorOffset.h"

#include "nodes/shared/FrameLog.h"

#include <utility>

namespace Kova
{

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

// The cast comes first, so a value that holds no int throws and leaves the offsets alone. The
// result tells whether anything changed: from 5, 5, 5 a new 5 gives false, from 5, 0, 0 it gives
// true.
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

GpuPasses ColorOffset::gpuPasses(Frame& frame, const ImageShape& input) const
{
    return offsetPasses(frame, "ColorOffsetGpuNode processing %dx%d, offsets: r %d, g %d, b %d", input);
}

}

#include "nodes/shared/OffsetOperation.h"

#include "foundation/TargetClones.h"
#include "nodes/shared/FrameLog.h"

namespace Kova
{
namespace
{

KOVARAW_CLONES
void addToSamples(const std::uint16_t* in, std::uint16_t* out, int width, int offset)
{
    // Beyond this every sample ends at black or white anyway.
    const int bounded = std::clamp(offset, -65535, 65535);
    // What stays within these limits also stays within the samples once the offset is added.
    const auto low = static_cast<std::uint16_t>(std::max(0, -bounded));
    const auto high = static_cast<std::uint16_t>(65535 - std::max(0, bounded));
    const auto summand = static_cast<std::uint16_t>(bounded);
#if !defined(__clang__)
#pragma GCC ivdep // the output is the input or lies apart from it
#endif
    for (int x = 0; x < width; ++x)
        out[x] = static_cast<std::uint16_t>(std::min(std::max(in[x], low), high) + summand);
}

}

void OffsetOperation::row(ConstRows in, Rows out, int width, int /*y*/) const
{
    for (int plane = 0; plane < std::min(in.planes(), 3); ++plane)
        addToSamples(in[plane], out[plane], width, m_offsets[static_cast<std::size_t>(plane)]);
}

GpuPasses OffsetOperation::offsetPasses(const Frame& frame, const char* format, const ImageShape& input) const
{
    const auto [red, green, blue] = m_offsets;
    logDrawing(frame, format, input, red, green, blue);
    return {GpuPass("void main() { gl_FragColor = clamp(pixel() + offsets, 0.0, 1.0); }")
                .uniform("offsets", {red / 65535.0, green / 65535.0, blue / 65535.0, 0.0})};
}

}

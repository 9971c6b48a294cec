#include "nodes/shared/QLutCurve.h"

#include "foundation/ErrorValue.h"
#include "foundation/TargetClones.h"
#include "foundation/memory/ReadAhead.h"

#include <algorithm>

namespace Kova
{
namespace
{

/// Consecutive input values, and the codes that share them out.
struct Segment
{
    int start;
    int width;
    int firstCode;
    double codesPerValue;

    std::uint16_t codeOf(int offset) const
    {
        return static_cast<std::uint16_t>(firstCode + static_cast<int>(offset * codesPerValue));
    }
};

void compress(std::uint16_t* entries, const Segment& segment)
{
    for (int k = 0; k < segment.width; ++k)
        entries[segment.start + k] = segment.codeOf(k);
}

/// A code becomes the mean of the values that share it.
void expand(std::uint16_t* entries, const Segment& segment)
{
    for (int k = 0; k < segment.width;) {
        const std::uint16_t code = segment.codeOf(k);
        std::uint32_t sum = 0;
        std::uint32_t count = 0;
        for (; k < segment.width && segment.codeOf(k) == code; ++k, ++count)
            sum += static_cast<std::uint32_t>(segment.start + k);
        entries[code] = static_cast<std::uint16_t>(sum / count);
    }
}

/// Octave i, from 1 on, is the line 512 i + value / 2^i. The curve is the lowest of these lines.
KOVARAW_CLONES
void compressOctaves(const std::uint16_t* in, std::uint16_t* out, int width)
{
    const auto convert = [=](std::ptrdiff_t x) {
        const std::uint16_t value = in[x];
        // Minima of signed numbers are the ones that every instruction set has. Cut off, the two steepest lines fit.
        const auto dark = static_cast<std::int16_t>(std::min<std::uint16_t>(value, 8191));
        std::int16_t code = std::min(dark, static_cast<std::int16_t>(512 + (dark >> 1)));
        for (int octave = 2; octave <= 6; ++octave)
            code = std::min(code, static_cast<std::int16_t>(512 * octave + (value >> octave)));
        out[x] = static_cast<std::uint16_t>(code);
    };
    forEachColumn(width, convert, in);
}

/// The slope doubles at the codes 1024, 1536 ... 3584, so the curve is a sum of ramps that start there. What is no code
/// of 12 bits becomes 0.
KOVARAW_CLONES
void expandOctaves(const std::uint16_t* in, std::uint16_t* out, int width)
{
    const auto ramp = [](std::int16_t value, std::int16_t start) { return (value > start ? value : start) - start; };
    const auto convert = [=](std::ptrdiff_t x) {
        const auto code = static_cast<std::int16_t>(in[x]);
        // These start half a code early: a code stands for the middle of its values.
        int steepRamps = 0;
        for (int knee = 3584; knee >= 1536; knee -= 512)
            steepRamps =
                2 * steepRamps + ramp(static_cast<std::int16_t>(2 * code), static_cast<std::int16_t>(2 * knee - 1));
        const auto value = static_cast<std::uint16_t>(code + ramp(code, 1024) + steepRamps);
        out[x] = in[x] >> 12 == 0 ? value : 0;
    };
    forEachColumn(width, convert, in);
}

}

void compandOctaves(const std::uint16_t* in, std::uint16_t* out, int width, QLutDirection direction)
{
    direction == QLutDirection::Compress ? compressOctaves(in, out, width) : expandOctaves(in, out, width);
}

void fillQLut(std::uint16_t* entries, const std::vector<int>& points, const std::vector<int>& levels,
              QLutDirection direction)
{
    int start = 0;
    int firstCode = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const int level = i < levels.size() ? levels[i] : 1 << std::min<std::size_t>(i, 30);
        if (level < 1 || points[i] < 0 || points[i] > 65535)
            throw ErrorValue("invalid quantisation segment (point %d, level %d)", points[i], level);
        const int width = points[i] + 1 - start;
        const int codes = width / level;
        if (width > 0) {
            const Segment segment{start, width, firstCode, static_cast<double>(codes) / width};
            direction == QLutDirection::Compress ? compress(entries, segment) : expand(entries, segment);
        }
        firstCode += codes;
        start = points[i] + 1;
    }
}

}

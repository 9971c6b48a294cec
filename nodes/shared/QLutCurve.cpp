#include "nodes/shared/QLutCurve.h"

#include "foundation/ErrorValue.h"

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

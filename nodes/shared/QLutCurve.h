#pragma once

#include <cstdint>
#include <vector>

namespace Kova
{

enum class QLutDirection
{
    Expand,  ///< 12 to 16 bits
    Compress ///< 16 to 12 bits
};

/// Segment i ends at point i and has one code for every level[i] values; missing levels are 2 to the power i.
void fillQLut(std::uint16_t* entries, const std::vector<int>& points, const std::vector<int>& levels,
              QLutDirection direction);

/// What the table for the points 1023, 2047, 4095 ... 65535 gives, without the table. `out` may be `in`.
void compandOctaves(const std::uint16_t* in, std::uint16_t* out, int width, QLutDirection direction);

}

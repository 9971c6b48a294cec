#pragma once

#include <algorithm>
#include <cstdint>

namespace Kova
{

/// NaN gives 0.
inline double clampToSampleRange(double value)
{
    return std::min(std::max(0.0, value), 65535.0);
}

/// The one way from a computed number to a sample: cut, not rounded. NaN and negatives give 0.
inline std::uint16_t toSample(double value)
{
    return static_cast<std::uint16_t>(static_cast<std::int32_t>(clampToSampleRange(value)));
}

}

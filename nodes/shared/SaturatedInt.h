#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace Kova
{

/// Cut towards zero. What doesn't fit gives the nearest number that does, NaN gives 0.
inline std::int32_t saturatedInt(double value)
{
    return static_cast<std::int32_t>(std::isnan(value) ? 0.0 : std::min(std::max(value, -2147483648.0), 2147483647.0));
}

}

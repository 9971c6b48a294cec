#pragma once

#include <cstdint>

namespace Kova
{

/// The most pixels of a picture whose size comes from a file or a parameter: a few bytes can ask for any size.
constexpr std::int64_t maxImagePixels = std::int64_t{1} << 28;

}

#pragma once

#include "graph/node/ImageOperation.h"

#include <cstdint>

namespace Kova
{

/// Throws where an input with pixels would give an output without, or one with more than maxImagePixels.
void requireOutputSize(const ImageShape& input, std::int64_t rows, std::int64_t cols);

}

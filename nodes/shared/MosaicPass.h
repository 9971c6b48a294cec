#pragma once

#include "Portabel/GpuNodes/GpuPass.h"

namespace Kova
{

/// The white balance of a mosaic, by the parity of row and column.
using CellGains = std::array<std::array<double, 2>, 2>;

/// A pass that balances a mosaic and mirrors it into a margin, as the functions of MosaicRows.h do on the CPU. Its text
/// may call:
///
///     ivec2 site()                           the input pixel that the output pixel shows
///     float balanced(float value, ivec2 at)  times the gain of that site, around the black level; 0 to 1
GpuPass mosaicPass(const std::string& text, const CellGains& gains, int blackLevel, int overscan);

}

#pragma once

#include "Portabel/CordalIP/CordalMatrix.h"

#include <cstdint>

namespace Kova
{

/// The white balance of one row of a mosaic.
struct RowBalance
{
    double evenGain; ///< of the columns 0, 2, ...
    double oddGain;
    int blackLevel;
    int bitDepth; ///< 1 to 16
};

/// Multiplies around the black level, with the gains cut to 13 binary places; NaN counts as 0. `out` may be `in`.
void balanceRow(const std::uint16_t* in, std::uint16_t* out, int width, const RowBalance& balance);

/// Throws where a mosaic is too small to be mirrored into a margin of this width.
void checkOverscan(int overscan, int rows, int cols);
/// Continues a row by `overscan` samples on both sides, the edge not repeated, so that colours keep their places.
void mirrorEnds(std::uint16_t* row, int width, int overscan);
/// Fills the first and the last `overscan` rows in the same way, once all others are complete.
void mirrorTopAndBottom(Tobrik::matrix<std::uint16_t>& framed, int overscan);

}

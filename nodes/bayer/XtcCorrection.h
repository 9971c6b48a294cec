#pragma once

#include "nodes/bayer/BayerXtcLuts.h"

namespace Kova
{

/// The cross-talk correction of a mosaic, row by row.
struct XtcCorrection
{
    /// So many rows and columns at each edge stay as they are.
    static constexpr int border = 2;
    static bool touchesRow(int y, int rows) { return y >= border && y < rows - border; }

    /// `out` holds a copy of row y, of which only the corrected sites are written. None of them is a neighbour of
    /// another, so `out` may be `row`, and the rows around it may be corrected already.
    void correctRow(const std::uint16_t* above, const std::uint16_t* row, const std::uint16_t* below,
                    std::uint16_t* out, int width, int y) const;

    const BayerXtcLuts& luts;
    const XtcIndexTable& index;
    bool isTetrahedral;
};

}

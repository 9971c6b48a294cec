/*
 * Builds the text of a lookup table with three grid points per axis.
 */
#pragma once

#include "foundation/Text.h"

#include <cmath>
#include <string>

namespace Kova::test
{

/// A table with a correction at every vertex.
inline std::string fullXtcTable()
{
    std::string text = "XTCLUT\nN 3\nVERTICES 0 9900\n";
    const int grid[] = {0, 900, 9900};
    // Row 1 reads 900 0 0 76 -168; the remainders keep corrections within -300 to 300.
    for (int row = 0; row < 27; ++row)
        text += formatString("%d %d %d %d %d\n", grid[row % 3], grid[row / 9], grid[row / 3 % 3], row * 977 % 601 - 300,
                             row * 733 % 601 - 300);
    return text;
}

}

/*
 * Interpolates green from the direct neighbours, along one direction where the activities differ
 * enough, and then red and blue as the mean of two neighbours plus a share of the green detail.
 * Both steps are handed to greenGuided as a pair of row functions.
 */
#include "nodes/debayer/simple/GreenGuided.h"

#include "foundation/TargetClones.h"

#include <algorithm>

namespace Kova
{
namespace
{

// The limit isn't needed here, since a mean can't exceed its largest sample.
KOVARAW_CLONES
void interpolateGreen(const Window& mosaic, std::uint16_t* __restrict green, int sites, int threshold, int /*limit*/)
{
    const Window m = mosaic;
    for (int i = 0; i < sites; ++i) {
        const Activity activity = greenActivity(m, i);
        const int rowSum = m(i, 0, -1) + m(i, 0, 1);
        const int columnSum = m(i, -1, 0) + m(i, 1, 0);
        // More activity along the row selects the column, and so does a tie. Halves round up: 10
        // and 13 give 12.
        const int directed = ((activity.horizontal >= activity.vertical ? columnSum : rowSum) + 1) >> 1;
        // With a threshold of 0 every site is directed; the mean of four is for smaller
        // differences.
        const bool isDirected = std::abs(activity.horizontal - activity.vertical) >= threshold;
        green[i] = static_cast<std::uint16_t>(isDirected ? directed : (rowSum + columnSum + 2) >> 2);
    }
}

KOVARAW_CLONES
void interpolateColor(const BetweenRows& rows, std::uint16_t* __restrict color, int sites, int limit)
{
    const BetweenRows r = rows;
    for (int i = 0; i < sites; ++i) {
        const int colorSum = r.colorA[i] + r.colorB[i];
        const int greenSum = r.greenA[i] + r.greenB[i];
        const int detail = r.green[i] - ((greenSum + 1) >> 1);
        // The product needs up to 51 bits, so it is exact, and stays so with an offset that makes cutting round down.
        constexpr int offset = 1 << 14;
        constexpr double scale = 1.0 / (std::int64_t{1} << 37);
        // The share shrinks as the greens get brighter, but stays positive because greenSum is at
        // most 131070. Green 21000 between two of 20000, with a colorSum of 30000, gives 34.18, so
        // 15000 becomes 15034.
        const double product = static_cast<double>(detail) * (3 * 65536 - greenSum) * colorSum;
        const int change = static_cast<int>(product * scale + offset) - offset;
        color[i] = static_cast<std::uint16_t>(std::min(std::max(change + ((colorSum + 1) >> 1), 0), limit));
    }
}

}

GreenGuidedMethod zarn1Method()
{
    return {interpolateGreen, interpolateColor};
}

StripeJob zarn1(const DebayerTask& task)
{
    return greenGuided(task, zarn1Method());
}

}

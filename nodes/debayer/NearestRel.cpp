#include "nodes/debayer/GreenGuided.h"

#include "foundation/TargetClones.h"

#include <algorithm>

namespace Kova
{
namespace
{

KOVARAW_CLONES
void interpolateGreen(const Window& mosaic, std::uint16_t* __restrict green, int sites, int threshold)
{
    const Window m = mosaic;
    for (int i = 0; i < sites; ++i) {
        const Activity activity = greenActivity(m, i);
        const int horizontal = activity.horizontal + std::abs(m(i, 0, -2) - 2 * m(i, 0, 0) + m(i, 0, 2));
        const int vertical = activity.vertical + std::abs(m(i, -2, 0) - 2 * m(i, 0, 0) + m(i, 2, 0));
        const int rowSum = m(i, 0, -1) + m(i, 0, 1);
        const int columnSum = m(i, -1, 0) + m(i, 1, 0);
        const int directed = ((horizontal < vertical ? rowSum : columnSum) + 1) >> 1;
        const bool isDirected = std::max(horizontal, vertical) >= threshold;
        green[i] = static_cast<std::uint16_t>(isDirected ? directed : (rowSum + columnSum + 2) >> 2);
    }
}

/// Half the mean of both neighbours, half the one whose green is nearer, in the ratio of the greens.
KOVARAW_CLONES
void interpolateColor(const BetweenRows& rows, std::uint16_t* __restrict color, int sites)
{
    const BetweenRows r = rows;
    for (int i = 0; i < sites; ++i) {
        const int green = r.green[i];
        const bool isANearer = std::abs(r.greenA[i] - green) < std::abs(r.greenB[i] - green);
        const int nearColor = isANearer ? r.colorA[i] : r.colorB[i];
        const int nearGreen = isANearer ? r.greenA[i] : r.greenB[i];
        // Below 2^32, so the quotient never rounds up to the next whole number. Beyond 2^18 the result is white anyway.
        const double ratio = static_cast<double>(green + 1) * nearColor / (nearGreen + 1);
        const int limitedRatio = static_cast<int>(std::min(ratio, 262144.0));
        const int mean = (r.colorA[i] + r.colorB[i]) >> 1;
        color[i] = static_cast<std::uint16_t>(std::min((mean + limitedRatio) >> 1, 65535));
    }
}

}

StripeJob nearestRel(const DebayerTask& task)
{
    return greenGuided(task, {interpolateGreen, interpolateColor});
}

}

#include "nodes/bayer/deadpixel/RepairRules.h"

namespace Kova::Zarn2
{
namespace
{

/// Around a green site these are green, around a red one blue, and the other way round.
int diagonalMean(const SiteView& site)
{
    return mean(site.corners(1, 1), markedSample);
}

}

int green(const SiteView& site, const RepairSettings& /*settings*/)
{
    return site.isGreen() ? diagonalMean(site) : site.value();
}

/// The other chroma colour at this place, plus the median of the differences between the two colours around it.
int chroma(const SiteView& site, const RepairSettings& /*settings*/)
{
    if (site.isGreen())
        return site.value();
    constexpr int steps[][2] = {{-2, 0}, {-2, -2}, {-2, 2}, {0, -2}, {0, 0}, {0, 2}, {2, -2}, {2, 2}, {2, 0}};
    int differences[std::size(steps)];
    int count = 0;
    for (const auto& [dy, dx] : steps) {
        const int own = dy == 0 && dx == 0 ? mean(site.ring()) : site.at(dy, dx);
        const int other = diagonalMean(site.moved(dy, dx));
        if (!isMarked(own) && !isMarked(other))
            differences[count++] = own - other;
    }
    int median = 0;
    if (count > 0) {
        // Of an even number the last one is left out.
        const int middle = (count - 1) / 2;
        std::nth_element(differences, differences + middle, differences + 2 * middle + 1);
        median = differences[middle];
    }
    return std::clamp(median + diagonalMean(site), 0, 65535);
}

}

#include "nodes/bayer/deadpixel/RepairRules.h"

namespace Kova::Dravin
{
namespace
{

/// The four directions through a site. On a tie the earlier one wins.
constexpr RingPlace pairs[][2] = {{Left, Right}, {Up, Down}, {UpLeft, DownRight}, {UpRight, DownLeft}};

/// The sound member nearest to the reference, which stands in where there is none. Within a direction the second
/// member wins a tie.
int select(const Ring& ring, int reference)
{
    const Ring ordered{ring[Right],     ring[Left],   ring[Down],     ring[Up],
                       ring[DownRight], ring[UpLeft], ring[DownLeft], ring[UpRight]};
    return closest(ordered, reference, reference);
}

int meanOfDirections(const Ring& ring)
{
    const auto join = [](int first, int second) { return pairMean(first, second, markedSample); };
    const auto along = [&](const RingPlace(&pair)[2]) { return join(ring[pair[0]], ring[pair[1]]); };
    return join(join(along(pairs[0]), along(pairs[1])), join(along(pairs[2]), along(pairs[3])));
}

/// Of the directions with two sound members; the mark where there is none.
int meanOfSmoothestDirection(const Ring& ring)
{
    int estimate = markedSample;
    int smallest = std::numeric_limits<int>::max();
    for (const auto& [first, second] : pairs) {
        const int gradient = std::abs(ring[first] - ring[second]);
        if (!isMarked(ring[first]) && !isMarked(ring[second]) && gradient < smallest) {
            smallest = gradient;
            estimate = (ring[first] + ring[second]) / 2;
        }
    }
    return estimate;
}

/// Keeps, replaces or blends an extremum. The limits are fixed: the node's parameters have no say here.
/// `nearestDirect` is asked only between the two limits.
template <class NearestDirect>
int decide(int value, int estimate, const NearestDirect& nearestDirect)
{
    constexpr int darkOffset = 1024;
    const int level = (value + estimate - 2 * darkOffset) / 2;
    const int difference = std::abs(value - estimate);
    if (difference <= level * 24 / 64)
        return value;
    if (difference >= level * 80 / 64)
        return estimate;
    const int direct = nearestDirect();
    const bool liesBetweenValueAndDirect = value < estimate ? estimate <= direct : estimate >= direct;
    return liesBetweenValueAndDirect ? estimate : ((value + estimate) * 216 / 2 + 40 * value) / 256;
}

}

int closestToMean(const SiteView& site, const RepairSettings& /*settings*/)
{
    const Ring ring = site.ring();
    return select(ring, meanOfDirections(ring));
}

int closestToGradientEstimate(const SiteView& site, const RepairSettings& /*settings*/)
{
    const Ring ring = site.ring();
    return select(ring, meanOfSmoothestDirection(ring));
}

int gradientEstimate(const SiteView& site, const RepairSettings& settings)
{
    return settings.shown(RepairSettings::StaticFull | RepairSettings::StaticMix,
                          meanOfSmoothestDirection(site.ring()));
}

int outlierAmongSound(const SiteView& site, const RepairSettings& /*settings*/)
{
    const int value = site.value();
    const int estimate = site.limitedToRing();
    if (isMarked(estimate))
        return value;
    return decide(value, estimate, [&] { return closest(site.directNeighbours(), value, value); });
}

/// Marks count as values like any other.
int outlierAmongAll(const SiteView& site, const RepairSettings& settings)
{
    const int value = site.value();
    const auto nearestDirect = [&] {
        const Quartet direct = site.directNeighbours();
        return *std::min_element(direct.begin(), direct.end(),
                                 [&](int a, int b) { return std::abs(a - value) < std::abs(b - value); });
    };
    return settings.shown(RepairSettings::DynamicStrong | RepairSettings::DynamicWeak,
                          decide(value, site.limitedToRing(), nearestDirect));
}

}

/*
 * Computes replacement values for single mosaic sites, each rule reading its surroundings through
 * a SiteView and returning a number without writing anything. Rules for marked sites start from
 * the eight nearest samples of the same colour, or, when comparing contexts, from sites two steps
 * away. Some return an existing sample near a reference value, others the mean of a direction
 * chosen by comparing scored candidates. The two blending rules also weigh in a direct neighbour
 * of another colour, using limits relative to the dark offset.
 */
#include "nodes/bayer/deadpixel/RepairRules.h"

namespace Kova::Orvel
{
namespace
{

/// A ring whose marked members are filled in from those beside them, as far as that goes, with its four means.
struct MendedRing
{
    explicit MendedRing(const SiteView& site) : members(site.ring())
    {
        // A target lies between its two sources on the ring, so two marked members side by side
        // block each other and both stay marked. For the same reason a filled value is not a
        // source for another fill, and the order of the steps doesn't affect the result.
        constexpr RingPlace steps[][3] = {
            {UpLeft, Left, Up},    {UpRight, Right, Up},     {DownLeft, Down, Left},      {DownRight, Down, Right},
            {Up, UpRight, UpLeft}, {Left, DownLeft, UpLeft}, {Right, DownRight, UpRight}, {Down, DownRight, DownLeft},
        };
        for (const auto& [target, first, second] : steps)
            if (isMarked(members[target]) && !isMarked(members[first]) && !isMarked(members[second]))
                members[target] = (members[first] + members[second]) / 2;
    }

    int horizontal() const { return (members[Left] + members[Right]) / 2; }
    int vertical() const { return (members[Up] + members[Down]) / 2; }
    int falling() const { return (members[UpLeft] + members[DownRight]) / 2; }
    int rising() const { return (members[UpRight] + members[DownLeft]) / 2; }

    Ring members;
};

// The meaning of the score depends on the function that compares: `smoother` prefers a small one,
// `higherScoring` a great one.
struct Candidate
{
    int value;
    int score;
};

/// The second on a tie.
Candidate higherScoring(Candidate first, Candidate second)
{
    return first.score > second.score ? first : second;
}

/// The one whose gradient is clearly smaller, else their mean.
Candidate smoother(Candidate first, Candidate second)
{
    // A score wins only if 5/4 of it, cut to an integer, is still below the other. Scores of 79
    // and 100 give 98 < 100, so the first wins; 80 and 100 give 100 < 100, so the two are
    // averaged.
    if (first.score * 10 / 8 < second.score)
        return first;
    if (second.score * 10 / 8 < first.score)
        return second;
    // The averaged score goes into the next comparison, where the merged candidate competes like a
    // single one.
    return {(first.value + second.value) / 2, (first.score + second.score) / 2};
}

// If both direct neighbours are marked, the four samples at two rows and one column away stand in;
// they have the same colour as those neighbours.
int horizontalContext(const SiteView& site)
{
    return pairMean(site.at(0, -1), site.at(0, 1), mean(site.corners(2, 1)));
}

int verticalContext(const SiteView& site)
{
    return pairMean(site.at(-2, 0), site.at(2, 0), mean(site.corners(1, 2)));
}

/// Wraps around below the dark offset, where no difference reaches it any more.
unsigned threshold(int level, unsigned limit, const RepairSettings& settings)
{
    return ((static_cast<unsigned>(level) - static_cast<unsigned>(settings.darkOffset)) * limit) >> 6;
}

// Unsigned, to be compared with `threshold` without a change of sign.
unsigned distance(int a, int b)
{
    return static_cast<unsigned>(std::abs(a - b));
}

int blend(int sameColor, int direct, const RepairSettings& settings)
{
    // Signed, so that the products stay in int. With alpha 216, values of 2000 and 1000 give
    // (432000 + 40000) >> 8 = 1843.
    const int alpha = static_cast<int>(settings.alpha);
    return (alpha * sameColor + (256 - alpha) * direct) >> 8;
}

}

// Returns a real sample, which keeps one odd member from shifting the result: seven members of
// 1000 and one of 3000 have the mean 1250, and 1000 is chosen. If all are marked, the result is
// the mark.
int closestToMean(const SiteView& site, const RepairSettings& /*settings*/)
{
    const Ring ring = site.ring();
    return closest(ring, mean(ring));
}

int closestWithinDirectMeans(const SiteView& site, const RepairSettings& /*settings*/)
{
    const Ring ring = site.ring();
    const int estimate = mean(ring);
    // A pair without a sound member falls back to the estimate, which then is itself a bound, so
    // the clamp changes nothing. Otherwise an estimate of 1000 between means of 1200 and 1400
    // becomes 1200.
    const int vertical = pairMean(site.at(-1, 0), site.at(1, 0), estimate);
    const int horizontal = pairMean(site.at(0, -1), site.at(0, 1), estimate);
    return closest(ring, std::clamp(estimate, std::min(vertical, horizontal), std::max(vertical, horizontal)));
}

int closestWithinRingMeans(const SiteView& site, const RepairSettings& /*settings*/)
{
    const Ring ring = site.ring();
    // Given a list, std::minmax returns copies, so the bounds outlive the temporaries. A direction
    // with both members marked contributes 0 and thereby lifts the lower bound.
    const auto [least, greatest] =
        std::minmax({pairMean(ring[Up], ring[Down]), pairMean(ring[Left], ring[Right]),
                     pairMean(ring[UpLeft], ring[DownRight]), pairMean(ring[UpRight], ring[DownLeft])});
    return closest(ring, std::clamp(mean(site.directNeighbours()), least, greatest));
}

/// The site two steps away whose surroundings are most like those of this one.
int closestInContext(const SiteView& site, const RepairSettings& /*settings*/)
{
    // Even steps keep the colour. The contexts of these sites reach two further, so the site must
    // be at least four away from each edge.
    constexpr int steps[][2] = {{-2, 0}, {-2, -2}, {-2, 2}, {0, -2}, {0, 2}, {2, -2}, {2, 2}, {2, 0}};
    const int vertical = verticalContext(site);
    const int horizontal = horizontalContext(site);
    Candidate best{markedSample, std::numeric_limits<int>::max()};
    for (const auto& [dy, dx] : steps) {
        const SiteView other = site.moved(dy, dx);
        const int score = std::abs(vertical - verticalContext(other)) + std::abs(horizontal - horizontalContext(other));
        // The strict comparison lets the earlier step win a tie. If all candidates are marked, the
        // initial mark is returned.
        if (!isMarked(other.value()) && score < best.score)
            best = {other.value(), score};
    }
    return best.value;
}

int alongSmallestGradient(const SiteView& site, const RepairSettings& /*settings*/)
{
    const MendedRing ring(site);
    // The names follow the order of RingPlace and must change with it.
    const auto [u, ul, ur, l, r, dl, dr, d] = ring.members;
    // From one member to the opposite one, alone or with those on both sides of each.
    const auto gradient = [](int centres, int flanks) {
        // Flanks that agree with the centre raise the gradient, but opposing ones can't hide it:
        // 100 with 50 gives 150, while 100 with -80 still gives 100.
        return std::max(std::abs(centres + flanks), std::abs(centres));
    };
    const Candidate axial = smoother({ring.horizontal(), gradient(l - r, ul + dl - ur - dr)},
                                     {ring.vertical(), gradient(u - d, ul + ur - dl - dr)});
    const Candidate diagonal =
        smoother({ring.falling(), gradient(ul - dr, u + l - r - d)}, {ring.rising(), gradient(ur - dl, u + r - l - d)});
    return smoother(axial, diagonal).value;
}

/// The mean of the direction that stands out most from the two members across it.
int farthestFromCrossing(const SiteView& site, const RepairSettings& /*settings*/)
{
    const MendedRing ring(site);
    // Sums both distances: a vertical mean of 1500 between 1000 and 1100 scores 500 + 400 = 900.
    const auto against = [&](int value, RingPlace first, RingPlace second) {
        return Candidate{value, std::abs(ring.members[first] - value) + std::abs(ring.members[second] - value)};
    };
    const Candidate axial = higherScoring(against(ring.vertical(), Left, Right), against(ring.horizontal(), Up, Down));
    const Candidate diagonal =
        higherScoring(against(ring.rising(), UpLeft, DownRight), against(ring.falling(), UpRight, DownLeft));
    // Ties go to the second throughout, so a flat ring ends with the falling diagonal.
    return higherScoring(axial, diagonal).value;
}

int farthestFromMean(const SiteView& site, const RepairSettings& /*settings*/)
{
    const MendedRing ring(site);
    // The level comes from the ring before mending, so filled members don't count in it. At a
    // level of 1100, a direction mean of 1400 beats one of 1000 by 300 to 100.
    const auto deviating = [level = mean(site.ring())](int value) { return Candidate{value, std::abs(value - level)}; };
    const Candidate axial = higherScoring(deviating(ring.horizontal()), deviating(ring.vertical()));
    const Candidate diagonal = higherScoring(deviating(ring.falling()), deviating(ring.rising()));
    return higherScoring(axial, diagonal).value;
}

int blendMarked(const SiteView& site, const RepairSettings& settings)
{
    const int estimate = closestToMean(site, settings);
    // Returned without `shown`, so `visualized` has no effect while blending is off.
    if (settings.extra == RepairSettings::Extra::Off)
        return estimate;
    const int direct = closest(site.directNeighbours(), estimate);
    const bool isFar = distance(direct, estimate) > threshold((estimate + direct) / 2, settings.weakLimit, settings);
    // Positive replaces fully where the direct neighbour is far and blends where it is near;
    // Negative does the opposite.
    if (isFar == (settings.extra == RepairSettings::Extra::Positive))
        return settings.shown(RepairSettings::StaticFull, estimate);
    return settings.shown(RepairSettings::StaticMix, blend(estimate, direct, settings));
}

int blendOutlier(const SiteView& site, const RepairSettings& settings)
{
    const int value = site.value();
    const int estimate = site.limitedToRing();
    const int level = (estimate + value) / 2;
    // A site that is no extremum equals its estimate, so its distance is 0 and it is returned
    // here. For value 4000, estimate 3000, offset 1024 and limit 24, the threshold is 2476 * 24 >>
    // 6 = 928, and the distance of 1000 goes on.
    if (distance(estimate, value) <= threshold(level, settings.sameColorLimit, settings))
        return value;
    // Nearest to the value, not to the estimate: a direct neighbour that is close to the value
    // supports it, and the repair is softened towards that neighbour.
    const int direct = closest(site.directNeighbours(), value);
    if (distance(direct, value) < threshold(level, settings.weakLimit, settings))
        return settings.shown(RepairSettings::DynamicWeak, blend(estimate, direct, settings));
    return settings.shown(RepairSettings::DynamicStrong, estimate);
}

}

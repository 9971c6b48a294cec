#pragma once

#include "nodes/bayer/deadpixel/SiteView.h"

namespace Kova
{

/// What the rules take from the node's parameters.
struct RepairSettings
{
    /// The kinds of repair; those named in `visualized` paint their site in place of repairing it.
    enum Repair
    {
        DynamicStrong = 1, ///< an outlier is replaced
        DynamicWeak = 2,   ///< an outlier is blended
        StaticFull = 4,    ///< a marked site is replaced
        StaticMix = 8      ///< a marked site is blended
    };
    /// Whether marked sites are blended with a direct neighbour: never, where it is near in value, or where it is far.
    enum class Extra
    {
        Off,
        Positive,
        Negative
    };

    int shown(int repairs, int value) const { return visualized & repairs ? 32768 : value; }

    unsigned sameColorLimit; ///< in 64ths of the level above the dark offset
    unsigned weakLimit;
    unsigned alpha; ///< in 256ths
    int darkOffset;
    int visualized;
    Extra extra;
};

/// Answers the new value of a site. Rules for outliers are called for every extremum. Where they read repaired values
/// they get other sites too, and leave those alone.
using RepairRule = int(const SiteView& site, const RepairSettings& settings);

namespace Orvel
{
RepairRule closestToMean;
RepairRule closestWithinDirectMeans;
RepairRule closestWithinRingMeans;
RepairRule closestInContext;
RepairRule alongSmallestGradient;
RepairRule farthestFromCrossing;
RepairRule farthestFromMean;
RepairRule blendMarked;
RepairRule blendOutlier;
}

namespace Zarn2
{
RepairRule green;
RepairRule chroma;
}

namespace Dravin
{
RepairRule closestToMean;
RepairRule closestToGradientEstimate;
RepairRule gradientEstimate;
RepairRule outlierAmongSound;
RepairRule outlierAmongAll;
}

}

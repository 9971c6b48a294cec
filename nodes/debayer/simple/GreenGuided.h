#pragma once

#include "nodes/debayer/DebayerTask.h"

namespace Kova
{

/// Where a colour is wanted, between two sites that have it. Green is known at all three.
struct BetweenRows
{
    const std::uint16_t* colorA;
    const std::uint16_t* colorB;
    const std::uint16_t* greenA;
    const std::uint16_t* greenB;
    const std::uint16_t* green;
};

/// A method that first completes green, along the direction with less activity, and then takes red and blue from their
/// neighbours as green suggests.
struct GreenGuidedMethod
{
    void (*interpolateGreen)(const Window& mosaic, std::uint16_t* green, int sites, int threshold, int limit);
    void (*interpolateColor)(const BetweenRows& rows, std::uint16_t* color, int sites, int limit);
    int limit = 65535; ///< of colours, and of greens that follow a direction
    /// In its window, `interpolateGreen` then finds green in place of red and blue wherever green is known already,
    /// also in the row that it fills. It leaves the first and the last site alone. Needs a single stripe.
    bool readsOwnGreens = false;
};

/// The second derivatives of a site's own colour.
inline Activity colorCurvature(const Window& m, int i)
{
    return {std::abs(m(i, 0, -2) - 2 * m(i, 0, 0) + m(i, 0, 2)), std::abs(m(i, -2, 0) - 2 * m(i, 0, 0) + m(i, 2, 0))};
}

/// The mean of two greens in the calmer direction, or of all four where both are calm.
inline std::uint16_t greenAlongCalmer(const Window& m, int i, Activity activity, int threshold, int limit)
{
    const int rowSum = m(i, 0, -1) + m(i, 0, 1);
    const int columnSum = m(i, -1, 0) + m(i, 1, 0);
    const int directed = std::min(((activity.horizontal < activity.vertical ? rowSum : columnSum) + 1) >> 1, limit);
    const bool isDirected = std::max(activity.horizontal, activity.vertical) >= threshold;
    return static_cast<std::uint16_t>(isDirected ? directed : (rowSum + columnSum + 2) >> 2);
}

StripeJob greenGuided(const DebayerTask& task, const GreenGuidedMethod& method);
/// On the calling thread, from the mosaic in one of the image's planes.
void greenGuidedInPlace(Image& image, int mosaicPlane, int threshold, const GreenGuidedMethod& method);

GreenGuidedMethod zarn1Method();
GreenGuidedMethod nearestRelMethod();

StripeJob zarn1(const DebayerTask& task);
StripeJob nearestRel(const DebayerTask& task);
StripeJob nearestRelFast(const DebayerTask& task);
StripeJob nearestRel12Bit(const DebayerTask& task);

}

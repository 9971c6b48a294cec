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
    void (*interpolateGreen)(const Window& mosaic, std::uint16_t* green, int sites, int threshold);
    void (*interpolateColor)(const BetweenRows& rows, std::uint16_t* color, int sites);
};

StripeJob greenGuided(const DebayerTask& task, const GreenGuidedMethod& method);

StripeJob zarn1(const DebayerTask& task);
StripeJob nearestRel(const DebayerTask& task);

}

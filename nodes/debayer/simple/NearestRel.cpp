#include "nodes/debayer/simple/GreenGuided.h"

#include "foundation/TargetClones.h"
#include "nodes/debayer/simple/WorkingImage.h"

#include <algorithm>

namespace Kova
{
namespace
{

std::uint16_t greenAt(const Window& m, int i, int threshold, int limit)
{
    const Activity green = greenActivity(m, i);
    const Activity color = colorCurvature(m, i);
    return greenAlongCalmer(m, i, {green.horizontal + color.horizontal, green.vertical + color.vertical}, threshold,
                            limit);
}

KOVARAW_CLONES
void interpolateGreen(const Window& mosaic, std::uint16_t* __restrict green, int sites, int threshold, int limit)
{
    const Window m = mosaic;
    for (int i = 0; i < sites; ++i)
        green[i] = greenAt(m, i, threshold, limit);
}

/// The row is part of the window, so each site sees the result of the one before.
KOVARAW_CLONES
void interpolateGreenInTurn(const Window& mosaic, std::uint16_t* green, int sites, int threshold, int limit)
{
    const Window m = mosaic;
    for (int i = 1; i < sites - 1; ++i)
        green[i] = greenAt(m, i, threshold, limit);
}

/// Half the mean of both neighbours, half the one whose green is nearer, in the ratio of the greens.
KOVARAW_CLONES
void interpolateColor(const BetweenRows& rows, std::uint16_t* __restrict color, int sites, int limit)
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
        color[i] = static_cast<std::uint16_t>(std::min((mean + limitedRatio) >> 1, limit));
    }
}

constexpr GreenGuidedMethod inTurn{interpolateGreenInTurn, interpolateColor, 65535, true};

/// What the method finds in the frame runs on into the picture, so here the frame has to be computed.
void runInTurnWithFrame(const DebayerTask& task)
{
    Image framed;
    ExpandBorder4Pixel(task.mosaic, framed, *task.allocator);
    DebayerSettings settings = task.settings;
    settings.mirrorsBorder = false;
    greenGuided({framed.plane(0), settings, task.bitDepth, task.shift, framed}, inTurn)({0, framed.rows()});

    const Image picture(framed, Tobrik::AOI{frameWidth, task.rows(), frameWidth, task.cols()});
    for (int plane = 0; plane < picture.planeCount(); ++plane)
        matcopy(task.output.plane(plane), picture.plane(plane));
}

}

GreenGuidedMethod nearestRelMethod()
{
    return {interpolateGreen, interpolateColor};
}

StripeJob nearestRel(const DebayerTask& task)
{
    return greenGuided(task, nearestRelMethod());
}

StripeJob nearestRel12Bit(const DebayerTask& task)
{
    return greenGuided(task, {interpolateGreen, interpolateColor, 4095 << task.shift});
}

StripeJob nearestRelFast(const DebayerTask& task)
{
    // Each row depends on all rows above it: the first stripe does the whole picture.
    return [task](const Stripe& stripe) {
        if (stripe.start != 0)
            return;
        if (task.settings.mirrorsBorder)
            runInTurnWithFrame(task);
        else
            greenGuided(task, inTurn)({0, task.rows()});
    };
}

}

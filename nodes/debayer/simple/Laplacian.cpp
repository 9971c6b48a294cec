/*
 * Fills in green along the calmer direction, judged by colorCurvature alone, then red and blue
 * from two neighbouring rows. Both row functions go to greenGuidedInPlace, after the image has
 * passed checkWorkingImage.
 */
#include "nodes/debayer/simple/GreenGuided.h"

#include "nodes/debayer/simple/WorkingImage.h"

#include <algorithm>

namespace Kova
{
namespace
{

void interpolateGreen(const Window& mosaic, std::uint16_t* green, int sites, int threshold, int limit)
{
    for (int i = 0; i < sites; ++i)
        green[i] = greenAlongCalmer(mosaic, i, colorCurvature(mosaic, i), threshold, limit);
}

void interpolateColor(const BetweenRows& r, std::uint16_t* color, int sites, int limit)
{
    for (int i = 0; i < sites; ++i) {
        // Greens 100, 120, 100 give -40, so colours 50 and 70 become 60 + 20 = 80. The clamp keeps
        // a negative result from wrapping.
        const int curvature = r.greenA[i] - 2 * r.green[i] + r.greenB[i];
        color[i] = static_cast<std::uint16_t>(std::clamp((r.colorA[i] + r.colorB[i]) / 2 - curvature / 2, 0, limit));
    }
}

}

void DebayerLaplacian(Image& image, int threshold)
{
    checkWorkingImage(image);
    greenGuidedInPlace(image, 0, threshold, {interpolateGreen, interpolateColor});
}

}

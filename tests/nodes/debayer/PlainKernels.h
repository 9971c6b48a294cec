#pragma once

#include "Portabel/CordalIP/img.h"
#include "nodes/debayer/highspeed/HighSpeedFilters.h"

/// The debayer methods site by site over a whole image, as their arithmetic is defined. They tell what the fast forms
/// must give. Mosaics are green where row + column is even, red in the other places of even rows, blue in odd rows.
namespace Kova::test
{

struct PlainQen
{
    int bitDepth;
    int resolution;
    int darkBitsGreen;
    int darkBitsRedBlue; ///< of QEN-3 only
    int shiftGreen;
    int shiftAtGreen;
    int shiftRedAtBlue;
    int shiftBlueAtRed;
};
constexpr PlainQen qenHwDefaults{12, 0, 10, 0, 3, 2, 3, 3};
constexpr PlainQen qen3Defaults{12, 0, 10, 10, 3, 1, 2, 2};

/// These two leave a black frame of two samples around the picture, and tint the next ones.
Image plainQenHw(const Image& mosaic, const PlainQen& settings);
Image plainQen3(const Image& mosaic, const PlainQen& settings);

Image plainZarn1(const Image& mosaic, int threshold);
Image plainNearestRel(const Image& mosaic, int threshold, int limit = 65535, bool readsOwnGreens = false);
Image plainLaplacian(const Image& mosaic, int threshold);
Image plainHighSpeed(const Image& mosaic, const HighSpeedFilters& filters);
Image plainLinear(const Image& mosaic);
Image plainPqxMix(const Image& mosaic, int threshold);

/// The mosaic with `border` more samples on each side, mirrored about the outermost ones.
Image withMirroredBorder(const Image& mosaic, int border);
Image withoutBorder(const Image& image, int border);

}

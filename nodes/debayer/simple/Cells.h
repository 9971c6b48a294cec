#pragma once

#include "foundation/ErrorObject.h"
#include "nodes/debayer/DebayerTask.h"

namespace Kova
{

// Methods that look at one cell of 2 x 2 sites at a time. Stripes are those of the output.

/// Half the size: each cell becomes one pixel, with both its greens and a gain for each colour.
StripeJob bilinear(const DebayerTask& task);

/// Half the size, with a weight between the two greens.
StripeJob separate(const DebayerTask& task);
void checkSeparate(const DebayerSettings& settings, const ErrorObject& node);

/// Full size: a cell's red, first green and blue go to all its four pixels.
StripeJob verySimple(const DebayerTask& task);

// No method selects these. They throw unless the output has half the size of the mosaic in plane 0, and enough planes.

void DebayerPlainHalf(Image& output, const Image& input);
/// Red, the green beside red, blue, the green beside blue.
void DebayerFourPlaneHalf(Image& output, const Image& input);

}

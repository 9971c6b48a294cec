#pragma once

#include "nodes/debayer/DebayerTask.h"

namespace Kova
{

StripeJob linear(const DebayerTask& task);

/// A picture of half the size: each cell of the mosaic becomes one pixel. Stripes are those of the output.
StripeJob bilinear(const DebayerTask& task);

}

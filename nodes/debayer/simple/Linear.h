/*
 * Offers debayering by plain neighbour averages as a job for stripes.
 */
#pragma once

#include "nodes/debayer/DebayerTask.h"

namespace Kova
{

StripeJob linear(const DebayerTask& task);

}

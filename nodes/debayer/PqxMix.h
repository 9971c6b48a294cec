/*
 * Declares the function that turns a debayer task into a job for its stripes.
 */
#pragma once

#include "nodes/debayer/DebayerTask.h"

namespace Kova
{

StripeJob pqxMix(const DebayerTask& task);

}

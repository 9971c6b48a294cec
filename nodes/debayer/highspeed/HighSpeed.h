#pragma once

#include "nodes/debayer/DebayerTask.h"

namespace Kova
{

/// A picture of two thirds the size, by the task's filters. Stripes are those of the output and start at multiples of
/// four rows.
StripeJob highSpeed(const DebayerTask& task);

}

#pragma once

#include "nodes/debayer/DebayerTask.h"

namespace Kova
{

// These estimate green along the row and along the column, and keep the direction in which the difference between
// colour and green changes less.
StripeJob pqx1A(const DebayerTask& task);
StripeJob pqx1B(const DebayerTask& task);
StripeJob pqxMix1A(const DebayerTask& task);
StripeJob pqxMix1B(const DebayerTask& task);
StripeJob pqxMix1C(const DebayerTask& task);
StripeJob pqxSharp(const DebayerTask& task);
StripeJob pqxHw(const DebayerTask& task);

}

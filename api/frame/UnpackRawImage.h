#pragma once

#include "graph/workers/ParallelProcessor.h"

#include <cstdint>

namespace KovaRawPrivate
{

/// Unpacks the recorded 12-bit samples of a whole frame, see unpackSamples. The last width x height mod 8 samples do
/// not fill a group and stay as they are.
Kova::ErrorValue unpackRawImage(const Kova::ParallelProcessor& parallel, const void* packed, std::uint16_t* samples,
                                int width, int height);

}

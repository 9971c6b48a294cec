#pragma once

#include "graph/workers/ParallelProcessor.h"

#include <cstdint>

namespace KovaRawPrivate
{

/// Unpacks the recorded 12-bit samples of a whole frame, see unpackSamples. They are packed in groups of eight; those
/// of an incomplete last group aren't written.
Kova::ErrorValue unpackRawImage(const Kova::ParallelProcessor& parallel, const void* packed, std::uint16_t* samples,
                                int width, int height);

}

#pragma once

#include <cstddef>
#include <cstdint>

namespace Kova
{

/// Recorded 12-bit samples come in groups of eight, packed into three 32-bit words.
constexpr std::size_t samplesPerGroup = 8;
constexpr std::size_t packedGroupSize = 12;

/// Writes the samples of whole groups one after the other, each in the low 12 bits. The packed bytes need no alignment.
void unpackSamples(const void* packed, std::uint16_t* samples, std::size_t groups);

}

#pragma once

#include "foundation/ByteView.h"

#include <array>
#include <vector>

namespace Kova::Strak
{

/// Where the three 10-bit fields of a 32-bit word begin, the first field first.
using FieldShifts = std::array<int, 3>;
constexpr FieldShifts fieldsPaddedBelow = {22, 12, 2};
constexpr FieldShifts fieldsPaddedAbove = {20, 10, 0};
constexpr FieldShifts fieldsFromLowestBit = {0, 10, 20};

/// Samples that follow each other in a file, each handed out in 16 bits.
///   1, 2, 4, 8 bits: from the lowest bit of each byte
///   10 bits: three in each 32-bit word
///   12 bits: in the groups of recorded frames
///   16 bits: plain
/// Words are in the byte order of the view.
class SampleStream
{
public:
    SampleStream(const ByteView& bytes, int bits, const FieldShifts& shifts = fieldsPaddedBelow)
        : m_bytes(bytes), m_bits(bits), m_shifts(shifts)
    {}

    /// What so many samples take up, with the rest of their last byte, word or group.
    static std::uint64_t byteCount(int bits, std::uint64_t samples);

    /// Valid until the next call. Throws where the bytes end before the samples.
    const std::uint16_t* read(std::uint64_t first, std::size_t count);

private:
    ByteView m_bytes;
    int m_bits;
    FieldShifts m_shifts;
    std::vector<std::uint16_t> m_samples;
};

}

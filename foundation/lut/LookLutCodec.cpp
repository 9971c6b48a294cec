/*
 * Converts a tone curve between 16-bit entries and its packed form. Both directions throw on a
 * wrong count before they touch an element, so the loops need no bounds checks.
 */
#include "foundation/lut/LookLutCodec.h"

namespace Kova
{

std::vector<unsigned char> packLookLut(const std::vector<std::uint16_t>& entries)
{
    if (entries.size() != lookLutEntries)
        throw ErrorValue("A look LUT has %zu entries instead of %zu", entries.size(), lookLutEntries);
    std::vector<unsigned char> packed(packedLookLutSize);
    for (std::size_t pair = 0; pair < lookLutEntries / 2; ++pair) {
        const unsigned first = entries[2 * pair];
        const unsigned second = entries[2 * pair + 1];
        // The pair 0xABC and 0xDEF becomes the bytes AB, CD, EF. The casts to a byte cut off
        // whatever lies above the twelfth bit.
        packed[3 * pair] = static_cast<unsigned char>(first >> 4);
        packed[3 * pair + 1] = static_cast<unsigned char>(first << 4 | (second >> 8 & 0xF));
        packed[3 * pair + 2] = static_cast<unsigned char>(second);
    }
    return packed;
}

std::vector<std::uint16_t> unpackLookLut(const ByteView& packed)
{
    if (packed.size() != packedLookLutSize)
        throw ErrorValue("A packed look LUT has %ld bytes instead of %zu", packed.size(), packedLookLutSize);
    std::vector<std::uint16_t> entries(lookLutEntries);
    for (std::size_t pair = 0; pair < lookLutEntries / 2; ++pair) {
        const unsigned char* const bytes = packed.data() + 3 * pair;
        // The bytes AB, CD, EF give 0xABC and 0xDEF again, so no entry exceeds 4095.
        entries[2 * pair] = static_cast<std::uint16_t>(bytes[0] << 4 | bytes[1] >> 4);
        entries[2 * pair + 1] = static_cast<std::uint16_t>((bytes[1] & 0xF) << 8 | bytes[2]);
    }
    return entries;
}

}

/*
 * Checks the packing of 12-bit table entries, two to three bytes, and the refusal of wrong sizes.
 */
#include "foundation/lut/LookLutCodec.h"

#include <gtest/gtest.h>

namespace Kova
{

TEST(LookLutCodec, PacksTwoEntriesIntoThreeBytes)
{
    std::vector<std::uint16_t> entries(lookLutEntries, 0xFFF);
    // Only the low 12 bits are kept: 0xF123 and 0x456 become 12 34 56.
    entries[0] = 0xF123;
    entries[1] = 0x456;
    entries[4095] = 0xDEF;
    const std::vector<unsigned char> packed = packLookLut(entries);
    EXPECT_EQ((std::vector<unsigned char>{packed.begin(), packed.begin() + 4}),
              (std::vector<unsigned char>{0x12, 0x34, 0x56, 0xFF}));

    // The four bits cut off do not come back.
    entries[0] = 0x123;
    EXPECT_EQ(unpackLookLut({packed.data(), packed.size()}), entries);
    EXPECT_THROW(unpackLookLut({packed.data(), packed.size() - 1}), ErrorValue);
    EXPECT_THROW(packLookLut({}), ErrorValue);
}

}

/*
 * Checks the unpacking of eight 12-bit samples.
 */
#include "foundation/PackedSamples.h"

#include <gtest/gtest.h>

#include <array>

namespace Kova
{

TEST(PackedSamples, AreEightInThreeWords)
{
    // One byte off, as a host's buffer may be.
    const unsigned char packed[] = {0, 0x33, 0x22, 0x12, 0x11, 0x56, 0x55, 0x44, 0x34, 0x88, 0x78, 0x77, 0x66};
    std::array<std::uint16_t, 9> samples{};
    unpackSamples(packed + 1, samples.data(), 1);
    // The first word is 0x11122233: its top 12 bits are the second sample, the next 12 the first.
    // The ninth entry must stay untouched.
    EXPECT_EQ(samples, (std::array<std::uint16_t, 9>{0x222, 0x111, 0x444, 0x333, 0x666, 0x555, 0x888, 0x777, 0}));
}

}

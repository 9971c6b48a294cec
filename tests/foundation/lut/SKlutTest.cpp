/*
 * Checks an SKlut in memory: copying, resizing, resampling and the swapping of index bytes. Most
 * tests fill a table with the identity, where an entry's value tells which index it was read from.
 * Refused calls are checked for what they leave behind as well as for their message.
 */
#include "foundation/lut/SKlut.h"

#include <gtest/gtest.h>

#include <limits>
#include <numeric>

namespace Kova
{
namespace
{

using Lut = SKlut<std::uint16_t>;

/// Every channel holds the identity.
Lut ramp(std::uint32_t channels, std::uint32_t depth)
{
    // A depth of 65536 just fits, with 65535 as the last value; a deeper ramp would start again at
    // 0.
    Lut lut(channels, depth);
    for (std::uint32_t c = 0; c < channels; ++c)
        std::iota(lut.channel(c), lut.channel(c) + depth, std::uint16_t{0});
    return lut;
}

}

TEST(SKlut, CopiesOnlyIntoItsOwnShape)
{
    Lut lut;
    EXPECT_EQ(lut.channels(), 3u);
    EXPECT_EQ(lut.depth(), 65536u);
    EXPECT_EQ(lut.channel(2)[65535], 0);

    Lut source = ramp(3, 16);
    source.setName("ramp");
    // copy() needs equal shapes and leaves the target as it was; copyFrom() takes over shape and
    // name too.
    EXPECT_EQ(lut.copy(source).message(), "SKlut<T>::copy: Failed.");
    EXPECT_EQ(lut.depth(), 65536u);
    EXPECT_FALSE(lut.copyFrom(source).isError());
    EXPECT_EQ(lut.channel(2)[15], 15);
    EXPECT_EQ(lut.name(), "ramp");
    // Cleared first, so that the values checked next can only come from the second copy.
    lut.zero();
    EXPECT_FALSE(lut.copy(source).isError());
    EXPECT_EQ(lut.channel(1)[15], 15);
}

TEST(SKlut, RefusesSizesBeyondMemory)
{
    Lut lut;
    constexpr std::uint32_t most = std::numeric_limits<std::uint32_t>::max();
    // The size in bytes exceeds 64 bits. After the failure the table is empty and no longer has
    // its former shape.
    EXPECT_EQ(lut.resize(most, most).message(),
              "failed to allocate SKLut of depth 4294967295 / channels 4294967295: could not allocate lut");
    EXPECT_TRUE(lut.isEmpty());
    EXPECT_EQ(lut.depth(), 0u);
}

TEST(SKlut, Resamples)
{
    const Lut deep = ramp(1, 65536);
    Lut lut(0, 0);
    // Mode 0 takes an existing entry, with the index rounded down: 1 * 65535 / 4095 gives 16, and
    // 4095 gives 65535.
    EXPECT_FALSE(lut.resample(deep, 4096, 0).isError());
    for (std::uint32_t i = 0; i < 4096; ++i)
        ASSERT_EQ(lut.channel(0)[i], std::uint64_t{i} * 65535 / 4095);

    // 4096 entries that span 16 bits, read between them.
    EXPECT_FALSE(lut.resample(lut, 65536, 1).isError());
    // Source and target were the same table, so the old entries had to remain readable until the
    // new ones were done.
    EXPECT_EQ(lut.depth(), 65536u);
    EXPECT_EQ(lut.channel(0)[0], 0);
    // Index 8 lies at 8 * 4095 / 65535 = 0.4999 between the entries 0 and 16. That gives 7.998,
    // which must be rounded, not cut to 7.
    EXPECT_EQ(lut.channel(0)[8], 8);
    EXPECT_EQ(lut.channel(0)[65535], 65535);

    EXPECT_EQ(lut.resample(deep, 4096, 2).message(), "invalid lut interpolation mode 2");
    EXPECT_TRUE(lut.resample(deep, 1, 0).isError());
    EXPECT_TRUE(lut.resample(Lut(1, 0), 4096, 1).isError());
    // None of the refused calls has changed the table.
    EXPECT_EQ(lut.depth(), 65536u);
}

TEST(SKlut, SwapsTheBytesOfItsIndex)
{
    SK3ChanLut<std::uint32_t> lut;
    for (std::uint32_t i = 0; i < 65536; ++i)
        lut.channel(0)[i] = lut.channel(1)[i] = lut.channel(2)[i] = i;
    const auto swapped = SwapShortLutIdx(&lut);
    ASSERT_TRUE(swapped);
    // Index 256 is 0x0100; swapped it is 0x0001, so entry 1 is found there.
    EXPECT_EQ(swapped->channel(0)[256], 1u);
    EXPECT_EQ(swapped->channel(2)[0x1234], 0x3412u);

    // A table of another shape gives no result, and neither does a null pointer.
    const SKlut<std::uint32_t> narrow(2, 16);
    EXPECT_FALSE(SwapShortLutIdx(&narrow));
    EXPECT_FALSE(SwapShortLutIdx(nullptr));
}

}

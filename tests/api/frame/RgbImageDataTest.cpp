/*
 * Exercises the image container in its planar, interleaved and monochrome layouts, either
 * allocating its memory or mapped onto memory owned elsewhere. The tests check strides and
 * alignment, that assignment makes an owning copy in the same layout, and that failed allocations
 * report an error.
 */
#include "KovaRaw/RgbImageData.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <vector>

namespace KovaRaw
{

using Container = RgbImageDataTpl<unsigned short>;

TEST(RgbImageData, AllocatesEveryLayout)
{
    Container container;
    ASSERT_FALSE(container.allocPlanarImage(1080, 1920, 0).isError());
    EXPECT_TRUE(container.isPlanar() && container.getDataOwnership());
    for (int channel = 0; channel < 3; ++channel) {
        // Strides are in bytes: 1920 samples of 2 bytes, without padding.
        EXPECT_EQ(container.channelData(channel).lineStride, 3840);
        EXPECT_EQ(reinterpret_cast<std::uintptr_t>(container.channelData(channel).data) % 64, 0u);
    }

    ASSERT_FALSE(container.allocInterleavedImage(11, 6, "BGR", 10).isError());
    EXPECT_TRUE(container.isInterleavedBGR() && !container.isInterleavedRGB());
    // A line takes 6 * 3 * 2 + 10 = 46 bytes, and column 5 lies 15 samples into it. The byte
    // offset 460 + 30 is halved to 245 because the pointer counts samples.
    EXPECT_EQ(&container.pix(2, 10, 5), container.channelData(2).data + (10 * 46 + 15 * 2) / 2);

    ASSERT_FALSE(container.allocMonochromeImage(11, 6).isError());
    EXPECT_TRUE(container.isMonochrome());

    // A refused allocation also gives up the previous image, as the width of 0 shows.
    EXPECT_STREQ(container.allocInterleavedImage(2, 2, "RGB ", 0).getMsg(), "Invalid color order RGB ");
    EXPECT_EQ(container.width(), 0);
    // Height comes first in the arguments but width first in the message.
    EXPECT_STREQ(container.allocPlanarImage(-1, 2, 0).getMsg(),
                 "Invalid image size 2x-1 with a row padding of 0 bytes");
    // One line would need 2^30 * 3 * 2 bytes, more than a 32-bit int can hold, so this must fail
    // instead of wrapping.
    EXPECT_TRUE(container.allocInterleavedImage(2, 1 << 30, "RGB", 0).isError());
}

TEST(RgbImageData, CopiesKeepTheLayout)
{
    // Three planes of two lines, each with 3 samples and 8 bytes of padding, which makes 7
    // samples. Planes therefore start 14 samples apart.
    std::vector<unsigned short> memory(3 * 2 * 7);
    for (std::size_t i = 0; i < memory.size(); ++i)
        memory[i] = static_cast<unsigned short>(i + 1);
    unsigned short* const data = memory.data();

    Container views[4];
    views[0].map(data, 0, 2, 3, 8);
    views[1].map(data, 0, 2, 3, "RGB", 4);
    views[2].map(data, 0, 2, 3, "BGR", 0);
    views[3].map(data, data + 14, data + 28, 0, 2, 3, 8);
    for (const Container& view : views) {
        // Assignment turns a view into an owner: same strides, padding included, but different
        // addresses.
        Container copy;
        copy = view;
        EXPECT_TRUE(copy.getDataOwnership());
        EXPECT_EQ(copy.isPlanar(), view.isPlanar());
        EXPECT_EQ(copy.isInterleavedRGB(), view.isInterleavedRGB());
        EXPECT_EQ(copy.isInterleavedBGR(), view.isInterleavedBGR());
        // A monochrome view is compared in its first channel only.
        for (int channel = 0; channel < (view.isMonochrome() ? 1 : 3); ++channel) {
            EXPECT_EQ(copy.channelData(channel).lineStride, view.channelData(channel).lineStride);
            EXPECT_NE(copy.channelData(channel).data, view.channelData(channel).data);
            for (int row = 0; row < 2; ++row)
                for (int column = 0; column < 3; ++column)
                    EXPECT_EQ(copy.pix(channel, row, column), view.channelData(channel).pix(row, column));
        }
    }

    Container fromRecords;
    fromRecords.map(views[3].channelData(0), views[3].channelData(1), views[3].channelData(2), 2, 3);
    EXPECT_TRUE(fromRecords.isPlanar());
    // Copy construction from a container mapped by channel records yields width 0, while the
    // assignments above, from containers mapped by pointer, keep the image.
    EXPECT_EQ(Container(fromRecords).width(), 0);
}

TEST(RgbImageData, TakesACopyOfAViewOfItself)
{
    Container owner, view;
    owner.allocMonochromeImage(4, 64);
    for (int column = 0; column < 64; ++column)
        owner.pix(0, 0, column) = static_cast<unsigned short>(1000 + column);
    // The view covers the first of the owner's four lines. Assigning it back shrinks the owner
    // while its old buffer is still the source, so the samples must be copied before that buffer
    // goes.
    view.map(&owner.pix(0, 0, 0), 0, 1, 64, 0);
    owner = view;
    EXPECT_EQ(owner.height(), 1);
    for (int column = 0; column < 64; ++column)
        EXPECT_EQ(owner.pix(0, 0, column), 1000 + column);
}

}

/*
 * Converts an old header, given as 32-bit words, into the current structure and checks its fields,
 * then checks how an odd frame rate is moved to the closest one of a fixed set.
 */
#include "foundation/metadata/FileHeader.h"

#include <gtest/gtest.h>

#include <array>
#include <utility>

namespace Kova
{

TEST(FileHeader, ConvertsTheLegacyHeader)
{
    std::array<std::uint32_t, 128> legacy{};
    legacy[2] = 512;
    legacy[3] = 2;
    legacy[4] = 2880;
    legacy[5] = 1620;
    legacy[16] = 25;
    legacy[17] = 0x01020304;

    const KovaFileHeaderV3 header = convertLegacyHeader({legacy.data(), sizeof legacy});
    EXPECT_EQ(header.HeaderSize, 512u);
    EXPECT_EQ(header.imageDataInfo.DataType, KovaRawMeta::Plain16Bit);
    EXPECT_EQ(header.imageDataInfo.Width, 2880u);
    EXPECT_EQ(header.imageDataInfo.Height, 1620u);
    EXPECT_EQ(header.imageContentInfo.WhitePoint, 5600u);
    EXPECT_EQ(header.cameraInfo.CameraType, 1u);
    EXPECT_EQ(header.cameraInfo.FrameRate, 25000u);
    // 1 h 2 min 3 s and 4 frames at rate 25: 3723 * 25 + 4 = 93079.
    EXPECT_EQ(header.cameraInfo.FrameCount, 93079u);
    // Word 17 ends at byte 72, so 71 bytes cut it short.
    EXPECT_THROW(convertLegacyHeader({legacy.data(), 71}), ErrorValue);
}

TEST(FileHeader, SnapsToTheNearestKnownFrameRate)
{
    // A rate beyond either end of the set takes that end: 12 becomes 23.976 and 100 becomes 60.
    const std::pair<double, double> cases[] = {{12, 23.976}, {15, 23.976}, {23, 23.976}, {24, 24},
                                               {27, 25},     {48, 59.94},  {60, 60},     {100, 60}};
    for (const auto& [rate, snapped] : cases)
        EXPECT_EQ(snapToStandardFrameRate(rate), snapped) << rate;
}

}

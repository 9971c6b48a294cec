/*
 * Tests when metadata counts as having a look, and which differences its comparisons notice. Both
 * tests change header fields in place through kovaFileHeader(), then query the object.
 */
#include "KovaRaw/RawImageMetadata.h"

#include <gtest/gtest.h>

#include <string>

namespace KovaRaw
{

TEST(RawImageMetadata, KnowsWhetherThereIsALook)
{
    constexpr std::uint32_t unset = KovaRawMeta::unsetField;
    // The mode decides if it is set: 0 means no look despite a name, 2 means a look without one.
    // With an unset mode the name decides, and only the exact spelling "None" denies it. Sensor
    // flags of 0x10 rule a look out, yet 0xFFFF, which contains that bit, does not.
    const struct
    {
        std::uint16_t sensorFlags;
        std::uint32_t mode;
        std::string name;
        bool hasLook;
    } cases[] = {
        {0xFFFF, unset, "None", false}, {0xFFFF, unset, "none", true}, {0xFFFF, unset, "", false},
        {0xFFFF, unset, "\xFF", false}, {0xFFFF, 0, "warm", false},    {0xFFFF, 2, "", true},
        {0x10, 2, "warm", false},       {0x0F, 2, "warm", true},       {0xFFFF, unset, std::string(32, 'x'), true},
    };
    for (const auto& test : cases) {
        RawImageMetadata metadata;
        metadata.kovaFileHeader().cameraInfo.SensorFlags = test.sensorFlags;
        KovaRawMeta::LookInfo& look = metadata.kovaFileHeader().imageContentInfo.Look;
        look.Mode = test.mode;
        // string::copy adds no terminator, so a long name may leave none in the field.
        test.name.copy(look.Name, sizeof look.Name);
        EXPECT_EQ(metadata.hasLook(), test.hasLook) << test.sensorFlags << " " << test.mode << " " << test.name;
    }
}

TEST(RawImageMetadata, ComparesHeaderAndLookLut)
{
    RawImageMetadata metadata;
    metadata.setLookLut("abc", 3);
    RawImageMetadata copy = metadata;
    EXPECT_EQ(copy, metadata);
    // The source lies inside the LUT being replaced, so the setter must not release the old data
    // before copying.
    copy.setLookLut(copy.lookLut() + 1, 2);
    EXPECT_EQ(std::string(copy.lookLut(), 2), "bc");
    EXPECT_NE(copy, metadata);

    copy = metadata;
    // The timecode counts for equality but not as content, whereas the tint below counts as
    // content.
    copy.kovaFileHeader().cameraInfo.Timecode = 1;
    EXPECT_NE(copy, metadata);
    EXPECT_TRUE(copy.compareByContentInformation(metadata));
    copy.kovaFileHeader().imageContentInfo.Tint = 1;
    EXPECT_FALSE(copy.compareByContentInformation(metadata));
}

}

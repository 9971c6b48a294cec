#include "io/readers/ImgReadOpCineon.h"

#include "ReaderTest.h"

namespace Kova::test
{
namespace
{

using Cineon = ReaderTest<ImgReadOpCineon>;

FileBytes cineon(int channels, int width, int height, int packing = 5, bool big = true)
{
    return FileBytes(2048, big)
        .put(0, 4, 0x802A5FD7)
        .put(4, 4, 2048)
        .put(193, 1, channels)
        .put(198, 1, 10)
        .put(200, 4, width)
        .put(204, 4, height)
        .put(681, 1, packing);
}

}

TEST_F(Cineon, UnpacksEachPackingInBothByteOrders)
{
    const std::pair<int, std::uint32_t> packings[] = {
        {5, fields(512, 0, 1023)}, {6, fields(512, 0, 1023) >> 2}, {99, fields(1023, 0, 512) >> 2}};
    for (const bool big : {false, true})
        for (const auto& [packing, word] : packings)
            EXPECT_EQ(read(cineon(3, 1, 1, packing, big).put(684, 4, ~0u).add(4, {word})),
                      (Planes{{32800}, {0}, {65535}}));
}

TEST_F(Cineon, PlacesLinesByTheOrientation)
{
    const std::vector<int> expected[] = {{1, 2, 3, 4, 5, 6}, {5, 6, 3, 4, 1, 2}, {2, 1, 4, 3, 6, 5},
                                         {6, 5, 4, 3, 2, 1}, {1, 3, 5, 2, 4, 6}, {5, 3, 1, 6, 4, 2},
                                         {2, 4, 6, 1, 3, 5}, {6, 4, 2, 5, 3, 1}};
    for (int code = 0; code < 8; ++code) {
        EXPECT_EQ(read(cineon(1, 2, 3).put(192, 1, code).add(4, {fields(1, 2, 3), fields(4, 5, 6)})),
                  stretched(10, Planes(3, expected[code])));
        EXPECT_EQ(reader->image().cols(), code < 4 ? 2 : 3);
    }
}

TEST_F(Cineon, ShowsColourOrAlphaOfFourChannels)
{
    const FileBytes file = cineon(4, 1, 2).add(4, {fields(1, 2, 3), fields(4, 5, 6), fields(7, 8, 0)});
    EXPECT_EQ(read(file, "DPX(alpha)CIN(alpha)"), stretched(10, Planes(3, {4, 8})));
    EXPECT_TRUE(failsWith(reader->setLoaderOptions("CIN(alpha"), "invalid Cineon loader options CIN(alpha"));
    EXPECT_TRUE(failsWith(reader->setLoaderOptions("CIN(ALPHA)"), "invalid Cineon loader option 'ALPHA'"));
    EXPECT_EQ(read(), stretched(10, {{1, 5}, {2, 6}, {3, 7}}));
}

TEST_F(Cineon, TakesPixelsThatFollowTheGenericHeader)
{
    EXPECT_EQ(read(cineon(3, 1, 1).put(4, 4, 1024).put(1024, 4, fields(1, 2, 3))), stretched(10, {{1}, {2}, {3}}));
}

TEST_F(Cineon, PrintsAtMostEightChannels)
{
    open(cineon(255, 1, 1).put(420, 4, 0x7F800000).put(424, 4, 0x3F000000)).readHeader(metaData);
    EXPECT_EQ(printed("colourTemperature"), "UNDEF (2139095040),0.500000");
    EXPECT_EQ(printed("channel[7] quantityRange"), "0.000000 ... 0.000000");
    EXPECT_EQ(printed("channel[8]"), "no such line");
}

TEST_F(Cineon, RefusesWhatItCannotReadBeforeAllocating)
{
    expectRefusedBeforeAllocating(
        {{FileBytes(2047), "Failed to read CIN file picture.\n  - Could not read Fido header."},
         {cineon(3, 1, 1, 4), "Could not set masks.\n  - Unknown packing 4."},
         {cineon(3, 1, 1).put(4, 4, 5000), "Could not fseek to 5000."},
         {cineon(3, 1, 1).put(4, 4, 1023), "data offset 1023 lies inside the header"},
         {cineon(2, 1, 1), "with 2 channels are not supported."},
         {cineon(3, 1, 1).put(198, 1, 16), "Unsupported image type (bits 16)."},
         {cineon(3, 1, 1).put(192, 1, 8), "Unsupported image type (orientation 8)."},
         {cineon(4, 1, 1).put(680, 1, 2), "Unsupported image type (interleave 2)."},
         {cineon(3, 1, 1).put(684, 4, 4), "Unsupported image type (EOL padding 4)."},
         {cineon(1, 1, 1, 99), "Unsupported image type (packing 99)."},
         {cineon(4, 1, 1).add(4, {0}), "unexpected end of file while reading image data"},
         {cineon(3, -1, -1), "Unsupported image size"}});
}

}

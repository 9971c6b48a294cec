#include "io/readers/ImgReadOpSgi.h"

#include "ReaderTest.h"
#include "support/LogCapture.h"
#include "support/TestImages.h"

namespace Kova::test
{
namespace
{

using Sgi = ReaderTest<ImgReadOpSgi>;

FileBytes sgi(int bytes, int width, int height, int channels, int maximum, bool big = true)
{
    return FileBytes(512, big)
        .put(0, 2, 474)
        .put(3, 1, bytes)
        .put(6, 2, width)
        .put(8, 2, height)
        .put(10, 2, channels)
        .put(16, 4, maximum);
}

/// One row of four pixels, whose three channels share their runs.
FileBytes runs(int bytes, const std::vector<std::uint32_t>& row)
{
    const std::uint32_t size = row.size() * bytes;
    return sgi(bytes, 4, 1, 3, (1 << 8 * bytes) - 1)
        .put(2, 1, 1)
        .add(4, {536, 536, 536, size, size, size})
        .add(bytes, row);
}

FileBytes onePixel()
{
    return sgi(1, 1, 1, 3, 255).add(1, {1, 2, 200});
}

}

TEST_F(Sgi, PutsTheFirstRowAtTheBottomAndClearsTheFourthPlane)
{
    EXPECT_EQ(read(sgi(1, 1, 2, 4, 255).add(1, {1, 2, 3, 4, 5, 6, 7, 8})),
              stretched(8, {{2, 1}, {4, 3}, {6, 5}, {0, 0}}));
    EXPECT_EQ(printed("byte order"), "Motorola (1)");
}

TEST_F(Sgi, TakesTwelveOrSixteenBitsFromTheMaximum)
{
    for (const bool big : {false, true}) {
        EXPECT_EQ(read(sgi(2, 1, 1, 3, 4096, big).add(2, {1, 4095, 60000})), (Planes{{1}, {4095}, {60000}}));
        EXPECT_EQ(read(sgi(2, 1, 1, 3, 4095, big).add(2, {1, 4095, 60000})), (Planes{{16}, {65535}, {65535}}));
    }
}

TEST_F(Sgi, ExpandsRuns)
{
    for (const int bytes : {1, 2})
        EXPECT_EQ(read(runs(bytes, {0x82, 7, 8, 2, 9, 0})), stretched(8 * bytes, Planes(3, {7, 8, 9, 9})));
}

TEST_F(Sgi, RefusesDamagedRuns)
{
    const LogCapture log;
    expectRefused({{runs(1, {1, 9, 0}), "Corrupted SGI image : 3  missing pixels in line 0 color channel 0."},
                   {runs(1, {5, 9, 0}), "Too many pixels"},
                   {runs(1, {4, 9}), "Too many pixels"},
                   {runs(2, {1, 9, 0}), "RLE decompress failed."},
                   {runs(2, {4}), "RLE decompress failed."},
                   {runs(2, {0x84, 9}), "RLE decompress failed."}});
    EXPECT_TRUE(log.contains("Not enough data for literal run (data left 1, need 4)."));
}

TEST_F(Sgi, RefusesWhatItCannotReadBeforeAllocating)
{
    expectRefusedBeforeAllocating(
        {{FileBytes(511), "Failed to read SGI file picture.\n  - readHeader failed.\n  - Read over end of file."},
         {onePixel().put(10, 2, 1), "Unsupported image format."},
         {onePixel().put(2, 1, 2), "Unsupported image format."},
         {onePixel().put(3, 1, 3), "no default lut for unsupported bit depth 24"},
         {onePixel().put(6, 2, 0), "Unsupported image size"},
         {sgi(2, 65535, 65535, 3, 65535), "readRAW_16to10Bit: Unexpected end of file."},
         {runs(1, {4, 9, 0}).put(8, 2, 9000), "readRLE_8to10Bit: Unexpected end of file."},
         {runs(1, {4, 9, 0}).cut(1), "readRLE_8to10Bit: Unexpected end of file."},
         {runs(1, {}).put(6, 2, 65535).put(8, 2, 4097).putText(512, std::string(24 * 4097, 0)),
          "Unsupported image size"}});
}

// What all readers have from their base.

TEST_F(Sgi, MapsEachColourThroughItsChannelOfAShortLutFile)
{
    const std::string lut = directory.write("short.lut", "0 10 20 30\n1 11 21 31\n2 12 65558 32\n3 13 23 33\n");
    EXPECT_EQ(read(onePixel(), "", lut), (Planes{{11}, {22}, {33}}));
    EXPECT_TRUE(failsWith(open(onePixel(), "", "AUTO").read(metaData, false), "AUTO"));
    EXPECT_TRUE(failsWith(open(onePixel().put(3, 1, 4), "", lut).read(metaData, false), "unsupported bit depth 32"));
}

TEST_F(Sgi, ReadsIntoAnImageOfTheCallerStepByStep)
{
    Image image = noiseImage(3, 1, 1);
    Image empty;
    Image grey = noiseImage(1, 1, 1);
    EXPECT_TRUE(failsWith(open(onePixel()).readImageToImage(metaData, image), "read header first"));
    ASSERT_FALSE(reader->read(metaData, true).isError());
    EXPECT_TRUE(reader->image().isEmpty());
    EXPECT_TRUE(failsWith(reader->readImageToImage(metaData, image), "missing lut."));
    ASSERT_FALSE(reader->selectLut().isError());
    EXPECT_TRUE(failsWith(reader->readImageToImage(metaData, empty), "more columns"));
    EXPECT_TRUE(failsWith(reader->readImageToImage(metaData, grey), "color 1 does not exist"));
    EXPECT_FALSE(reader->readImageToImage(metaData, image).isError());
    EXPECT_EQ(planesOf(image), stretched(8, {{1}, {2}, {200}}));
    reader->close();
    EXPECT_TRUE(failsWith(reader->readImageToImage(metaData, image), "end of file"));
}

TEST_F(Sgi, OpensAgainAndReportsAMissingFile)
{
    EXPECT_FALSE(open(onePixel()).open().isError());
    EXPECT_EQ(read().size(), 3u);
    EXPECT_TRUE(ImgReadOpSgi(directory.file("missing")).open().isError());
}

}

#include "io/readers/ImgReadOpDpx.h"

#include "ReaderTest.h"
#include "foundation/metadata/FileHeader.h"
#include "foundation/metadata/ImageMetaData.h"
#include "io/readers/ImgReadOpStwoDpx.h"
#include "support/TestImages.h"

namespace Kova::test
{
namespace
{

class Dpx : public ReaderTest<ImgReadOpDpx>
{
protected:
    std::shared_ptr<ImageMetaData> record() { return metaData.get<std::shared_ptr<ImageMetaData>>("ImageMetaData"); }
};
using StwoDpx = ReaderTest<ImgReadOpStwoDpx>;

FileBytes onePixel()
{
    return dpx(1, 1, 10, 50).add(4, {fields(1, 2, 3)});
}

/// Two pixels of 8-bit RGB in a line each, then a second element.
FileBytes withSecondElement(int bits, const std::vector<std::uint32_t>& data)
{
    return dpx(1, 2, 8, 50)
        .put(770, 2, 2)
        .put(872, 1, bits == 1 ? 4 : 50)
        .put(875, 1, bits)
        .put(880, 4, 2054)
        .add(1, {1, 2, 3, 4, 5, 6})
        .add(1, data);
}

FileBytes withUserData(const std::string& userData)
{
    return dpx(1, 1, 10, 50, false)
        .put(32, 4, userData.size())
        .put(808, 4, 2048 + userData.size())
        .putText(2048, userData)
        .add(4, {0});
}

std::string named(const std::string& name, const std::string& data)
{
    return FileBytes(32).putText(0, name).bytes + data;
}

std::string chunk(std::uint32_t length, const std::string& name, const std::string& data)
{
    return FileBytes(8).put(0, 4, length).bytes + named(name, data);
}

}

TEST_F(Dpx, PutsRedIntoTheFirstPlaneOfEveryMember)
{
    for (const bool big : {false, true}) {
        const auto file = [&](int bits, int descriptor) { return dpx(1, 1, bits, descriptor, big); };
        const std::tuple<int, FileBytes, bool> cases[] = {
            {8, file(8, 50).add(1, {1, 2, 3}), false},
            {8, file(8, 51).add(1, {1, 2, 3, 4}), false},
            {8, file(8, 52).add(1, {4, 3, 2, 1}), false},
            {16, file(16, 50).add(2, {1, 2, 3}), false},
            {16, file(16, 51).put(804, 2, 1).add(2, {1, 2, 3, 4}), true},
            {16, file(16, 52).add(2, {4, 3, 2, 1}), true},
            {10, file(10, 50).put(804, 2, 3).put(812, 4, ~0u).add(4, {fields(1, 2, 3)}), false},
            {10, file(10, 50).put(804, 2, 2).add(4, {fields(1, 2, 3) >> 2}), false},
            {10, file(10, 51).add(4, {fields(1, 2, 3), fields(4, 0, 0)}), true},
            {10, file(10, 52).add(4, {fields(4, 3, 2), fields(1, 0, 0)}), true}};
        for (const auto& [bits, bytes, showsAlpha] : cases) {
            const Planes color = stretched(bits, {{1}, {2}, {3}});
            EXPECT_EQ(read(bytes), color);
            EXPECT_EQ(read(bytes, "DPX(Mask2,alpha)"), showsAlpha ? stretched(bits, Planes(3, {4})) : color);
        }
    }
}

TEST_F(Dpx, MapsAlphaThroughTheGreenChannel)
{
    const std::string lut = directory.write("a.lut", "0 10 20 30\n1 11 21 31\n");
    const FileBytes file = dpx(1, 1, 16, 51).add(2, {0, 0, 0, 1});
    EXPECT_EQ(read(file, "", lut), (Planes{{10}, {20}, {30}}));
    EXPECT_EQ(read(file, "DPX(alpha)", lut), Planes(3, {21}));
}

TEST_F(Dpx, StartsLinesOnWordsWhereThereIsRoomForThat)
{
    const Planes expected = {{1, 4}, {2, 5}, {3, 6}};
    const std::pair<int, FileBytes> cases[] = {
        {8, dpx(1, 2, 8, 50).put(16, 4, 2055).add(1, {1, 2, 3, 4, 5, 6, 9})},
        {8, dpx(1, 2, 8, 50).add(1, {1, 2, 3, 9, 4, 5, 6, 9})},
        {8, withSecondElement(8, {9, 9, 9, 9, 9, 9})},
        {16, dpx(1, 2, 16, 50).add(2, {1, 2, 3, 4, 5, 6})},
        {16, dpx(1, 2, 16, 50).add(2, {1, 2, 3, 9, 4, 5, 6, 9})},
        {10, dpx(1, 2, 10, 51).add(4, {fields(1, 2, 3), fields(9, 4, 5), fields(6, 9, 9)})},
        {10, dpx(1, 2, 10, 51).add(4, {fields(1, 2, 3), 0, fields(4, 5, 6), 0})}};
    for (const auto& [bits, file] : cases)
        EXPECT_EQ(read(file), stretched(bits, expected));
    const Planes matte = stretched(1, Planes(3, {1, 0, 0, 0, 1, 1}));
    EXPECT_EQ(read(dpx(3, 2, 1, 4).add(1, {0b110'001})), matte);
    EXPECT_EQ(read(dpx(3, 2, 1, 4, false).add(4, {0b001, 0b110})), matte);
}

TEST_F(Dpx, JudgesTheRoomWithoutTheEndPaddingAndRefusesACutFile)
{
    // Seven lines of one pixel take 21 bytes without gaps and 28 with them.
    struct Case
    {
        bool hasGaps;
        std::uint32_t padding;
        int length; ///< of the file and, next, as stated; both without the header
        int total;
        bool isRead;
    };
    constexpr int unset = -2048;
    const Case cases[] = {
        {false, 8, 29, 29, true},    {false, 7, 28, unset, true}, {true, 8, 36, unset, true},   // padded
        {false, 9, 28, 30, true},    {true, 8, 29, 36, true},     {false, 9, 29, unset, false}, // cut in the padding
        {true, 2, 28, 28, true},     {true, 99, 28, unset, true}, {true, ~0u, 30, unset, true}, // stated, not there
        {false, 0, 24, 24, true},                                                               // the last word filled
        {true, 0, 24, unset, false}, {true, 0, 27, 21, false},    {true, 4, 27, 32, false}};    // cut in the lines
    for (const Case& row : cases) {
        SCOPED_TRACE(&row - cases);
        FileBytes file = dpx(1, 7, 8, 50).put(16, 4, 2048 + row.total).put(816, 4, row.padding);
        for (int y = 0; y < 7; ++y)
            file.put(2048 + y * (row.hasGaps ? 4 : 3), 3, 0x010203);
        file.bytes.resize(2048 + row.length);
        if (row.isRead)
            EXPECT_EQ(read(file), stretched(8, {std::vector(7, 1), std::vector(7, 2), std::vector(7, 3)}));
        else
            expectRefusedBeforeAllocating({{file, "Unexpected EOF (7)."}});
    }
}

TEST_F(Dpx, ConvertsLumaAndChroma)
{
    EXPECT_EQ(read(dpx(3, 1, 10, 102).add(4, {fields(700, 400, 300), fields(512, 1023, 512), 0})),
              stretched(10, {{66, 1022, 0}, {463, 1022, 335}, {748, 1022, 0}}));
    // Little-endian 4:2:2 has the fields of a word the other way round.
    for (const FileBytes& file : {dpx(2, 1, 10, 100).add(4, {fields(700, 400, 300), fields(401, 0, 0)}),
                                  dpx(2, 1, 10, 100, false).add(4, {fields(300, 400, 700), fields(0, 0, 401)})})
    {
        EXPECT_EQ(read(file), stretched(10, {{66, 67}, {463, 464}, {748, 749}}));
        reader->setKeepYuv(true);
        EXPECT_EQ(read(), stretched(10, {{300, 300}, {400, 401}, {700, 700}}));
    }
}

TEST_F(Dpx, FollowsItsLoaderOptions)
{
    const FileBytes masked = dpx(2, 1, 10, 50).add(4, {fields(0, 0, 1023) | 2, fields(0, 0, 1023)});
    EXPECT_EQ(read(masked, "DPX(alpha,,Mask2)"), Planes(3, {43690, 0}));
    EXPECT_EQ(read(masked, "DPX(Mask2Overlay)"), (Planes{{65535, 0}, {65535, 0}, {0, 65535}}));
    EXPECT_TRUE(failsWith(reader->setLoaderOptions("DPX(Mask2,foo)"), "invalid DPX loader option 'Mask2,foo'"));
    EXPECT_EQ(read(), (Planes{{0, 0}, {0, 0}, {65535, 65535}}));
    EXPECT_TRUE(failsWith(reader->setLoaderOptions("DPX(element:1"), "invalid DPX loader options DPX(element:1"));

    EXPECT_EQ(read(dpx(1, 1, 16, 50).add(2, {1, 2, 3}), "DPX(reswapImageData)"), (Planes{{256}, {512}, {768}}));
    EXPECT_EQ(printed("byte order"), "Motorola (1)");
    EXPECT_EQ(read(withSecondElement(1, {0b10}), "DPX(element:1)"), Planes(3, {0, 65535}));
    EXPECT_EQ(read(withSecondElement(1, {0b10}), "DPX(overlay:1)"), stretched(8, {{1, 255}, {2, 255}, {3, 0}}));
    expectRefused({{onePixel(), "image element 1 cant be overlayed since image contains only 1"},
                   {withSecondElement(8, {}), "type of image element 1 is not supported as overlay"},
                   {withSecondElement(1, {}).put(880, 4, 0), "data offset 0 lies inside the header"},
                   {withSecondElement(1, {}), "Unexpected EOF."}},
                  "DPX(overlay:1)");
    expectRefused({{onePixel(), "error loading image element 1 since"}}, "DPX(element:1)");
}

TEST_F(Dpx, MovesTheDataOffsetOnlyOnTheWordOfATrueTotalSize)
{
    const auto offset = [&](int stated, int total, int length) {
        open(dpx(2, 1, 10, 50).put(808, 4, stated).put(16, 4, total).put(length - 1, 1, 0)).readHeader(metaData);
        return printed("data offset");
    };
    EXPECT_EQ(offset(2056, 2060, 2060), "2052");
    EXPECT_EQ(offset(2056, 2060, 2064), "2056");
    EXPECT_EQ(offset(2048, 2052, 2052), "2048");
}

TEST_F(Dpx, MovesTheDataOffsetOnlyWhereThePlaceOfThePixelsIsCertain)
{
    const auto withoutOffset = [](FileBytes file) { return file.put(808, 4, ~0u).put(16, 4, file.bytes.size()); };
    const FileBytes gaps = dpx(1, 2, 8, 50).add(1, {1, 2, 3, 9, 4, 5, 6, 9});
    expectRefusedBeforeAllocating({{withoutOffset(gaps), "Unexpected EOF (6)."},
                                   {withoutOffset(gaps).put(4, 4, 2048), "Unexpected EOF (6)."},
                                   {withoutOffset(onePixel().put(816, 4, 4).add(4, {0})), "Unexpected EOF (14)."},
                                   {withoutOffset(onePixel().put(770, 2, 2).add(4, {0})), "Unexpected EOF (14)."}});
    EXPECT_EQ(read(withoutOffset(dpx(1, 2, 8, 50).put(4, 4, 2048).add(1, {1, 2, 3, 4, 5, 6}))),
              stretched(8, {{1, 4}, {2, 5}, {3, 6}}));
}

TEST_F(Dpx, UpdatesTheSharedRecord)
{
    read(onePixel()
             .put(1920, 4, 0x01020304)
             .put(1924, 4, 77)
             .put(1940, 4, 0x41BFCED9)
             .putText(160, "me")
             .putText(1670, "123456"));
    const auto first = record();
    const timecode code = first->timeCode;
    EXPECT_EQ((std::vector{code.hours, code.minutes, code.seconds, code.frames, code.rateCode}),
              (std::vector{1, 2, 3, 4, 1}));
    EXPECT_EQ(first->frameRate, 23.976F);
    EXPECT_EQ(first->userBits, 77u);
    EXPECT_EQ(first->creatorName, "me" + std::string(98, '\0'));
    EXPECT_EQ(reader->header().edgeCode.prefix, "123456");

    read(onePixel().put(1920, 4, ~0u).put(1940, 4, ~0u));
    EXPECT_FALSE(first->timeCode.isValid);
    EXPECT_EQ(first->timeCode.rateCode, 0);
    EXPECT_EQ(first->frameRate, 0);

    // What lies behind a short header is pixels, neither a time code nor user data.
    read(onePixel().put(808, 4, 1408).put(32, 4, 9000).put(1920, 4, 1));
    EXPECT_EQ(first->timeCodeBcd, 0u);

    metaData.set("ImageMetaData", 5);
    EXPECT_TRUE(failsWith(reader->readHeader(metaData), "bad_any_cast"));
}

TEST_F(Dpx, FindsAFrameHeaderInTheUserData)
{
    const std::string name = "KOVAMETADATAV3";
    const auto chunks = [](const std::string& list) { return named("MULTICHUNK USER DATA V1", list); };
    const std::string a(4096, 'a');
    const std::string b(4096, 'b');
    const std::pair<std::string, char> cases[] = {
        {named(name, a), 'a'},
        {named(name, a.substr(1)), 0},
        {named(name + "x", a), 0},
        {chunks(chunk(3, "KOVARAWRENDERER", "xyz") + chunk(4096, name, a) + chunk(4096, name, b)), 'b'},
        {chunks(chunk(4096, name, a) + chunk(4096, name, b.substr(1))), 'a'},
        {chunks(chunk(0, "end", "") + chunk(4096, name, a)), 0},
        {chunks(chunk(0u - 40, "back to itself in 32 bits", "") + chunk(4096, name, a)), 0}};
    for (const auto& [userData, expected] : cases) {
        metaData.clear();
        read(withUserData(userData));
        const SharedFileHeader header = findFileHeader(metaData);
        EXPECT_EQ(header ? header->Magic[0] : 0, expected);
    }
}

TEST_F(Dpx, RefusesWhatItCannotReadBeforeAllocating)
{
    expectRefusedBeforeAllocating(
        {{FileBytes(767), "Failed to read DPX file picture.\n  - Error reading header.\n  - Read over end of file."},
         {FileBytes(1407), "Error reading second part of the header."},
         {onePixel().cut(5), "Error reading indutry specific header."},
         {onePixel().put(32, 4, 32), "Error reading header."},
         {onePixel().put(768, 2, 2), "unsupported orientation 2"},
         {onePixel().put(812, 4, 4), "unsupported end of line padding 4"},
         {dpx(1, 1, 12, 50), "Unsupported image format."},
         {dpx(1, 1, 8, 6), "Unsupported image format."},
         {dpx(1, 1, 8, 50).put(806, 2, 1), "Unsupported image format."},
         {dpx(1, 1, 16, 50).put(804, 2, 2), "Unsupported image format."},
         {dpx(3, 1, 10, 100), "Unsupported image format."},
         {dpx(1, 1, 1, 50).add(4, {1}), "Unsupported image format."},
         {dpx(1, 1, 1, 51).add(4, {1}), "Unsupported image format."},
         {onePixel().put(808, 4, 1407), "data offset 1407 lies inside the header"},
         {onePixel().put(808, 4, 9000), "Unexpected EOF (14)."},
         {dpx(1 << 28, 1 << 28, 10, 50), "read10Bit_RGB_FILLED_RAW_ToTImage failed\n  - Unexpected EOF (15)."},
         {dpx(1, 2, 8, 50).put(16, 4, 2056).add(1, {1, 2, 3, 9, 4, 5}), "Unexpected EOF (7)."},
         {dpx(1, 3, 16, 51).add(4, {0, 0, 0}), "Unexpected EOF while trying to read scanline 1"}});
}

TEST_F(Dpx, ChecksTheCallersImage)
{
    const auto into = [&](const FileBytes& file, Image image) {
        open(file).readHeader(metaData);
        reader->selectLut();
        return reader->readImageToImage(metaData, image);
    };
    EXPECT_TRUE(failsWith(into(onePixel(), {}), "more columns (1) than image (0)"));
    EXPECT_TRUE(failsWith(into(onePixel(), noiseImage(3, 1, 2)), "image sizes do not match"));
    EXPECT_TRUE(failsWith(into(onePixel(), noiseImage(2, 1, 1)), "image has only 2 colors"));
    EXPECT_FALSE(into(dpx(1, 1, 10, 51).add(4, {0, 0}), noiseImage(3, 1, 2)).isError());
}

TEST_F(StwoDpx, RebuildsTheSensorImageFromFourHalves)
{
    // A width of 26 gives halves of 34 bytes: one group, and two bytes that say nothing.
    FileBytes file = dpx(26, 1, 10, 100);
    file.isBig = false;
    for (std::uint32_t half = 0; half < 4; ++half)
        file.add(4, {0x0D1 | 0x224 << 10 | (0x189 + half) << 20, 0x0B3, 0, 0, 0, 0, 0, 0}).add(2, {0xFFFF});
    std::vector<int> expected(2 * 39);
    for (const auto& [start, last] : {std::pair(0, 0x789), {39, 0x78A}, {19, 0x78B}, {39 + 19, 0x78C}}) {
        expected[start] = 0x123;
        expected[start + 1] = 0x456;
        expected[start + 2] = last;
    }
    EXPECT_EQ(read(file), Planes{expected});
    EXPECT_EQ(printed("data encoding"), "Zarn-1 S.two encoded");

    Image other = noiseImage(1, 2, 40);
    EXPECT_TRUE(failsWith(reader->readImageToImage(metaData, other), "Image size doesn't match file size"));
    expectRefusedBeforeAllocating({{file.cut(1), "read error"}});
    expectRefusedBeforeAllocating({{file.put(808, 4, 0), "data offset 0 lies inside the header"}});
    EXPECT_TRUE(failsWith(open(onePixel()).read(metaData, true), "wrong file format (50 != 0x64)"));
}

}

#include "io/readers/ImgReadOpTga.h"

#include "ReaderTest.h"

namespace Kova::test
{
namespace
{

using Tga = ReaderTest<ImgReadOpTga>;

FileBytes tga(int type, int bits, int width, int height, int descriptor = 0x20)
{
    return FileBytes(18, false)
        .put(2, 1, type)
        .put(12, 2, width)
        .put(14, 2, height)
        .put(16, 1, bits)
        .put(17, 1, descriptor);
}

/// One pixel, behind an identification and a map of the indices 5 and 6.
FileBytes withMap(int type, int bits, const std::vector<std::uint32_t>& pixel)
{
    return tga(type, bits, 1, 1)
        .put(0, 1, 1)
        .put(1, 1, 1)
        .put(3, 2, 5)
        .put(5, 2, 2)
        .put(7, 1, 24)
        .add(1, {'x', 1, 2, 3, 4, 5, 6})
        .add(1, pixel);
}

}

TEST_F(Tga, ReadsEveryKindOfPixel)
{
    const std::pair<FileBytes, Planes> cases[] = {
        {tga(2, 24, 1, 1).add(1, {1, 2, 3}), stretched(8, {{3}, {2}, {1}})},
        {tga(2, 32, 1, 1).add(1, {1, 2, 3, 4}), stretched(8, {{3}, {2}, {1}, {0}})},
        {tga(2, 16, 1, 1).add(2, {0x8000 | 1 << 10 | 31 << 5}), {{2114}, {65535}, {0}}},
        {tga(3, 8, 1, 1).add(1, {200}), stretched(8, Planes(3, {200}))},
        {tga(3, 16, 1, 1).add(1, {200, 9}), stretched(8, Planes(3, {200}))},
        {withMap(1, 8, {6}), stretched(8, {{6}, {5}, {4}})},
        {withMap(1, 16, {5, 0}), stretched(8, {{3}, {2}, {1}})},
        {withMap(2, 24, {7, 8, 9}), stretched(8, {{9}, {8}, {7}})}};
    for (const auto& [file, expected] : cases)
        EXPECT_EQ(read(file), expected);
}

TEST_F(Tga, PlacesRowsByOriginAndInterleave)
{
    const auto order = [&](int width, int descriptor) {
        std::vector<int> samples = read(tga(3, 8, width, 6 / width, descriptor).add(1, {0, 1, 2, 3, 4, 5}))[0];
        for (int& sample : samples)
            sample /= 257;
        return samples;
    };
    EXPECT_EQ(order(2, 0x00), (std::vector{4, 5, 2, 3, 0, 1}));
    EXPECT_EQ(order(2, 0x30), (std::vector{1, 0, 3, 2, 5, 4}));
    EXPECT_EQ(order(1, 0x60), (std::vector{0, 3, 1, 4, 2, 5}));
    EXPECT_EQ(order(1, 0xA0), (std::vector{0, 2, 4, 5, 1, 3}));
    EXPECT_EQ(printed("inverleaved"), "4x");
}

TEST_F(Tga, RunsGoOnInTheNextRow)
{
    EXPECT_EQ(read(tga(11, 8, 2, 3).add(1, {0x82, 7, 2, 1, 2, 3})), stretched(8, Planes(3, {7, 7, 7, 1, 2, 3})));
}

TEST_F(Tga, RefusesDamagedPixels)
{
    expectRefused({{withMap(1, 8, {4}), "outside of the color map"},
                   {withMap(1, 8, {7}), "outside of the color map"},
                   {tga(11, 8, 4, 1).add(1, {3, 1, 2, 3}), "Read over end of file."}});
}

TEST_F(Tga, RefusesWhatItCannotReadBeforeAllocating)
{
    expectRefusedBeforeAllocating(
        {{tga(0, 8, 1, 1), "Failed to read TGA file picture.\n  - readHeader failed.\n  - TGA file does not contain"},
         {tga(33, 8, 1, 1), "cannot handle TGA type 33 files"},
         {tga(5, 8, 1, 1), "invalid TGA image type 5"},
         {tga(2, 12, 1, 1), "unknown pixel size (#2) - 12"},
         {tga(1, 8, 1, 1), "missing color map"},
         {withMap(1, 8, {5}).put(3, 2, 16000).put(5, 2, 400), "too many (16400) colors"},
         {withMap(1, 8, {}).cut(1), "error reading color map in file."},
         {withMap(1, 24, {5, 0, 0}), "invalid pixel size 24"},
         {tga(10, 24, 9000, 9000).add(1, {255, 1, 2, 3}), "Read over end of file."}});
}

}

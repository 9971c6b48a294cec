/*
 * Checks the simple debayer functions in two ways: on noise, by comparing checksums with the slow
 * forms from PlainKernels, and on small made-up mosaics, by comparing single pixels with
 * worked-out values. Most tests build their input with workingImage and read the outcome with
 * pixelAt. The last test pins the messages for images of the wrong size or plane count.
 */
#include "nodes/debayer/simple/Cells.h"
#include "nodes/debayer/simple/WorkingImage.h"

#include "PlainKernels.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova
{
using namespace test;
namespace
{

// The mosaic goes into plane 0 with the other two planes at zero, and CopyBayerToRGB then prepares
// the image in place for the functions that work on three planes.
Image workingImage(int rows, int cols, const std::function<int(int y, int x)>& mosaic)
{
    Image image = makeImage(3, rows, cols, [&](int plane, int y, int x) { return plane == 0 ? mosaic(y, x) : 0; });
    CopyBayerToRGB(image);
    return image;
}

using Pixel = std::vector<int>;
Pixel pixelAt(const Image& image, int y, int x)
{
    Pixel pixel;
    for (int plane = 0; plane < image.planeCount(); ++plane)
        pixel.push_back(image.plane(plane).rowAddress(y)[x]);
    return pixel;
}

}

TEST(DebayerLaplacian, EqualsItsPlainForm)
{
    const Image noise = noiseImage(1, 18, 22);
    Image image = workingImage(18, 22, [&](int y, int x) { return noise.plane(0).rowAddress(y)[x]; });
    DebayerLaplacian(image, 30000);
    EXPECT_EQ(crcsOf(image), crcsOf(plainLaplacian(noise, 30000)));
}

TEST(DebayerZarn1Sharp, AddsTheDetailOfGreenToRedAndBlue)
{
    // One green site stands out. Its neighbours above and below get half the step, so its high pass is three steps.
    for (const auto& [step, color] :
         {std::pair(2, 1024), std::pair(10, 1027), std::pair(100, 1062), std::pair(-5, 1008), std::pair(-100, 915)})
    {
        // A structured binding cannot be captured by name before C++20, so the lambda takes a copy
        // of it as s.
        Image image = workingImage(12, 12, [s = step](int y, int x) { return y == 6 && x == 6 ? 1024 + s : 1024; });
        DebayerZarn1Sharp(image, 0, false);
        EXPECT_EQ(pixelAt(image, 6, 6), (Pixel{color, 1024 + step, color})) << step;
    }
}

TEST(DebayerZarn1Sharp, EvensOutTheGreensOfACell)
{
    struct Case
    {
        int red;
        int blue;
        // Expected green at the site that shares its row with red, where the mosaic has 1100;
        // besideBlue belongs to the site with 1000.
        int besideRed;
        int besideBlue;
    };
    // Rows 66, 62, 64 and 32 of the table in column 10; the last case is far beyond its rows.
    for (const Case& c : {Case{2128, 2000, 1054, 1045}, Case{1872, 2000, 1054, 1045}, Case{2000, 2000, 1100, 1000},
                          Case{0, 2040, 1054, 1045}, Case{60000, 2000, 1100, 1000}})
    {
        const int cell[2][2] = {{1100, c.red}, {c.blue, 1000}};
        Image image = workingImage(8, 8, [&](int y, int x) { return cell[y & 1][x & 1]; });
        DebayerZarn1Sharp(image, 2048, true);
        EXPECT_EQ(pixelAt(image, 2, 2)[1], c.besideRed) << c.red;
        EXPECT_EQ(pixelAt(image, 3, 3)[1], c.besideBlue) << c.red;
    }
}

TEST(ExpandBorder4Pixel, EqualsItsPlainForm)
{
    // Five rows are the fewest that a mirrored border of 4 can have: row -4 comes from row 4, the
    // last one.
    const Image mosaic = noiseImage(1, 5, 6);
    Image framed;
    ExpandBorder4Pixel(mosaic.plane(0), framed, Memory::StandardMemAllocator());
    EXPECT_EQ(crcOf(framed.plane(0)), crcOf(withMirroredBorder(mosaic, 4).plane(0)));
}

TEST(BayerToSparseRGB, KeepsEachSampleInThePlaneOfItsColor)
{
    Image image = workingImage(4, 4, [](int y, int x) { return 10 * y + x; });
    BayerToSparseRGB(image);
    EXPECT_EQ(pixelAt(image, 2, 2), (Pixel{0, 22, 0}));
    EXPECT_EQ(pixelAt(image, 2, 3), (Pixel{23, 0, 0}));
    EXPECT_EQ(pixelAt(image, 3, 2), (Pixel{0, 0, 32}));
    EXPECT_EQ(pixelAt(image, 3, 3), (Pixel{0, 33, 0}));
}

TEST(HalfSizeFunctions, MakeAPixelFromEachCell)
{
    const Image mosaic = makeImage(1, 4, 6, [](int, int y, int x) { return 10 * y + x; });
    // Both functions write to this one output. DebayerPlainHalf leaves the fourth plane alone, so
    // its 35 is still that of the call before.
    Image output = noiseImage(4, 2, 3);
    DebayerFourPlaneHalf(output, mosaic);
    EXPECT_EQ(pixelAt(output, 1, 2), (Pixel{25, 24, 34, 35}));
    DebayerPlainHalf(output, mosaic);
    // The two greens of the cell are 24 and 35, and their mean of 29.5 is rounded up to 30.
    EXPECT_EQ(pixelAt(output, 1, 2), (Pixel{25, 30, 34, 35}));
}

TEST(PlainFunctions, RefuseImagesOfTheWrongShape)
{
    const auto failure = [](int planes, int rows, const std::function<void(Image&)>& work) {
        Image image = noiseImage(planes, rows, 4);
        return asResult([&] { work(image); }).message();
    };
    const Image mosaic = noiseImage(1, 8, 8);
    const auto plainHalf = [&](Image& output) { DebayerPlainHalf(output, mosaic); };
    // This output is wrong in both rows and planes, so the message also shows that the size is
    // checked first. Sizes in the messages give the width before the height.
    EXPECT_EQ(failure(2, 3, plainHalf),
              "cannot debayer : output image size (4x3) is not half of input image size (8x8)");
    EXPECT_EQ(failure(2, 4, plainHalf), "cannot debayer: output image has less than 3 color channels");
    EXPECT_EQ(failure(3, 4, [&](Image& output) { DebayerFourPlaneHalf(output, mosaic); }),
              "cannot debayer: output image has less than 4 color channels");
    EXPECT_EQ(failure(2, 4, CopyBayerToRGB), "CopyBayerToRGB failed\n  - color 2 does not exist");
    EXPECT_EQ(failure(0, 4, CopyBayerToRGB), "CopyBayerToRGB failed\n  - color 1 does not exist");
    EXPECT_EQ(failure(1, 4, BayerToSparseRGB), "color 1 does not exist");
    EXPECT_EQ(failure(3, 5, [](Image& image) { DebayerLaplacian(image, 0); }), "cannot debayer an image of size 4x5");
}

}

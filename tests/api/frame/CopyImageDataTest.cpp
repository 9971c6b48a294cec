/*
 * Copies small planar images into containers with copyImageData and compares the pixels, the
 * memory around them and the error texts. makeImage supplies samples whose value encodes their
 * position, pixel reads one position back through all three channels, and describe makes an
 * ErrorValue comparable as text. The first test maps containers onto memory it owns itself, so
 * stray writes are visible. The second starts from empty containers that copyImageData has to
 * allocate, then reuses one to provoke the size and layout errors.
 */
#include "api/frame/CopyImageData.h"

#include <gtest/gtest.h>

#include <malloc.h>
#include <string>
#include <vector>

namespace KovaRawPrivate
{
namespace
{

using KovaRaw::ChannelDataTpl;
using KovaRaw::ErrorValue;
using Container = KovaRaw::RgbImageDataTpl<unsigned short>;

/// Sample x of row y in plane p is 100p + 10y + x + 1.
template <class T = unsigned short>
Tobrik::img<T> makeImage(int planes, int rows = 2, int cols = 5)
{
    Tobrik::img<T> image(planes, rows, cols, {}, Kova::Memory::StandardMemAllocator());
    for (int plane = 0; plane < planes; ++plane)
        for (int y = 0; y < rows; ++y)
            for (int x = 0; x < cols; ++x)
                image.plane(plane).rowAddress(y)[x] = static_cast<T>(100 * plane + 10 * y + x + 1);
    return image;
}

// Success gives an empty string, so comparing with "" also prints code and message when a call
// fails unexpectedly.
std::string describe(const ErrorValue& result)
{
    return result.isError() ? std::to_string(result.getErrorCode()) + " " + result.getMsg() : "";
}

std::vector<int> pixel(Container& container, int row, int column)
{
    return {container.pix(0, row, column), container.pix(1, row, column), container.pix(2, row, column)};
}

}

TEST(CopyImageData, FillsEveryLayoutAndNothingBeyond)
{
    // The largest sample makeImage produces here is 315 (plane 3, row 1, column 4), so this marker
    // cannot be mistaken for a copied value.
    constexpr unsigned short untouched = 0xABCD;
    // Counted in bytes, hence the division by 2 wherever samples are meant: 3 samples follow each
    // line.
    constexpr int padding = 6;
    constexpr int cols = 5;
    const struct
    {
        const char* order; ///< of the samples in memory, null for planar
        int planes;
        // Channels at row 1, column 4, where plane 0 holds 10 + 4 + 1 = 15. A single plane is
        // repeated into all three interleaved samples, but leaves the other two planar channels as
        // they were.
        std::vector<int> lastPixel;
    } cases[] = {
        {nullptr, 3, {15, 115, 215}}, {nullptr, 4, {15, 115, 215}}, {nullptr, 1, {15, untouched, untouched}},
        {"RGB", 3, {15, 115, 215}},   {"RGB", 1, {15, 15, 15}},     {"BGR", 3, {15, 115, 215}},
        {"BGR", 1, {15, 15, 15}},     {"RGBA", 3, {15, 115, 215}},  {"BGRA", 3, {15, 115, 215}},
    };
    for (const auto& test : cases) {
        const std::string order = test.order ? test.order : "";
        const int samplesPerPixel = order.empty() ? 1 : static_cast<int>(order.size());
        const int lineLength = samplesPerPixel * cols + padding / 2;
        // Room for three planes of two lines. Interleaved layouts use only the first third of it.
        std::vector<unsigned short> memory(3u * 2u * static_cast<unsigned>(lineLength), untouched);
        ChannelDataTpl<unsigned short> channels[3];
        for (int c = 0; c < 3; ++c) {
            // Planar channels start one whole plane apart, at 0, 16 and 32 for a line length of 8.
            // Interleaved ones start at the position of their letter, so red has offset 2 in
            // "BGR".
            const auto offset = order.empty() ? std::size_t(2 * lineLength * c) : order.find("RGB"[c]);
            // The pixel stride counts samples while the line stride counts bytes, which is why
            // only the latter is doubled.
            channels[c] = {memory.data() + offset, samplesPerPixel, 2 * lineLength};
        }
        Container container;
        container.map(channels[0], channels[1], channels[2], 2, cols);

        ASSERT_EQ(describe(copyImageData({}, makeImage(test.planes), container)), "") << order;
        EXPECT_EQ(pixel(container, 1, 4), test.lastPixel) << order << " " << test.planes;
        EXPECT_EQ(container.pix(0, 0, 0), 1);
        // The fourth sample of a pixel has no source plane selected for it and must be cleared,
        // not left at the marker.
        if (samplesPerPixel == 4) {
            EXPECT_EQ(memory[3], 0);
        }
        // Looks at the gap behind the first line: a copy that took the line stride for the line
        // width would overwrite it.
        const auto lineEnd = memory.begin() + samplesPerPixel * cols;
        EXPECT_EQ(std::vector<int>(lineEnd, lineEnd + padding / 2), std::vector<int>(padding / 2, untouched));
    }
}

TEST(CopyImageData, AllocatesForAnEmptyContainerOnly)
{
    Container container;
    ASSERT_EQ(describe(copyImageData({}, makeImage(3), container)), "");
    EXPECT_TRUE(container.isPlanar());
    EXPECT_EQ(pixel(container, 1, 0), (std::vector<int>{11, 111, 211}));
    // A container that already holds an image is not reallocated to fit. The 6x4 source is refused
    // against the existing 5x2.
    EXPECT_EQ(describe(copyImageData({}, makeImage(3, 4, 6), container)),
              "1300 copyImageData: image size mismatch 6x4 != 5x2");

    Container red;
    mallopt(M_PERTURB, 0x55); // new memory is often 0 by chance
    const ErrorValue onePlane = copyImageData({}, makeImage(1), red);
    // Switched off again at once, since the setting holds for the whole process and would affect
    // later allocations.
    mallopt(M_PERTURB, 0);
    ASSERT_EQ(describe(onePlane), "");
    // Unlike planar memory mapped by the caller, memory allocated during the copy must have its
    // two unused channels zeroed.
    EXPECT_EQ(pixel(red, 0, 0), (std::vector<int>{1, 0, 0}));
    EXPECT_EQ(pixel(red, 1, 4), (std::vector<int>{15, 0, 0}));

    // The size matches the source here and in the next case, so only the layout can cause the
    // refusal.
    container.allocMonochromeImage(2, 5);
    EXPECT_EQ(describe(copyImageData({}, makeImage(1), container)),
              "1300 Unknown output image memory layout, can't return image data");
    container.allocInterleavedImage(2, 5, "RGB", 0);
    EXPECT_EQ(describe(copyImageData({}, makeImage(2), container)),
              "1300 transfer of output image of 2 colors to an interleaved RgbImage not yet implemented");

    KovaRaw::RgbImageDataTpl<half> halves;
    ASSERT_FALSE(copyImageData({}, makeImage<half>(3), halves).isError());
    // 100 * 2 + 10 * 1 + 4 + 1 = 215, which half represents exactly, so comparing for equality is
    // sound.
    EXPECT_EQ(halves.pix(2, 1, 4), half(215));
}

}

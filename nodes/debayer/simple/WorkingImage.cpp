/*
 * Prepares and checks the three-plane images on which the in-place debayer methods work. A mosaic
 * gets there either by being copied to the other two planes or by being put into a larger image
 * with a mirrored frame. Another step thins such an image out to its measured samples.
 */
#include "nodes/debayer/simple/WorkingImage.h"

#include "foundation/ErrorValue.h"
#include "nodes/shared/MosaicRows.h"

#include <algorithm>

namespace Kova
{

void checkWorkingImage(Image& image)
{
    // Called for their checks alone; these calls are what refuses an image without three planes.
    image.color1();
    image.color2();
    if (image.rows() < 4 || image.cols() < 4 || image.rows() % 2 != 0 || image.cols() % 2 != 0)
        throw ErrorValue("cannot debayer an image of size %dx%d", image.cols(), image.rows());
}

void CopyBayerToRGB(Image& image)
{
    withContext(
        [&] {
            // First, because an empty image has no plane 0 either.
            Tobrik::matrix<std::uint16_t>& green = image.color1();
            matcopy(green, image.plane(0));
            matcopy(image.color2(), image.plane(0));
        },
        "CopyBayerToRGB failed");
}

void ExpandBorder4Pixel(const Tobrik::matrix<std::uint16_t>& mosaic, Image& output,
                        const Memory::MemAllocator& allocator)
{
    const int rows = mosaic.rows();
    const int cols = mosaic.cols();
    withContext(
        [&] {
            // A side of 4 is refused, 5 is the smallest that passes.
            if (rows <= frameWidth || cols <= frameWidth)
                throw ErrorValue("cannot mirror an image of size %dx%d", cols, rows);
            output.adjust(3, rows + 2 * frameWidth, cols + 2 * frameWidth, {}, allocator);
        },
        "ExpandBorder4Pixel failed");
    for (int y = 0; y < rows; ++y) {
        // Points at the first picture pixel, behind the left frame, so mirrorEnds can write on
        // both sides of it.
        std::uint16_t* const out = output.plane(0).rowAddress(y + frameWidth) + frameWidth;
        std::copy_n(mosaic.rowAddress(y), cols, out);
        mirrorEnds(out, cols, frameWidth);
    }
    // Comes last, because the corners need rows whose ends are already filled.
    mirrorTopAndBottom(output.plane(0), frameWidth);
}

void BayerToSparseRGB(Image& image)
{
    checkWorkingImage(image);
    // Indexed by the parity of row and column. Row 2, column 5 is [0][1], so plane 0 keeps its
    // sample there and planes 1 and 2 get 0.
    constexpr int planeOfSite[2][2] = {{1, 0}, {2, 1}};
    for (int plane = 0; plane < 3; ++plane)
        for (int y = 0; y < image.rows(); ++y)
            for (int x = 0; x < image.cols(); ++x)
                if (planeOfSite[y & 1][x & 1] != plane)
                    image.plane(plane).rowAddress(y)[x] = 0;
}

}

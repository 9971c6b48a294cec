/*
 * Checks images made of equally sized planes: when memory is created anew, which images share
 * pixels, and how areas, planes and foreign matrices are mapped. numbered() fills each plane with
 * its own index, so a sample tells which plane it came from. Failed calls throw, asResult()
 * catches the error, and its message lists the causes from the outermost call inwards. After a
 * failed adjust() or map() the image is empty.
 */
#include "Portabel/CordalIP/img.h"

#include <gtest/gtest.h>

namespace Tobrik
{
namespace
{

using Kova::asResult;
using Kova::ErrorValue;
using Kova::Image;
const Kova::Memory::ManagedMemAllocator pool;

Image numbered(int planes)
{
    Image image(planes, 4, 6, {}, pool);
    for (int plane = 0; plane < planes; ++plane)
        image.plane(plane).fill(static_cast<std::uint16_t>(plane));
    return image;
}

// Fails at each allocation. clone() has to be overridden too, since a clone made by the base class
// would allocate successfully. The printed name is still that of the base class.
class BrokenAllocator : public Kova::Memory::StandardMemAllocator
{
public:
    ErrorValue allocate(void*&, std::size_t) override { throw std::bad_alloc(); }
    std::unique_ptr<MemAllocator> clone() const override { return std::make_unique<BrokenAllocator>(); }
};

}

TEST(Img, IsCreatedAnewOnlyWhereItDiffers)
{
    Image image(3, 1080, 1920, {}, pool);
    EXPECT_EQ(image.aoi().toString(), "[0:1080][0:1920]");
    EXPECT_EQ(image.plane(2).stride(), 3840);
    const auto* first = image.plane(0).rowAddress(0);
    // Same size and alignment on memory of its own: nothing is allocated and the pixels stay in
    // place.
    image.adjust(3, 1080, 1920, {}, pool);
    EXPECT_EQ(image.plane(0).rowAddress(0), first);

    image.adjust(4, 10, 20, image.alignment(), pool);
    // The text gives planes, columns, rows, whereas adjust() takes planes, rows, columns.
    EXPECT_EQ(image.sizeText(), "[4][20][10]");
    EXPECT_EQ(image.alignment(), Alignment());
    image.adjust(3, 10, 20, {64, 64, 0, 8, 1}, pool);
    EXPECT_EQ(image.plane(0).stride(), 128);
    image.adjust(0, 0, 0, {}, pool);
    EXPECT_TRUE(image.isEmpty());
}

TEST(Img, HasMemoryOfItsOwnWhereItWasAView)
{
    Image source = numbered(1);
    const auto* pixels = source.plane(0).rowAddress(0);
    // Copying an image copies no pixels; both objects refer to the same memory.
    Image copied = source;
    EXPECT_EQ(copied.plane(0).rowAddress(0), pixels);
    // The size fits already, but the memory belongs to source. Keeping it would let later writes
    // change both images.
    copied.adjust(1, 4, 6, {}, pool);
    EXPECT_NE(copied.plane(0).rowAddress(0), pixels);
    copied.map(source);
    copied.duplicate(source, {}, pool);
    EXPECT_NE(copied.plane(0).rowAddress(0), pixels);
    // source is the owner and keeps its memory for the same request.
    source.adjust(1, 4, 6, {}, pool);
    EXPECT_EQ(source.plane(0).rowAddress(0), pixels);
}

TEST(Img, ReportsExhaustedMemory)
{
    Image image = numbered(1);
    // The exception of the allocator is turned into the innermost cause of the message. The old
    // plane is given up as well, so the image does not fall back to its former content.
    EXPECT_EQ(asResult([&] { image.adjust(2, 3, 4, {}, BrokenAllocator()); }).message(),
              "Failed to adjust image to 4x3x2 (alignment=(64,16,0,8,1) allocator=KovaMem::StandardMemAllocator)\n"
              "  - Failed to initialize 4x3x2x image\n  - bad alloc: std::bad_alloc");
    EXPECT_TRUE(image.isEmpty());
}

TEST(Img, MapsAreasAndPlanes)
{
    const Image source = numbered(3);
    // Rows 1 and 2, columns 3 to 5, in each of the planes.
    const Image area(source, AOI{1, 2, 3, 3});
    EXPECT_EQ(area.sizeText(), "[3][3][2]");
    EXPECT_EQ(area.plane(1).rowAddress(0), source.plane(1).rowAddress(1) + 3);
    // The pair (19,9) is the last column and row of the requested area: 0 + 20 - 1 and 0 + 10 - 1.
    EXPECT_EQ(asResult([&] {
                  Image(source, AOI{0, 10, 0, 20});
              }).message(),
              "Failed to map AOI [0:10][0:20] (19,9) on img [3][6][4]\n"
              "  - map: AOI [0:10][0:20] is empty or outside of matrix of size 6x4");

    // A COI is first plane and number of planes, so color1 of the new image is plane 2 of the
    // source. {2, 2} would need a plane 3.
    Image planes(source, COI{1, 2});
    EXPECT_EQ(planes.planeCount(), 2);
    EXPECT_EQ(planes.color1().rowAddress(0)[0], 2);
    EXPECT_EQ(asResult([&] { planes.color2(); }).message(), "color 2 does not exist");
    EXPECT_EQ(asResult([&] {
                  planes.map(source, COI{2, 2});
              }).message(),
              "Failed to map img on COI [2:2] of img [3][6][4]\n"
              "  - can't create COI(2,2) of image with only 3 color channels");
    EXPECT_TRUE(planes.isEmpty());
}

TEST(Img, LiesOverMatrices)
{
    const Image source = numbered(2);
    // The order of the array decides, not that of the source: plane 1 becomes color0.
    const matrix<std::uint16_t> same[] = {source.plane(1), source.plane(0)};
    Image image;
    image.map(same, 2);
    EXPECT_EQ(image.color0().rowAddress(0)[0], 1);
    const matrix<std::uint16_t> different[] = {source.plane(0), matrix<std::uint16_t>(2, 2)};
    EXPECT_THROW(image.map(different, 2), ErrorValue);
    EXPECT_TRUE(image.isEmpty());
    // A null array gives an empty image without an error, even with a count of 3.
    image.map(nullptr, 3);
    EXPECT_TRUE(image.isEmpty());
}

TEST(Img, DuplicatesItsPixels)
{
    Image source = numbered(3);
    Image copied;
    // Duplicates a mapped area with a row alignment of 2, so two samples take a stride of 4 bytes
    // and the gaps of the source are not taken over. The later fill must not reach the copy.
    copied.duplicate(Image(source, AOI{1, 2, 1, 2}), {1, 2, 0, 1, 0}, pool);
    source.plane(2).fill(9);
    EXPECT_EQ(copied.sizeText(), "[3][2][2]");
    EXPECT_EQ(copied.plane(2).stride(), 4);
    EXPECT_EQ(copied.plane(2).rowAddress(1)[1], 2);
    EXPECT_EQ(asResult([&] { copy(copied, source); }).message(),
              "img<T>::copy(img): images differ in size: [3][2][2] != [3][4][6]");
}

TEST(Img, ShrinksThreePlanes)
{
    Image small(3, 2, 2, {}, pool);
    EXPECT_FALSE(downsampleRGB_NN(small, numbered(3)).isError());
    EXPECT_EQ(small.color2().rowAddress(1)[1], 2);
    EXPECT_EQ(downsampleRGB_NN(small, numbered(2)).message(),
              "downsampleRGB_NN needs images with a least 3 color channels");
    Image large(3, 8, 8, {}, pool);
    // Enlarging is refused by the returned error, without an exception.
    EXPECT_EQ(downsampleRGB_NN(large, small).code(), 2);
}

TEST(Img, MapsNeitherUnequalNorMissingPlanes)
{
    Kova::Image source(3, 4, 5, {}, Kova::Memory::StandardMemAllocator());
    Kova::Image view = source;
    // Maps with the given arguments, checks that the failure empties the view, and returns the
    // message. Because of this each call starts from an empty view, except the first.
    const auto refusal = [&](const auto&... arguments) {
        const std::string message = Kova::asResult([&] { view.map(arguments...); }).message();
        EXPECT_TRUE(view.isEmpty());
        return message;
    };
    EXPECT_EQ(refusal(std::vector<const matrix<std::uint16_t>*>{&source.plane(0), nullptr}),
              "img<T>::map(matrix<T>**): failed to map img on array of matrices\n  - matrix 1 is NULL");

    const std::uint16_t* const second = source.plane(2).rowPointers()[1];
    // Replaces one plane by an area of itself, starting at row 1, column 1, hence second + 1. The
    // planes of source differ in size from here on.
    source.plane(2) = source.plane(2).subMatrix(1, 2, 1, 3);
    EXPECT_EQ(source.plane(2).rowAddress(0), second + 1);
    const std::string reason = "\n  - img<T>::map(img) : inconsistent image sizes";
    EXPECT_EQ(refusal(source), "Failed to map img on  img of dimensions [3][5][4]" + reason);
    // The area would fit into each plane, and the next call asks for a single plane, yet both are
    // refused because the sizes differ. Planes 0 and 1 still agree, so the last line succeeds.
    EXPECT_EQ(refusal(source, AOI{0, 1, 0, 1}), "Failed to map AOI [0:1][0:1] (0,0) on img [3][5][4]" + reason);
    EXPECT_EQ(refusal(source, COI{2, 1}), "Failed to map img on COI [2:1] of img [3][5][4]" + reason);
    EXPECT_EQ(Kova::Image(source, COI{0, 2}).planeCount(), 2);
}

}

/*
 * Copies images into textures and back and compares the planes by CRC, so that a changed bit
 * shows. textureOf uploads an image into a new texture, and imageOf reads a texture into an image
 * already filled with known noise, so that samples the copy didn't write can be told from copied
 * ones. The tests cover plane counts, differing sizes, half floats, refused copies and the copy
 * that keeps channels interleaved in one plane.
 */
#include "ostra/ImageCopies.h"

#include "support/EglContextManager.h"
#include "support/TestImages.h"

#include <numeric>

#include <gtest/gtest.h>

namespace ostra
{
namespace
{

using namespace Kova::test;
using Kova::Image;

class ImageCopies : public testing::Test, protected TestGpu
{
protected:
    Texture textureOf(const Image& image, int planes)
    {
        Texture texture(&gpu);
        EXPECT_EQ(texture.create(image.cols(), image.rows(), planes).message(), "");
        EXPECT_EQ(imageToTexture(image, texture).message(), "");
        return texture;
    }

    static Image imageOf(const Texture& texture, int planes)
    {
        // PlanesAreAddedAndDropped builds the same noise with seed 99 to recognise a plane that
        // wasn't written.
        Image image = noiseImage(planes, texture.height(), texture.width(), 99);
        EXPECT_EQ(textureToImage(texture, image).message(), "");
        return image;
    }
};

TEST_F(ImageCopies, OddWidthsComeBackBitForBitAlsoFromClones)
{
    for (const int planes : {1, 3, 4}) {
        SCOPED_TRACE(planes);
        // 47 texels of 16 bits take 94 bytes with one channel and 282 with three, neither a
        // multiple of 4, which is OpenGL's default row alignment.
        const Image image = noiseImage(planes, 9, 47);
        const Texture texture = textureOf(image, planes);
        EXPECT_EQ(crcsOf(imageOf(texture, planes)), crcsOf(image));
        const Texture clone = texture.clone();
        EXPECT_NE(clone.name(), texture.name());
        EXPECT_EQ(crcsOf(imageOf(clone, planes)), crcsOf(image));
        EXPECT_EQ(crcsOf(imageOf(clone.clone(), planes)), crcsOf(image));
    }
}

TEST_F(ImageCopies, PlanesAreAddedAndDropped)
{
    const Image image = noiseImage(3, 9, 47);
    const std::vector<std::uint32_t> crcs = crcsOf(image);
    // The fourth channel, which the image lacks, reads back as 65535; a fifth plane, which the
    // texture can't supply, keeps its earlier content.
    const std::uint32_t opaque = crcOf(makeImage(1, 9, 47, [](int, int, int) { return 65535; }).plane(0));
    const std::uint32_t untouched = crcOf(noiseImage(5, 9, 47, 99).plane(4));

    const Texture texture = textureOf(image, 4);
    EXPECT_EQ(crcsOf(imageOf(texture, 3)), crcs);
    EXPECT_EQ(crcsOf(imageOf(texture, 1)), std::vector{crcs[0]});
    EXPECT_EQ(crcsOf(imageOf(texture, 5)), (std::vector{crcs[0], crcs[1], crcs[2], opaque, untouched}));
    EXPECT_EQ(crcsOf(imageOf(textureOf(image, 1), 1)), std::vector{crcs[0]});
}

TEST_F(ImageCopies, TheTextureGovernsTheSize)
{
    // Each value names its position, such as 204 for row 2 and column 4, so a wrong stride or a
    // shift shows.
    const auto formula = [](int, int y, int x) { return 100 * y + x; };
    Texture texture(&gpu);
    texture.create(5, 3, 1).throwIfError();
    imageToTexture(makeImage(1, 9, 47, formula), texture).throwIfError();

    // Only 3 rows of 5 samples are written; the 9999 around them must survive.
    Image larger = makeImage(1, 4, 7, [](int, int, int) { return 9999; });
    textureToImage(texture, larger).throwIfError();
    EXPECT_EQ(crcsOf(larger),
              crcsOf(makeImage(1, 4, 7, [&](int, int y, int x) { return y < 3 && x < 5 ? formula(0, y, x) : 9999; })));
}

TEST_F(ImageCopies, HalfValuesPassUnchangedAndAreOpaqueAtOne)
{
    const Kova::Memory::StandardMemAllocator allocator;
    Tobrik::img<half> image(3, 2, 3, {}, allocator), back(4, 2, 3, {}, allocator);
    // A negative value, one that half precision can't hold exactly and one near the top of its
    // range: clamping to 0..1 would alter them.
    const float values[] = {-2.5f, 0.333f, 60000.0f};
    for (int plane = 0; plane < 3; ++plane)
        image.plane(plane).fill(half(values[plane]));
    Texture texture(&gpu);
    texture.create(3, 2, ostraTextureInternalFormat(gl::rgba16F), {gl::rgba, gl::halfFloat}).throwIfError();

    imageToTexture(image, texture).throwIfError();
    textureToImage(texture, back).throwIfError();
    for (int plane = 0; plane < 3; ++plane)
        EXPECT_EQ(crcOf(back.plane(plane)), crcOf(image.plane(plane)));
    // For half floats the channel that the image lacked reads 1.0, not 65535.
    EXPECT_EQ(float(back.plane(3).rowAddress(1)[2]), 1.0f);

    Image integers = noiseImage(3, 2, 3);
    EXPECT_EQ(imageToTexture(integers, texture).message(),
              "Invalid texture type half float for copying U16 image into texture, requires GL_UNSIGNED_SHORT");
    EXPECT_EQ(textureToImage(texture, integers).message(),
              "Invalid texture type half float for copying texture into U16 image, requires GL_UNSIGNED_SHORT");
}

TEST_F(ImageCopies, RefusedCopiesLeaveTheTextureAsItWas)
{
    const Image image = noiseImage(3, 9, 47);
    Texture texture = textureOf(image, 3);
    // Reading a single plane works with textures of one or four channels, as tested above, but not
    // with three. The last two cases are one row and one column short.
    const struct
    {
        Image image;
        const char* upload;
        const char* readBack;
    } cases[] = {{Image(), "Image has zero color channels", "Unsupported number of color channels 0"},
                 {noiseImage(1, 9, 47),
                  "unsupported transition of cpu image with 1 color channels to gpu texture with 3 color channels",
                  "Unsupported number of color channels 1"},
                 {noiseImage(3, 8, 47), "Image of 47 x 8 is smaller than the texture of 47 x 9",
                  "Image of 47 x 8 is smaller than the texture of 47 x 9"},
                 {noiseImage(3, 9, 46), "Image of 46 x 9 is smaller than the texture of 47 x 9",
                  "Image of 46 x 9 is smaller than the texture of 47 x 9"}};
    // Taken by value because reading back needs an image that can be written to, and the table is
    // const.
    for (auto [refused, upload, readBack] : cases) {
        EXPECT_EQ(imageToTexture(refused, texture).message(), upload);
        EXPECT_EQ(textureToImage(texture, refused).message(), readBack);
    }
    EXPECT_EQ(crcsOf(imageOf(texture, 3)), crcsOf(image));
}

TEST_F(ImageCopies, ATextureWhoseMemoryLacksAPlaneIsRefused)
{
    Texture texture(&gpu);
    // The internal format has four channels, but the format given with it names red alone.
    texture.create(47, 9, ostraTextureInternalFormat(gl::rgba16), {gl::red, gl::unsignedShort}).throwIfError();
    Image image = noiseImage(4, 9, 47);
    EXPECT_TRUE(imageToTexture(image, texture).isError());
    EXPECT_TRUE(textureToImage(texture, image).isError());
}

TEST_F(ImageCopies, TexelsStayInterleavedInOnePlane)
{
    // With 4 channels and 3 columns this counts through the interleaved texels without a gap, from
    // 0 to 12 + 8 + 3 = 23.
    const Texture texture =
        textureOf(makeImage(4, 2, 3, [](int plane, int y, int x) { return 12 * y + 4 * x + plane; }), 4);
    const auto copyInto = [&](std::vector<std::uint16_t>& samples, int rows, int cols, std::size_t padding) {
        Tobrik::matrix<std::uint16_t> plane;
        plane.map(rows, cols, {samples.data(), samples.size() * 2, padding});
        Image image(plane);
        return textureToRGBAImage(texture, image).message();
    };
    // Twice the texture's 24 samples, so that the second half shows any write past the end: it has
    // to stay 0.
    std::vector<std::uint16_t> samples(48), expected(48);
    std::iota(expected.begin(), expected.begin() + 24, 0);

    // 8 rows of 3 hold all 24 samples. A plane of the texture's own size, 2 rows of 3, has room
    // for only 6 and is refused.
    EXPECT_EQ(copyInto(samples, 8, 3, 0), "");
    EXPECT_EQ(samples, expected);
    EXPECT_EQ(copyInto(samples, 2, 3, 0),
              "textureToRGBAImage: cannot copy a texture of size 3x2 into an image of size 3x2");
    EXPECT_EQ(copyInto(samples, 2, 12, 4), "textureToRGBAImage: Unsupported image offset 4");
    Image twoPlanes = noiseImage(2, 2, 12);
    EXPECT_EQ(textureToRGBAImage(texture, twoPlanes).message(),
              "textureToRGBAImage: Unsupported number of color channels 4 -> 2");
}

}
}

#include "ostra/ImageCopies.h"

#include "support/EglContextManager.h"
#include "support/TestImages.h"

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
        Image image = noiseImage(planes, texture.height(), texture.width(), 99);
        EXPECT_EQ(textureToImage(texture, image).message(), "");
        return image;
    }
};

TEST_F(ImageCopies, OddWidthsComeBackBitForBitAlsoFromClones)
{
    for (const int planes : {1, 3, 4}) {
        SCOPED_TRACE(planes);
        const Image image = noiseImage(planes, 9, 47);
        const Texture texture = textureOf(image, planes);
        EXPECT_EQ(crcsOf(imageOf(texture, planes)), crcsOf(image));
        const Texture clone = texture.clone();
        EXPECT_NE(clone.name(), texture.name());
        EXPECT_EQ(crcsOf(imageOf(clone, planes)), crcsOf(image));
        EXPECT_EQ(crcsOf(imageOf(clone.clone(), planes)), crcsOf(image));
    }
}

}
}

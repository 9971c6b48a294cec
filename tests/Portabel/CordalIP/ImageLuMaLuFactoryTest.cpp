/*
 * Checks that named colour matrices, lookup tables and offsets are put together to a transform on
 * request. Parts are looked up by name at creation, and unknown names give neutral defaults.
 */
#include "Portabel/CordalIP/ImageLuMaLuFactory.h"

#include <gtest/gtest.h>

namespace Kova
{

TEST(ImageLuMaLuFactory, PutsTogetherWhatItHas)
{
    ImageLuMaLuFactory factory;
    const ImageLuMaLu unknown = factory.createLuMaLu("unknown");
    EXPECT_TRUE(unknown.colorMatrix.isEmpty());
    EXPECT_EQ(unknown.preLut->channel(4)[65535], 65535.0F);
    EXPECT_EQ(unknown.postLut->channel(4)[65535], 65535);
    EXPECT_EQ(unknown.scalingMaximum, 0.0);

    Tobrik::matrix<double> matrix(3, 3);
    matrix.fill(0.5);
    factory.addColormap("map", matrix);
    factory.addOffset("map", 7);
    // The factory holds a copy, so clearing the caller's matrix must not reach the transform.
    matrix.fill(0);
    factory.addPostLut("post", ImageLuMaLu::PostLut(5, 65536));
    factory.addLuMaLu("a", "map", "missing", "post");
    // A second entry under a used name does not replace the first; the empty part names would
    // otherwise show below.
    factory.addLuMaLu("a", "", "", "");
    const ImageLuMaLu made = factory.createLuMaLu("a");
    EXPECT_EQ(made.colorMatrix.rowAddress(2)[2], 0.5);
    EXPECT_EQ(made.offset, 7);
    EXPECT_EQ(made.preLut, unknown.preLut);
    EXPECT_EQ(made.postLut->channel(0)[9], 0);
    EXPECT_EQ(made.scalingMaximum, 65535.0);

    factory.setLutScaling("post", 16, 235);
    // Lookup tables, in contrast, are replaced under their name, which affects transforms created
    // later.
    factory.addPostLut("post", *unknown.postLut);
    EXPECT_EQ(factory.createLuMaLu("a").scalingMinimum, 16);
    EXPECT_EQ(factory.createLuMaLu("a").postLut->channel(0)[9], 9);
    EXPECT_EQ(made.postLut->channel(0)[9], 0) << "a transform keeps its parts";
    EXPECT_THROW(factory.addColormap("b", Tobrik::matrix<double>(2, 3)), ErrorValue);
}

}

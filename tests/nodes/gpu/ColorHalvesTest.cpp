/*
 * Runs colour nodes on a GPU in small chains and checks their errors, log lines and resource use.
 * Each test sets parameters on a ChainRunner, gives it a noise image of 6 rows and 8 columns, and
 * runs it; an empty string from run means success.
 */
#include "support/ChainRunner.h"
#include "support/EglContextManager.h"
#include "support/LogCapture.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova::test
{

using namespace std::string_literals;

TEST(ColorHalves, RefuseWhatTheyCannotDraw)
{
    struct Case
    {
        std::string type;
        NodeMessage parameter;
        int planes;
        std::string error;
    };
    // The errors give the width first, hence 8x6. An underscan of 3 on both sides leaves none of
    // the 6 rows, "rgbmm" asks for five planes, and "g" for channel 1 of an image that only has
    // channel 0.
    const Case cases[] = {
        {"ColorMatrix", {"set00", 2.0}, 1, "Minimum 3 color channels required (input image has only 1)"},
        {"ColorMatrixAdaptive", {"underscan", 3}, 3, "underscan 3 does not fit an image of size 8x6"},
        {"BayerColorBalance", {"overscan", 6}, 1, "overscan 6 does not fit an image of size 8x6"},
        {"BayerColorBalance", {"bayerPattern", "rrgb"s}, 1, "invalid bayer pattern 'RRGB' (incorrect color counts)"},
        {"Saturation", {"saturation", 2.0}, 1, "saturation needs at least 3 color channels (image has only 1)"},
        {"ColorOrder",
         {"colorOrder", "rgbmm"s},
         3,
         "GPU/OpenGL implementation does not support output images with 5 color channels"},
        {"ColorOrder",
         {"colorOrder", "g"s},
         1,
         "internal error: color channel 1 does not exits in an image with 1 colors channels"},
        {"ACES", {"setNominalSpeed", 0}, 3, "Division by 0! Please set nominal speed to something different than 0!"},
    };
    TestGpu host;
    for (const Case& c : cases) {
        // A new chain for each case, so that no parameter or failure carries over; only the GPU is
        // shared.
        ChainRunner graph({c.type}, &host.gpu);
        graph.set(0, c.parameter);
        graph.setFrame(noiseImage(c.planes, 6, 8));
        const LogCapture log;
        EXPECT_EQ(graph.run(), "Processing failed in node ElementID(" + c.type + ":0).\n  - " + c.error);
        EXPECT_TRUE(log.contains("Process failed: " + c.error)) << c.type;
    }
}

TEST(ColorHalves, LogTheHeightOfTheInputFirst)
{
    TestGpu host;
    ChainRunner graph({"ColorMatrix", "ColorOffset"}, &host.gpu);
    graph.set(0, {"underscan", 1});
    graph.set(1, {"offset", -7});
    graph.setFrame(noiseImage(3, 6, 8));
    const LogCapture log;
    ASSERT_EQ(graph.run(), "");
    EXPECT_TRUE(log.contains("ColorMatrixGpuNode processing 6x8"));
    // The first node's underscan of 1 takes a row and a column from each side, so the second gets
    // 4x6. The single offset applies to all three colours.
    EXPECT_TRUE(log.contains("ColorOffsetGpuNode processing 4x6, offsets: r -7, g -7, b -7"));
}

TEST(ColorHalves, AcesKeepsItsTextureBehindThreePlanes)
{
    TestGpu host;
    ChainRunner graph({"ColorOrder", "ACES"}, &host.gpu);
    // Three letters reduce the four noise planes to three, so the 0.5 read from plane 3 below
    // comes from the alpha scale, not from the input.
    graph.set(0, {"colorOrder", "bgr"s});
    graph.set(1, {"setAlphaScale", 0.5});
    graph.setFrame(noiseImage(4, 6, 8));
    ASSERT_EQ(graph.run(), "");
    EXPECT_EQ(float(graph.picture<half>().plane(3).rowAddress(5)[7]), 0.5F);

    // Created after the first run, so that the set-up it needed is not counted: a run with only
    // another ISO value must leave all three counters at 0.
    const GpuExpenses expenses;
    graph.set(1, {"setIso", 800});
    ASSERT_EQ(graph.run(), "");
    EXPECT_EQ(expenses.counts(), (std::vector{0, 0, 0}));
}

}

/*
 * Runs the node types of the sensor plugin, partly inside a small graph through MosaicGraph and
 * partly as bare operations through OperationRunner. Checksums pin the pictures, and other tests
 * look at patterns, tiny or unfit images and the state after an error. The two ways of running
 * differ: a graph applies the declared parameter defaults, a bare operation starts with its own
 * member values.
 */
#include "nodes/bayer/BayerSensorPlugin.h"

#include "MosaicGraph.h"
#include "nodes/bayer/BayerPatternColors.h"
#include "nodes/bayer/BayerSplit.h"
#include "nodes/bayer/BayerXtc.h"
#include "nodes/bayer/PrepDebayer.h"
#include "nodes/bayer/deadpixel/UserDeadPixel.h"
#include "nodes/debayer/Debayering.h"
#include "support/OperationRunner.h"
#include "support/PluginCheck.h"

namespace Kova
{
namespace
{

using namespace test;
using namespace std::string_literals;

TEST(BayerSensorPluginTest, listsItsTypes)
{
    // The debayering type is handed in from outside and has to appear in the plugin's list beside
    // the plugin's own types.
    const auto plugin = makeBayerSensorPlugin(imageNodeType<Debayering>("debayering", {1, 0, 0, 41}));
    EXPECT_EQ(plugin->getNodeTypes(),
              (std::vector<std::string>{"BayerCombine", "BayerCrossTalkCorrection", "BayerDeadPixel",
                                        "BayerDeadPixelVUSK", "BayerPatternColors", "BayerProxy", "BayerSplit",
                                        "BayerXTC", "Bayering", "PrepDebayer", "UserDeadPixel", "debayering"}));
    EXPECT_EQ(refusedDefaults(*plugin), std::vector<std::string>());
}

TEST(BayerSensorPluginTest, reproducesReferencePictures)
{
    struct Case
    {
        const char* type;
        Image input;
        MosaicGraph::Parameters parameters;
        // One checksum per output plane, so the length of the list also fixes the number of
        // planes: four for BayerSplit, one for BayerCombine.
        std::vector<std::uint32_t> planes;
    };
    const Case cases[] = {
        {"BayerSplit", referenceCodes(), {{"Pattern", "gbrg"s}}, {0x250aac1f, 0xdb58957c, 0x7f16caa8, 0x217348f8}},
        {"BayerCombine", referencePicture(referenceSample, 4), {{"Pattern", "bggr"s}}, {0xc9d00f7e}},
        {"BayerPatternColors", referenceCodes(), {{"pattern", "rggb"s}}, {0xfcf9209f, 0xdacde283, 0x217d4bab}},
        {"Bayering",
         referencePicture(referenceSample, 3),
         {{"Pattern", "gbrg"s}, {"R-G Gain", 1.1}, {"B-G Offset", -500}},
         {0xd5b21e10}},
        {"BayerCrossTalkCorrection",
         markedMosaic(),
         {{"Central", 0.0}, {"Horizontal", -0.02}, {"Vertical", -0.01}, {"VerticalSkew", 0.03}},
         {0xfba43d00}},
        {"PrepDebayer", referenceCodes(), {{"setColorBalanceRed", 1.5}, {"setColorBalanceBlue", 2.1}}, {0xa8c231ea}},
        {"PrepDebayer",
         referenceCodes(),
         {{"setColorBalanceRed", 1.5}, {"setColorBalanceBlue", 2.1}, {"xtcInterpolation", "tetrahedral"s}},
         {0xbdc9c6f6}},
    };
    for (const Case& c : cases) {
        MosaicGraph graph(c.type);
        graph.set(c.parameters);
        EXPECT_EQ(crcsOf(graph.resultFor(c.input)), c.planes) << c.type;
    }
}

TEST(BayerSensorPluginTest, combinesWhatWasSplit)
{
    // With 5 rows and 7 columns the last row and column belong to no complete cell. Splitting
    // drops them, so combining gives back the upper left 4 by 6 sites.
    const Image odd = noiseImage(1, 5, 7);
    MosaicGraph split("BayerSplit");
    MosaicGraph combine("BayerCombine");
    for (const std::string& pattern : BayerPattern::names()) {
        split.set({{"Pattern", pattern}});
        combine.set({{"Pattern", pattern}});
        EXPECT_EQ(crcsOf(combine.resultFor(split.resultFor(odd))), crcsOf(Image(odd, ImageShape{1, 4, 6}.whole())))
            << pattern;
    }
}

TEST(BayerSensorPluginTest, startsWithDeclaredPatternOnlyInGraphs)
{
    const Image cell = makeImage(1, 2, 2, [](int, int y, int x) { return 10 * y + x; });
    // The cell holds 0 1 in its first row and 10 11 in its second. In the graph the first plane
    // starts with the sample of column 1, in the bare operation with that of column 0, so the two
    // start with different patterns.
    EXPECT_EQ(MosaicGraph("BayerSplit").resultFor(cell).plane(0).rowAddress(0)[0], 1);
    EXPECT_EQ(OperationRunner<BayerSplit>().run(cell).plane(0).rowAddress(0)[0], 0);
}

TEST(BayerSensorPluginTest, copesWithSingleSite)
{
    const Image site = makeImage(1, 1, 1, [](int, int, int) { return 1000; });
    EXPECT_TRUE(OperationRunner<BayerSplit>().run(site).isEmpty());
    MosaicGraph correction("BayerCrossTalkCorrection");
    correction.set({{"Horizontal", 0.25}, {"Vertical", 0.5}});
    // 2500 is 1000 * (1 + 2 * 0.25 + 2 * 0.5): the four neighbours that a single site lacks count
    // with the value of the site itself.
    EXPECT_EQ(correction.resultFor(site).plane(0).rowAddress(0)[0], 2500);
}

TEST(BayerSensorPluginTest, failsUntilPatternIsValid)
{
    for (const char* type : {"BayerSplit", "BayerCombine", "Bayering"}) {
        MosaicGraph graph(type);
        // Four planes satisfy all three types, including BayerCombine, which needs that many. The
        // picture is made with the default pattern and serves as the reference further down.
        const auto before = crcsOf(graph.resultFor(noiseImage(4, 4, 4)));
        graph.set({{"Pattern", "RGBG"s}});
        // The second frame shows that the error stays as long as the pattern is invalid, rather
        // than being reported once.
        for (int frame = 0; frame < 2; ++frame)
            EXPECT_TRUE(contains(graph.run(), "green pixels are not diagonal")) << type;
        // Equals the default pattern despite the leading blank, so the picture of the first frame
        // must return without the image being set again.
        graph.set({{"Pattern", " GRBG"s}});
        EXPECT_EQ(crcsOf(graph.result()), before) << type;
    }
}

TEST(BayerSensorPluginTest, refusesUnfitImages)
{
    // The second PrepDebayer image has a single plane and therefore gets as far as the overscan
    // check, where 8 rows are too few for an overscan of 8.
    for (const auto& [type, image, message] : {
             std::tuple("BayerCombine", noiseImage(3, 4, 4), "4 color channels (R-G1-B-G2) but has only 3"),
             {"Bayering", noiseImage(2, 4, 4), "at least 3 color channels , not only 2"},
             {"PrepDebayer", noiseImage(2, 20, 20), "only single channel image supported"},
             {"PrepDebayer", noiseImage(1, 8, 20), "overscan 8 does not fit"},
             {"BayerDeadPixel", Image(), "input image is empty"},
         })
    {
        MosaicGraph graph(type);
        graph.setImage("first", image);
        EXPECT_TRUE(contains(graph.run(), message));
    }
}

template <class Operation>
void expectOutputKeptWithoutThreads(const char* type)
{
    OperationRunner<Operation> runner;
    const Image& output = runner.run(referenceCodes());
    const auto lastPicture = crcsOf(output);
    runner.send("maxCpuThreads", 0);
    // The new image differs in size from the first one. An operation that prepared its output
    // before checking the thread count would already have changed the picture compared below.
    EXPECT_TRUE(contains(asResult([&] { runner.run(noiseImage(1, 20, 30)); }).message(), "number of threads 0"));
    EXPECT_EQ(crcsOf(output), lastPicture) << type;
}

TEST(BayerSensorPluginTest, keepsLastOutputWithoutThreads)
{
    expectOutputKeptWithoutThreads<BayerXtc>("BayerXTC");
    expectOutputKeptWithoutThreads<PrepDebayer>("PrepDebayer");
    expectOutputKeptWithoutThreads<UserDeadPixel>("UserDeadPixel");
}

TEST(BayerPatternColorsTest, checksPatternAtOnce)
{
    OperationRunner<BayerPatternColors> runner;
    EXPECT_TRUE(runner.send("pattern", "rggb"s).stateChanged);
    EXPECT_TRUE(contains(runner.send("pattern", "GGRB"s).error.message(), "cannot process message: Invalid pattern"));
    // Not a change, since case does not matter and the refused GGRB has left the earlier rggb in
    // force.
    EXPECT_FALSE(runner.send("pattern", "RGGB"s).stateChanged);
}

}
}

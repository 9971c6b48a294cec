/*
 * Tests what is particular to the scaling nodes on the GPU: result sizes, refusals, logging,
 * filter files and the extra pass for anamorphic pictures. make() builds a chain of one node,
 * sends its parameters and sets a frame; outcome() then renders and gives either the cause of the
 * failure or the size of the texture, so that both fit into one table. Where pixels matter, the
 * expected values come from a square law or from doing the same work in two separate nodes.
 */
#include "nodes/scale/ScaleTestSupport.h"
#include "support/ChainRunner.h"
#include "support/EglContextManager.h"
#include "support/LogCapture.h"
#include "support/TemporaryDirectory.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova::test
{
namespace
{

using namespace std::string_literals;
using Parameters = std::vector<NodeMessage>;

class ScaleGpu : public testing::Test
{
protected:
    ChainRunner& make(const std::string& type, const Parameters& parameters, const Image& input)
    {
        // Destroys the chain made before, so a reference returned by an earlier call must not be
        // used after this.
        graph.emplace(std::vector{type}, &host.gpu);
        for (const NodeMessage& parameter : parameters)
            graph->set(0, parameter);
        graph->setFrame(input);
        return *graph;
    }
    /// Why a frame fails, without the line of the node; else the size of its texture.
    std::string outcome()
    {
        const std::string message = graph->run();
        // The separator has five characters. Only the first is cut at, so a cause that itself has
        // two levels keeps its own separator.
        if (!message.empty())
            return message.substr(message.find("\n  - ") + 5);
        const auto& texture = std::get<ostra::Texture>(graph->output().value);
        return formatString("%d x %d", texture.width(), texture.height());
    }

    TestGpu host;
    std::optional<ChainRunner> graph;
};

}

TEST_F(ScaleGpu, SizesAndRefusals)
{
    // The input is 90 x 40. DownScale's usual 3:2 gives 60 x 26, as 26.67 is cut off, and a
    // verticalCut of 39 leaves one row, which becomes 0. resample rounds instead: width 31 gives
    // 13.78 and so 14 rows, and height 10 gives 22.5 and so 23 columns, whatever setXCut is. An
    // input offset counts on both sides, so 20 of 40 rows leaves nothing.
    const struct
    {
        const char* type;
        Parameters parameters;
        const char* outcome;
        int planes = 3;
    } cases[] = {
        {"DownScale", {{"workflow", "HD"s}, {"downscale", "3_00"s}}, "60 x 26"},
        {"DownScale", {{"cropmode", "crop"s}, {"aspect", "2_39"s}}, "60 x 26"},
        {"DownScale", {{"method", 1}, {"anamorph", "hawk"s}}, "60 x 20"},
        {"DownScale", {{"verticalCut", 39}}, "can't scale 90 x 40 pixels to 60 x 0"},
        {"DownScale", {{"horizontalCut", 90}}, "can't cut 90 pixels from 90"},
        {"DownScale", {{"useTabulatedFilter", true}}, "no tabled filter array for 3:2"},
        {"DownScale32", {{"setFilterScale", 0}}, "downsample filter setup failed\n  - invalid filter scale 0"},
        {"Crop", {{"setCropX", 90}, {"setCropDX", 5}, {"setCropDY", 5}}, "The result is empty (0 x 0)."},
        {"resample", {{"width", 31}}, "31 x 14"},
        {"resample", {{"height", 10}, {"setXCut", 50}}, "23 x 10"},
        {"resample", {{"width", 2000000000}}, "can't resize to 2000000000 x 888888889 pixels"},
        {"resample", {{"width", 9}, {"setInputOffsetY", 20}}, "the cuts leave nothing of an image of 90 x 40 pixels"},
        {"resample", {{"width", 9}}, "invalid number of colors", 1},
        {"ResampleByScale", {}, "can't resize to 0 x 0 pixels"},
        {"ResampleByScale", {{"scaleFractionDenominator", 0}}, "the scale 0/0 has no meaning"},
    };
    for (const auto& c : cases) {
        make(c.type, c.parameters, noiseImage(c.planes, 40, 90));
        // The second frame must fail or succeed just like the first.
        for (int frame = 0; frame < 2; ++frame)
            EXPECT_EQ(outcome(), c.outcome) << c.type;
    }
}

TEST_F(ScaleGpu, AFailureIsLoggedOnce)
{
    make("DownScale32", {}, noiseImage(3, 9, 9));
    ASSERT_EQ(outcome(), "6 x 6");
    // A single row scales to 0 rows, after a frame that worked.
    graph->setFrame(noiseImage(3, 1, 9));
    const LogCapture log;
    EXPECT_EQ(outcome(), "can't scale 9 x 1 pixels to 6 x 0");
    EXPECT_TRUE(log.contains("Process failed: can't scale"));
    // The two texts differ in the first letter only: the failure may appear in one form but not in
    // both.
    EXPECT_FALSE(log.contains("process failed: can't scale"));
}

TEST_F(ScaleGpu, TheExtraPassHasTheSettingsOfTheNode)
{
    const Image input = noiseImage(3, 40, 50);
    const Parameters sharp{{"sharpness", 250}, {"filterSize", "15"s}, {"downscale", "1_00"s}};
    const auto after = [&](const Parameters& more, const Image& picture) {
        // The settings in sharp are sent first, so what more repeats, such as downscale, replaces
        // them.
        ChainRunner& node = make("DownScale", sharp, picture);
        for (const NodeMessage& parameter : more)
            node.set(0, parameter);
        EXPECT_EQ(node.run(), "");
        return node.picture();
    };
    // The node's own filtering at 1:1, without an anamorph. Running a second node on this picture
    // must equal one node that does both.
    const Image filtered = after({}, input);
    EXPECT_EQ(crcsOf(after({{"anamorph", "compress"s}}, input)),
              crcsOf(after({{"downscale", "2_00"s}, {"direction", "Vertical"s}}, filtered)));
    // The pass for hawk keeps the sharpness of the node but not its filterSize of 15: it matches a
    // tabled filter of size 9. The pass for compress above keeps both.
    const Parameters wider{
        {"downscale", "0_77"s}, {"direction", "Horizontal"s}, {"useTabulatedFilter", true}, {"filterSize", "9"s}};
    EXPECT_EQ(crcsOf(after({{"anamorph", "hawk"s}}, input)), crcsOf(after(wider, filtered)));
}

TEST_F(ScaleGpu, ReadsAFileUntilTheShaderTakesIt)
{
    const TemporaryDirectory directory;
    make("DownScaleFilterFile", {{"setFilterFile", directory.write("set", "<filterset/>")}}, noiseImage(3, 9, 12));
    EXPECT_EQ(outcome(), "Filter is invalid.\n  - filter set is empty");
    // The file is rewritten under the same path and no message is sent, so the node itself has to
    // read it again after a failure.
    directory.write("set", filterFile(3, 1, 0, "1, 1"));
    EXPECT_EQ(outcome(), "Only constant pivots are supported.");
    directory.write("set", filterFile(3, 1, 0, "1"));
    EXPECT_EQ(outcome(), "4 x 3");
    // Once the shader has been made, the file no longer matters: even a new width, with 15 / 3 = 5
    // columns, works with it emptied.
    directory.write("set", "");
    graph->setFrame(noiseImage(3, 9, 15));
    EXPECT_EQ(outcome(), "5 x 3");
}

TEST_F(ScaleGpu, ResizesASquareLaw)
{
    const std::vector<int> squares{0, 1000, 4000, 9000, 16000, 25000, 36000, 49000};
    // For four columns NN reads columns 1, 3, 5 and 7. bilinear puts the outermost columns on each
    // other: column 1 lies at 7 / 3, a third of the way from 4000 to 9000, hence 5667. bicubic
    // aligns the edges of the picture: column 1 lies at 2.5, and 1000 * 2.5 * 2.5 is 6250. A
    // single bilinear column takes the first place, and at equal size each method must return the
    // input.
    const std::pair<const char*, std::vector<int>> cases[] = {
        {"NN", {1000, 9000, 25000, 49000}},
        {"bilinear", {0, 5667, 22000, 49000}},
        {"bicubic", {312, 6250, 20250, 43188}},
        {"bilinear", {0}},
        {"NN", squares},
        {"bilinear", squares},
        {"bicubic", squares},
    };
    for (const auto& [method, expected] : cases) {
        const int width = static_cast<int>(expected.size());
        make("resample", {{"methodByName", std::string(method)}, {"width", width}, {"height", 3}},
             makeImage(3, 3, 8, [](int, int, int x) { return 1000 * x * x; }));
        ASSERT_EQ(outcome(), formatString("%d x 3", width));
        const Image picture = graph->picture();
        // The comparison serves as the tolerance: 1 for four columns, where values are rounded,
        // and 0 for the rest.
        for (int x = 0; x < width; ++x)
            EXPECT_NEAR(picture.plane(1).rowAddress(1)[x], expected[static_cast<std::size_t>(x)], width == 4) << method;
    }
}

TEST_F(ScaleGpu, ResizeTakesTheOriginalSizeForNoneAndCannotBeDisabled)
{
    make("resample", {}, noiseImage(3, 40, 90));
    const LogCapture log;
    EXPECT_EQ(outcome(), "90 x 40");
    EXPECT_TRUE(log.contains("resize to 0 requested. Taking original size"));

    const auto node = graph->engine.pluginManager()
                          .findType("resample")
                          ->createGpuNode({{"resample", "alone"}, {}, Memory::StandardMemAllocator(), &host.gpu});
    // The node takes the message but reports no change.
    EXPECT_FALSE(node->receiveMsg({"disable", true}).stateChanged);
    EXPECT_EQ(node->receiveMsg({"setFor83DownSampling", true}).returnType, MsgReturnType::MsgUnknown);
}

}

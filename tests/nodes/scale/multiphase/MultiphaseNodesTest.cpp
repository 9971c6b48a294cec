/*
 * Runs the multiphase downscaling nodes inside a graph and on their own, and checks the pictures
 * by size and by a CRC per plane. A fixed picture is the usual input: ReferenceSource feeds it
 * into graphs, while outcome hands it to an OperationRunner and returns either the output size or
 * the reason for the failure. A runner keeps its parameters and the state of its node between
 * frames, so the order of sends and runs within a test matters. The last tests check where the
 * reference scaler places its filters and what it leaves behind when it fails.
 */
#include "nodes/scale/DownScale32.h"
#include "nodes/scale/DownScaleFilterFile.h"
#include "nodes/scale/ScaleTestSupport.h"
#include "support/GraphRunner.h"
#include "support/LogCapture.h"
#include "support/OperationRunner.h"
#include "support/TemporaryDirectory.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

using test::filterFile;
using Crcs = std::vector<std::uint32_t>;

// Neither side divides by 3, so the 3:2 nodes have to round down: 52 x 37 becomes 34 x 24.
Image referencePicture()
{
    return test::makeImage(3, 37, 52, test::referenceSample);
}

/// Puts the reference picture into a graph.
class ReferenceSource : public ImageOperation
{
public:
    static const ParameterTable<ReferenceSource>& parameters()
    {
        static const ParameterTable<ReferenceSource> table({});
        return table;
    }
    // The input is ignored: the graph is started with a small noise image, but shape and content
    // both come from the reference picture.
    ImageShape outputShape(const ImageShape& /*input*/) const override { return shapeOf(referencePicture()); }
    void compute(const Image& /*input*/, Image& output, Frame& /*frame*/) const override
    {
        Tobrik::copy(output, referencePicture());
    }
};

/// Why a frame fails, without the line of the node; else the size of its output.
template <class Operation>
std::string outcome(test::OperationRunner<Operation>& runner, const Image& input = referencePicture())
{
    // Stays empty if the frame fails. The message then holds the node's line, a separator and the
    // reason, and adding 5 skips the separator's line break, blanks and dash.
    std::string size;
    const std::string message = asResult([&] { size = runner.run(input).sizeText(); }).message();
    return message.empty() ? size : message.substr(message.find("\n  - ") + 5);
}

TEST(MultiphaseNodes, GiveTheKnownPicturesInAGraph)
{
    const TemporaryDirectory directory;
    const struct
    {
        const char* type;
        std::string parameters;
        const char* size;
        Crcs crcs;
    } cases[] = {
        {"DownScale32", "", "[3][34][24]", {0x3d451c5c, 0x64d854ec, 0xdcf764be}},
        {"DownScale32",
         "<param name='setFilterCoeff4' value='389'/><param name='setFilterScale' value='500'/>",
         "[3][34][24]",
         {0x9a2595ea, 0x0327f63f, 0x088bc236}},
        {"DownScale32Preset", "", "[3][34][24]", {0x3d451c5c, 0x64d854ec, 0xdcf764be}},
        {"DownScale32Preset",
         "<param name='setPreset' value='Zarn2Sharp2'/>",
         "[3][34][24]",
         {0x258ee1c7, 0x1f77c170, 0x44806201}},
        {"DownScaleFilterFile",
         "<param name='setFilterFile' value='" + directory.write("filter.xml", filterFile()) + "'/>",
         "[3][20][14]",
         {0x3d99fe12, 0x472fc048, 0xaaaba468}},
        {"DownScaleFilterFile", "<param name='disable' value='true'/>", "[3][52][37]",
         test::crcsOf(referencePicture())},
    };
    for (const auto& c : cases) {
        test::GraphRunner graph({imageNodeType<ReferenceSource>("ReferenceSource", {1, 0, 0, 0})});
        const std::string description =
            formatString("<ipgraph><node id='ImageInput' type='ImageInput'/>"
                         "<node id='source' type='ReferenceSource'><connection parent='ImageInput'/></node>"
                         "<node id='scale' type='%s'>%s<connection parent='source'/></node></ipgraph>",
                         c.type, c.parameters);
        ASSERT_EQ(graph.engine.setXmlData(description).message(), "");
        ASSERT_EQ(graph.engine.setRenderTarget({"scale"}).message(), "");
        Image input = test::noiseImage(1, 8, 8);
        graph.setInput(input);
        ASSERT_EQ(graph.run(), "");
        const Image& output = std::get<Image>(graph.last.find({c.type, "scale"}, "out")->value);
        EXPECT_EQ(output.sizeText(), c.size) << description;
        EXPECT_EQ(test::crcsOf(output), c.crcs) << description;
    }
}

TEST(DownScale32, APresetOverridesCoefficientsAndScale)
{
    test::OperationRunner<DownScale32> runner;
    const auto after = [&](const char* name, boost::any value) {
        runner.send(name, std::move(value));
        return test::crcsOf(runner.run(referencePicture()));
    };
    const Crcs sharp = after("setPreset", std::string("Zarn2Sharp1"));
    // While the preset is active, neither this coefficient nor a scale of 0, which is refused
    // without a preset, has an effect. Switching to custom goes on from the preset's values:
    // sending 395 changes nothing because the coefficient already is 395, and only the 500 after
    // it alters the picture.
    EXPECT_EQ(after("setFilterCoeff4", 500), sharp);
    EXPECT_EQ(after("setFilterScale", 0), sharp);
    EXPECT_EQ(after("setPreset", std::string("custom")), sharp);
    EXPECT_FALSE(runner.send("setFilterCoeff4", 395).stateChanged);
    EXPECT_NE(after("setFilterCoeff4", 500), sharp);
}

TEST(DownScale32, SumsAreClamped)
{
    const Image flat = test::makeImage(4, 3, 3, [](int, int, int) { return 10000; });
    // The results fit two passes whose weights sum to 512 at a centre of 401. Over 256 that
    // doubles 10000 twice, to 40000. Over -512 the first pass gives -10000, which is cut to 0
    // before the second could make it positive again. A centre of -623 turns the sum into -512,
    // and -512 / -512 is 1. The huge centre needs sums wider than 32 bits.
    for (const auto& [scale, centre, expected] :
         {std::array<int, 3>{256, 401, 40000}, {1, 2147483647, 65535}, {-512, 401, 0}, {-512, -623, 10000}})
    {
        test::OperationRunner<DownScale32> runner;
        runner.send("setFilterScale", scale);
        runner.send("setFilterCoeff4", centre);
        EXPECT_EQ(runner.run(flat).plane(3).rowAddress(1)[1], expected) << scale;
    }
}

TEST(DownScale32, RefusesWhatItCannotUse)
{
    test::OperationRunner<DownScale32> runner;
    const test::LogCapture log;
    EXPECT_EQ(outcome(runner, {}), "[0][0][0]");
    EXPECT_EQ(outcome(runner, test::noiseImage(3, 1, 9)), "can't scale 9 x 1 pixels to 6 x 0");
    runner.send("setFilterScale", 0);
    EXPECT_EQ(outcome(runner), "downsample filter setup failed\n  - invalid filter scale 0");
    runner.send("setPreset", std::string("Soft"));
    // The second frame checks that a failed setup isn't taken for a finished one: the error has to
    // come again.
    for (int frame = 0; frame < 2; ++frame)
        EXPECT_EQ(outcome(runner), "downsample filter setup failed\n  - invalid filter preset 'Soft'");
    EXPECT_TRUE(log.contains("process failed: downsample filter setup failed"));
}

TEST(DownScaleFilterFile, ReadsAFileUntilThatSucceeds)
{
    const TemporaryDirectory directory;
    const std::string context = "failed to read filter set from '" + directory.file("a") + "'\n  - ";
    test::OperationRunner<DownScaleFilterFile> runner;
    const test::LogCapture log;
    EXPECT_EQ(outcome(runner), "failed to read filter set from ''\n  - failed to open file for reading");
    runner.send("setFilterFile", directory.file("a"));
    EXPECT_EQ(outcome(runner), context + "failed to open file for reading");
    // The parameter isn't sent again: after a failed read the next frame tries the same path anew
    // and now finds the file.
    directory.write("a", "<filterset><multiphasefilterset/></filterset>");
    EXPECT_EQ(outcome(runner), context + "Failed to parse the filter kernel file\n  - Missing scalefactor element");
    directory.write("a", "<filterset/>");
    EXPECT_EQ(outcome(runner), "invalid filter set\n  - filter set is empty");

    // The bare root element was read successfully, if only as an empty set. The file therefore
    // isn't read again, although it now holds a usable filter and the same path is sent once more.
    // A different path does start a new read.
    directory.write("a", filterFile());
    runner.send("setFilterFile", directory.file("a"));
    EXPECT_EQ(outcome(runner), "invalid filter set\n  - filter set is empty");
    runner.send("setFilterFile", directory.write("b", filterFile()));
    EXPECT_EQ(outcome(runner), "[3][20][14]");
    EXPECT_FALSE(log.contains("process failed"));
}

TEST(DownScaleFilterFile, AFileCanAskForAnySize)
{
    const TemporaryDirectory directory;
    // The first two arguments are the ratio's input and output counts, and sizes are cut toward
    // zero: 52 * 2 / -5 gives -20. Factor 374 keeps both sides below 65535, but 19448 * 13838 =
    // 269121424 exceeds 268435456 pixels. In the last case the signs cancel to a doubling.
    const std::pair<std::string, const char*> cases[] = {
        {filterFile(1, 2000000000), "can't scale 52 x 37 pixels to 104000000000 x 74000000000, the limit is 65535"},
        {filterFile(52, 65536), "can't scale 52 x 37 pixels to 65536 x 46631, the limit is 65535"},
        {filterFile(1, 374), "can't scale 52 x 37 pixels to 19448 x 13838, the limit is 268435456 pixels"},
        {filterFile(1, 17), "[3][884][629]"},
        {filterFile(38, 1), "can't scale 52 x 37 pixels to 1 x 0"},
        {filterFile(-5, 2), "can't scale 52 x 37 pixels to -20 x -14"},
        {filterFile(0, 2), "invalid filter set\n  - invalid scale factor 0:2"},
        {filterFile(-1, -2, -2147483647), "[3][104][74]"},
    };
    for (const auto& [content, expected] : cases) {
        test::OperationRunner<DownScaleFilterFile> runner;
        runner.send("setFilterFile", directory.write("filter.xml", content));
        EXPECT_EQ(outcome(runner), expected);
    }
    // 16384 x 16384 is exactly 268435456 pixels, so the limit itself is allowed; one more input
    // column goes past it.
    const MultiphaseFilterSet sixteenfold = MultiphaseFilterSet::readXml(filterFile(1, 16));
    EXPECT_EQ(referenceShape({3, 1024, 1024}, sixteenfold).cols, 16384);
    EXPECT_THROW(referenceShape({3, 1024, 1025}, sixteenfold), ErrorValue);
}

TEST(DownscaleReference, FollowsTheStepsWhereTheyDescribeTheRatio)
{
    const auto bases = [](const std::string& text) { return MultiphaseFilterSet::readXml(text).basePositions(4); };
    using Bases = std::vector<std::int64_t>;
    // At 5:2 the positions stride by 3 and 2 in turn, following the steps; rounding 2.5 * index
    // down would give 0, 2, 5, 7. At 5:3 and 7:2 they are index times ratio rounded down, as in 3
    // * 7 / 2 = 10.
    EXPECT_EQ(bases(filterFile(5, 2, 0)), (Bases{0, 3, 5, 8}));
    EXPECT_EQ(bases(filterFile(5, 2, 2)), (Bases{1, 3, 6, 8}));
    EXPECT_EQ(bases(filterFile(5, 3, 0)), (Bases{0, 1, 3, 5}));
    EXPECT_EQ(bases(filterFile(7, 2, 0)), (Bases{0, 3, 7, 10}));
}

TEST(DownscaleReference, AFailedPlaneIsBlack)
{
    const Image input = referencePicture();
    Image output = test::noiseImage(1, 4, 4);
    const Crcs before = test::crcsOf(output);
    // The whole-image function fails without touching the output, whereas the one for a single
    // plane both reports the error and blacks the plane out.
    EXPECT_TRUE(asResult([&] { downscaleReference(output, input, {}); }).isError());
    EXPECT_EQ(test::crcsOf(output), before);
    EXPECT_EQ(asResult([&] { downscaleReferenceImplemenation(output.plane(0), input.plane(0), {}); }).message(),
              "downscaleReferenceImplemenation:\n  - invalid filter set\n  - filter set is empty");
    EXPECT_EQ(test::crcsOf(output), test::crcsOf(test::makeImage(1, 4, 4, [](int, int, int) { return 0; })));
}

}
}

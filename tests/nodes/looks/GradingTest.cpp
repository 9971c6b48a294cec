/*
 * Checks the arithmetic, parameters and side effects of the color grading nodes: slope, offset,
 * power and saturation in ColorDecisionList and its Okr variant, and the shifts of PrinterLights.
 * The helpers send messages to a runner and read one graded pixel, while larger pictures are
 * compared by checksum, with several thread counts and with shared or unshared input. Other tests
 * follow where the grade comes from, the node's own settings or the file header, and which texts
 * are published when it changes.
 */
#include "nodes/looks/ColorDecisionListOkr.h"
#include "nodes/looks/LookPlugin.h"
#include "nodes/looks/PrinterLights.h"

#include "foundation/metadata/FileHeader.h"
#include "graph/messages/NodeComHub.h"
#include "support/ChainRunner.h"
#include "support/LogCapture.h"
#include "support/OperationRunner.h"
#include "support/PluginCheck.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova
{
using namespace test;

using Messages = std::vector<NodeMessage>;
using Pixel = std::array<int, 3>;

std::string text(const char* value)
{
    // Message values are held in boost::any, where a bare literal would keep its C string type and
    // any_cast<std::string> would fail.
    return value;
}

template <class Operation>
void sendAll(OperationRunner<Operation>& runner, const Messages& messages)
{
    for (const NodeMessage& message : messages)
        EXPECT_EQ(runner.send(message.name, message.value).returnType, MsgReturnType::MsgHandled) << message.name;
}

template <class Operation>
Pixel gradedPixel(OperationRunner<Operation>& runner, const Pixel& pixel)
{
    // Gives every pixel of a plane the same value and reads the last column of the last row, so
    // that the ends of rows are covered too.
    const Image output =
        runner.run(makeImage(3, 3, 40, [&](int plane, int, int) { return pixel[static_cast<std::size_t>(plane)]; }));
    return {output.plane(0).rowAddress(2)[39], output.plane(1).rowAddress(2)[39], output.plane(2).rowAddress(2)[39]};
}

template <class Operation>
Pixel gradedPixel(const Messages& messages, const Pixel& pixel)
{
    OperationRunner<Operation> runner;
    sendAll(runner, messages);
    return gradedPixel(runner, pixel);
}

TEST(ColorDecisionList, GivesTheKnownColors)
{
    // globalOffset is subtracted in codes: 1000 - 256 is 744, and 256 - 256 is 0. The smallest int
    // has no positive counterpart in int, so the subtraction must not overflow; the result has to
    // clamp to 65535. Slope, offset and power work on samples scaled to 1: 32768 with a power of 2
    // is about 0.25, or 16384.
    const struct
    {
        Messages messages;
        // Zero to the power 0 is 1, and to the power -1 it is infinite; both give 65535. A slope
        // of NaN gives 0 in its own plane only, but a NaN in one saturation blackens all three,
        // since every plane is mixed from the luma.
        Pixel in;
        // With saturation 0 each plane becomes the luma: pure red gives 0.2126 * 65535, rounded to
        // 13933. In the last case the parameter is set but applySaturation is not, so nothing
        // changes.
        Pixel out;
    } cases[] = {
        {{{"globalOffset", 256}}, {1000, 256, 65535}, {744, 0, 65279}},
        {{{"globalOffset", -100}}, {65500, 0, 1}, {65535, 100, 101}},
        {{{"globalOffset", std::numeric_limits<int>::min()}}, {0, 1, 2}, {65535, 65535, 65535}},
        {{{"redSlope", 2.0}, {"greenOffset", -0.5}, {"bluePower", 2.0}}, {32768, 32767, 32768}, {65535, 0, 16384}},
        {{{"redPower", 0.0}, {"greenPower", -1.0}, {"blueOffset", -1.0}, {"bluePower", 0.5}},
         {0, 0, 65535},
         {65535, 65535, 0}},
        {{{"redSlope", std::nan("")}}, {9, 9, 9}, {0, 9, 9}},
        {{{"applySaturation", true}, {"saturationParameter", 0.0}}, {65535, 0, 0}, {13933, 13933, 13933}},
        {{{"applySaturation", true}, {"saturationParameter", 9.0}}, {60000, 100, 0}, {65535, 0, 0}},
        {{{"applySaturation", true}, {"blueSaturation", std::nan("")}}, {5, 5, 5}, {0, 0, 0}},
        {{{"saturationParameter", 0.0}}, {1, 2, 3}, {1, 2, 3}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(gradedPixel<ColorDecisionList>(c.messages, c.in), c.out) << c.messages[0].name;
}

TEST(ColorDecisionList, LeavesEverySampleWithoutAGrade)
{
    // A picture of 256 by 256 holds each of the 65536 codes once, so an error of a single code
    // anywhere changes the checksum.
    const auto formula = [](int, int y, int x) { return 256 * y + x; };
    for (const bool saturates : {false, true})
        for (const int planes : {1, 3, 4})
            for (const int threads : {1, 7}) {
                OperationRunner<ColorDecisionList> runner(threads);
                runner.shareInput();
                // Saturation is switched on at its default strength, which has to be exactly
                // neutral, even for pictures with one plane.
                runner.send("applySaturation", saturates);
                EXPECT_EQ(crcsOf(runner.run(makeImage(planes, 256, 256, formula))),
                          crcsOf(makeImage(planes, 256, 256, formula)));
            }
}

TEST(ColorDecisionList, SaturatesExactlyOnNoise)
{
    const Image noise = noiseImage(4, 31, 701);
    constexpr double saturation = 1.4;
    for (const int threads : {1, 7})
        for (const bool isShared : {false, true}) {
            OperationRunner<ColorDecisionList> runner(threads);
            sendAll(runner, {{"applySaturation", true}, {"saturationParameter", saturation}});
            if (isShared)
                runner.shareInput();
            // The node gets noise of its own, because it may write into an input that isn't
            // shared; the copy above has to stay intact for the expected picture.
            const Image output = runner.run(noiseImage(4, 31, 701));
            const auto in = [&](int plane, int y, int x) { return noise.plane(plane).rowAddress(y)[x] / 65535.0; };
            const Image expected = makeImage(4, 31, 701, [&](int plane, int y, int x) {
                // The fourth plane takes no part in the luma and passes through unchanged.
                if (plane == 3)
                    return int{noise.plane(3).rowAddress(y)[x]};
                // Floating-point sums depend on their order, and a checksum allows no difference
                // in any pixel. Regrouping these terms can move a sample by one code.
                const double luma = 0.7152 * in(1, y, x) + 0.2126 * in(0, y, x) + 0.0722 * in(2, y, x);
                const double level = (1.0 - saturation) * luma + saturation * in(plane, y, x);
                // Adding 0.5 before the cast rounds to the nearest code. With a luma of 0.5 and a
                // sample of 0.75, the level is -0.4 * 0.5 + 1.4 * 0.75 = 0.85, which gives 55705.
                return level < 0 ? 0 : level > 1 ? 65535 : static_cast<int>(level * 65535.0 + 0.5);
            });
            EXPECT_EQ(crcsOf(output), crcsOf(expected));
        }
}

TEST(ColorDecisionListOkr, KeepsTheGradeWithinLimits)
{
    // Slopes are held to 0.5 to 2, offsets to -0.5 to 0.5 and powers to 0.5 to 2, so 3 acts as 2
    // and 0.1 as 0.5. The power is applied as its reciprocal, unlike in ColorDecisionList: 4
    // becomes 2 and takes the square root, turning 16384 into 32768. In the texts, x is skipped,
    // 1,5 counts as 1, and what follows the third number is ignored.
    const struct
    {
        const char* message;
        const char* triplet;
        Pixel in;
        Pixel out;
    } cases[] = {
        {"setRgbSlope", "3 0.1  1", {1000, 1000, 1000}, {2000, 500, 1000}},
        {"setRgbOffset", "-1 1 x 0 7", {40000, 0, 9}, {7233, 32768, 9}},
        {"setRgbPower", "4 0.25 1,5 2", {16384, 32768, 32768}, {32768, 16384, 32768}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(gradedPixel<ColorDecisionListOkr>({{c.message, text(c.triplet)}}, c.in), c.out) << c.message;
}

TEST(ColorDecisionList, TakesOneAction)
{
    OperationRunner<ColorDecisionList> runner;
    // The action is known by cdlFileName; cdlFile is the name of a parameter and is refused here.
    EXPECT_EQ(runner.node().executeAction({"cdlFileName", {}}).message(), "");
    EXPECT_EQ(runner.node().executeAction({"cdlFile", text("a.cdl")}).message(),
              "ElementID(Tested:node): cannot execute action: unknown action 'cdlFile'");
}

TEST(ColorDecisionListOkr, RemembersThatAFileWasAskedFor)
{
    const auto printed = [](OperationRunner<ColorDecisionListOkr>& runner) {
        testing::internal::CaptureStdout();
        // Two frames show that the notice is repeated with each frame and not printed just once.
        gradedPixel(runner, {1, 2, 3});
        gradedPixel(runner, {1, 2, 3});
        return testing::internal::GetCapturedStdout();
    };
    const std::string notice = " Loading CDL file not yet implemented ... ";
    // The captured output is compared exactly, so log lines on the same stream would break the
    // test.
    BasicLogger::instance().disableAll();

    OperationRunner<ColorDecisionListOkr> byAction;
    // An empty file name and a refused action must not count as a request. The action cdlFileName
    // counts whatever its value, even an int.
    byAction.send("cdlFile", text(""));
    EXPECT_TRUE(byAction.node().executeAction({"load", {}}).isError());
    EXPECT_EQ(printed(byAction), "");
    EXPECT_FALSE(byAction.node().executeAction({"cdlFileName", 5}).isError());
    EXPECT_EQ(printed(byAction), notice + notice);

    OperationRunner<ColorDecisionListOkr> byName;
    // Clearing the name afterwards doesn't take the request back.
    sendAll(byName, {{"cdlFile", text("a.cdl")}, {"cdlFile", text("")}});
    EXPECT_EQ(printed(byName), notice + notice);
}

/// Puts the texts that a node publishes into one line.
class PublishedTexts
{
public:
    explicit PublishedTexts(Node& node)
    {
        // The node keeps using a channel that lives in this object, so no frame may run once this
        // object is gone.
        node.setComChannel(&m_channel);
        m_hub.subscribe(node.getId(), "*", 1);
        m_hub.notification().connect([this](const ElementIdHashedString&, int, const Messages& messages) {
            for (const NodeMessage& message : messages)
                m_line += message.name + "=" + boost::any_cast<std::string>(message.value) + ";";
        });
    }
    // Empties the line as well, so each check sees only what was published since the one before.
    std::string take() { return std::exchange(m_line, {}); }

private:
    NodeComHub m_hub;
    NodeComChannel m_channel{&m_hub};
    std::string m_line;
};

TEST(ColorDecisionList, TakesTheGradeOfAHeader)
{
    OperationRunner<ColorDecisionListOkr> runner;
    PublishedTexts published(runner.node());
    const auto graded = [&] { return gradedPixel(runner, {10000, 10000, 10000}); };
    const Pixel ofNode{15000, 10000, 10000};
    const Pixel ofHeader{10000, 10000, 12500};
    const auto header = std::make_shared<KovaFileHeaderV3>();
    initFileHeaderV3(*header);

    sendAll(runner, {{"sourceMode", text("Header")}, {"setRgbSlope", text("1.5 1 1")}});
    // The mode is Header, but the frame has none yet, so the node falls back on its own slope of
    // 1.5.
    EXPECT_EQ(graded(), ofNode);
    EXPECT_EQ(published.take(), "setRgbSlope=1.5 1 1;setRgbOffset=0 0 0;setRgbPower=1 1 1;");
    // An entry of the wrong type, a null pointer and a header whose look isn't filled in must all
    // be passed over without an error.
    for (const boost::any& useless : {boost::any(1), boost::any(SharedFileHeader()), boost::any(header)}) {
        runner.metaData().set(fileHeaderEntry, useless);
        EXPECT_EQ(graded(), ofNode);
    }

    // The last round of the loop left this same header in the metadata. Filling it in through the
    // shared pointer is therefore enough to make it usable for the next frame.
    KovaRawMeta::LookInfo& look = header->imageContentInfo.Look;
    for (std::size_t color = 0; color < 3; ++color) {
        look.Slope[color] = color == 2 ? 1.25F : 1.0F;
        look.Offset[color] = 0.0F;
        look.Power[color] = 1.0F;
    }
    EXPECT_EQ(graded(), ofHeader);
    EXPECT_EQ(published.take(), "setRgbSlope=1 1 1.25;setRgbOffset=0 0 0;setRgbPower=1 1 1;");
    look.Slope[2] = 2.0F;
    EXPECT_EQ(graded(), ofHeader); // until the mode changes again

    sendAll(runner, {{"sourceMode", text("Node")}});
    // The header's grade was only borrowed: the slope set before it is back in force and is
    // published again.
    EXPECT_EQ(graded(), ofNode);
    EXPECT_EQ(published.take(), "setRgbSlope=1.5 1 1;setRgbOffset=0 0 0;setRgbPower=1 1 1;");
    // No frame runs between the two modes, so the short visit to Header must leave no trace in the
    // grade.
    sendAll(runner, {{"sourceMode", text("Header")}, {"sourceMode", text("Node")}});
    EXPECT_EQ(graded(), ofNode);
}

TEST(ColorDecisionList, TakesBackWhatItHasPublished)
{
    const auto header = std::make_shared<KovaFileHeaderV3>();
    initFileHeaderV3(*header);
    KovaRawMeta::LookInfo& look = header->imageContentInfo.Look;
    std::fill_n(look.Slope, 3, 1.25F);
    std::fill_n(look.Offset, 3, 0.0F);
    std::fill_n(look.Power, 3, 1.0F);
    MetaDataMap metaData;
    metaData.set(fileHeaderEntry, header);

    ChainRunner graph({"ColorDecisionList"}, nullptr);
    graph.engine.comHub().subscribe({"ColorDecisionList", "0"}, "*", 1);
    // Each mode runs twice, since a published grade could reach the node as a setting only after
    // the frame that published it. If the header's 1.25 replaced the node's own slope, the Node
    // frames would give 1250 and not 1000.
    for (const auto& [mode, graded] : {std::pair("Header", 1250), {"Header", 1250}, {"Node", 1000}, {"Node", 1000}}) {
        graph.set(0, {"sourceMode", text(mode)});
        graph.setFrame(makeImage(3, 2, 2, [](int, int, int) { return 1000; }), metaData);
        ASSERT_EQ(graph.run(), "");
        EXPECT_EQ(graph.picture().plane(0).rowAddress(0)[0], graded) << mode;
    }
}

TEST(ColorDecisionList, LogsThatItCannotPublish)
{
    OperationRunner<ColorDecisionListOkr> runner;
    // A channel without a hub makes publishing fail, and the failure must both end the frame and
    // be logged.
    NodeComChannel withoutHub(nullptr);
    runner.node().setComChannel(&withoutHub);
    const LogCapture log;
    EXPECT_THROW(gradedPixel(runner, {1, 2, 3}), ErrorValue);
    EXPECT_TRUE(log.contains("sendSettings failed: internal error: no message hub"));
}

TEST(PrinterLights, ShiftTheColors)
{
    const NodeMessage points{"scaling", text("PrinterPoints")};
    const auto triplet = [](const char* numbers) { return NodeMessage{"setPrinterPointsTriplet", text(numbers)}; };
    // One printer point is worth 800 codes: 0.00125 points add 1, and -0.5 points take 400 from
    // 300, which clamps to 0. Without that scaling, 1 stands for 65535 codes, so 0.01 gives 655. A
    // light of -9e9 must clamp and not overflow an int, and a light of NaN shifts nothing.
    const struct
    {
        Messages messages;
        Pixel in;
        Pixel out;
    } cases[] = {
        {{points, triplet("1 -0.5 0.00125")}, {65000, 300, 7}, {65535, 0, 8}},
        {{triplet("0.01 0.5 -9e9")}, {0, 32767, 65535}, {655, 65535, 0}},
        {{{"setPrinterPointsBlue", 0.5}, {"setPrinterPointsRed", std::nan("")}}, {5, 5, 0}, {5, 5, 32768}},
        // The declared default doesn't undo the single lights, unless it comes after another triplet.
        {{points, {"setPrinterPointsRed", 1.0}, triplet("0.0 0.0 0.0")}, {0, 0, 0}, {800, 0, 0}},
        {{points, triplet("1 0 0"), triplet("0.0 0.0 0.0")}, {1, 2, 3}, {1, 2, 3}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(gradedPixel<PrinterLights>(c.messages, c.in), c.out) << c.messages[0].name;

    // Halves go to the even neighbor, on both sides of zero: 1.5 and 2.5 both give 2. So a light
    // of 0.5, which is 32767.5 codes, becomes 32768.
    const double halves[] = {0.5, 1.5, 2.5, -0.5, -1.5, -2.5, 2.4, 2.6, 3.0};
    const int rounded[] = {0, 2, 2, 0, -2, -2, 2, 3, 3};
    for (std::size_t i = 0; i < std::size(halves); ++i)
        EXPECT_EQ(roundHalfEven(halves[i]), rounded[i]) << halves[i];
}

TEST(PrinterLights, WorkOnThePlanesThatThereAre)
{
    for (const int planes : {1, 4})
        for (const bool isShared : {false, true}) {
            OperationRunner<PrinterLights> runner(3);
            PublishedTexts published(runner.node());
            if (isShared)
                runner.shareInput();
            sendAll(runner, {{"setPrinterPointsTriplet", text("0.1 0.2 -0.3")}});
            const Image output = runner.run(noiseImage(planes, 31, 701));
            const Image noise = noiseImage(planes, 31, 701);
            // The lights times 65535 are 6553.5, 13107 and -19660.5, with the halves rounded to
            // even. A picture with one plane takes only the first, and the fourth plane isn't
            // shifted.
            const int offsets[] = {6554, 13107, -19660, 0};
            EXPECT_EQ(crcsOf(output), crcsOf(makeImage(planes, 31, 701, [&](int plane, int y, int x) {
                          return std::clamp(noise.plane(plane).rowAddress(y)[x] + offsets[plane], 0, 65535);
                      })));
            EXPECT_EQ(published.take(), "setPrinterPointsTriplet=0.1 0.2 -0.3;");
        }
}

TEST(LookPlugin, TypesTakeWhatTheyDeclareAndRefuseTheRest)
{
    const auto plugin = makeLookPlugin();
    EXPECT_EQ(refusedDefaults(*plugin), std::vector<std::string>());

    // A message that repeats the present value is handled, but must not report a change of state.
    const auto unchanged = [](MessageResult result) {
        return result.returnType == MsgReturnType::MsgHandled && !result.stateChanged;
    };
    EXPECT_TRUE(unchanged(OperationRunner<ColorDecisionList>().send("redSlope", 1.0)));
    EXPECT_TRUE(unchanged(OperationRunner<ColorDecisionListOkr>().send("setRgbPower", text("1 1 1"))));
    // A name that the type doesn't declare is MsgUnknown; a declared name with a bad value is
    // MsgInvalid, as in the cases below.
    EXPECT_EQ(OperationRunner<ColorDecisionListOkr>().send("redSlope", 1.0).returnType, MsgReturnType::MsgUnknown);

    // Modes and scalings are matched with their case. In the triplet, neither x nor nan counts as
    // a number, which leaves only two.
    const struct
    {
        MessageResult result;
        const char* message;
    } refusals[] = {
        {OperationRunner<ColorDecisionList>().send("sourceMode", text("header")), "Unknown source mode: 'header'"},
        {OperationRunner<ColorDecisionListOkr>().send("setRgbSlope", text("1 2")), "three numbers expected, not '1 2'"},
        {OperationRunner<PrinterLights>().send("setPrinterPointsTriplet", text("1 x nan 2")), "three numbers expected"},
        {OperationRunner<PrinterLights>().send("sourceMode", text("")), "Unknown source mode: ''"},
        {OperationRunner<PrinterLights>().send("scaling", text("printerpoints")), "Unknown scaling: 'printerpoints'"},
    };
    for (const auto& refusal : refusals) {
        EXPECT_EQ(refusal.result.returnType, MsgReturnType::MsgInvalid);
        EXPECT_NE(refusal.result.error.message().find(refusal.message), std::string::npos)
            << refusal.result.error.message();
    }
}

}

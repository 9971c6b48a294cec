/*
 * Drives the DownScale node through its messages and checks sizes, samples, error texts and log
 * lines. A Runner keeps its settings and its output image from one call to the next, so later
 * calls in a test send only what changes, and their order matters. run() returns the runner's own
 * image, while result() gives a copy that can be compared with a later run or fed back into the
 * same runner. The last test checks cropToWindow directly, without a node.
 */
#include "nodes/scale/DownScale.h"
#include "nodes/scale/ImageWindow.h"
#include "nodes/scale/ScaleTestSupport.h"
#include "support/LogCapture.h"
#include "support/OperationRunner.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

using test::greatestDifference;
using Runner = test::OperationRunner<DownScale>;
using Settings = std::vector<std::pair<const char*, boost::any>>;

// boost::any keeps the exact type it is given, so a bare literal would travel as a char pointer
// and not as a std::string.
std::string text(const char* value)
{
    return value;
}

Image black(int cols, int rows)
{
    Image image(1, rows, cols, {}, Memory::ManagedMemAllocator());
    image.plane(0).zero();
    return image;
}

// Each setting must be accepted here; a bad combination shows only when the frame is processed.
// The settings stay in the runner after the call.
Image& run(Runner& runner, const Settings& settings, const Image& input)
{
    for (const auto& [name, value] : settings)
        EXPECT_EQ(runner.send(name, value).error.message(), "");
    return runner.run(input);
}

/// A copy that the next run doesn't touch.
Image result(Runner& runner, const Settings& settings, const Image& input)
{
    Image copy;
    copy.duplicate(run(runner, settings, input), {}, Memory::StandardMemAllocator());
    return copy;
}

TEST(DownScale, Sizes)
{
    // The cuts are pixels taken off the input before scaling. With 1_66, which is 5:3, a width of
    // 3424 - 10 = 3414 becomes 2048 and a height of 2202 - 282 = 1920 becomes 1152.
    const auto tabled = [](const char* preset, int horizontalCut, int verticalCut, const char* anamorph = "none") {
        return Settings{{"setDownScale", text(preset)},  {"setHorizontalCut", horizontalCut},
                        {"setVerticalCut", verticalCut}, {"setAnamorph", text(anamorph)},
                        {"setUseTabulatedFilter", true}, {"setFilterSize", text("9")}};
    };
    const auto workflow = [](const char* name, const char* aspect, const char* cropMode) {
        return Settings{{"setWorkflow", text(name)}, {"setAspect", text(aspect)}, {"setCropmode", text(cropMode)}};
    };
    struct Case
    {
        int cols, rows;
        Settings settings;
        const char* size;
    };
    // Sizes read planes, columns, rows, and fractions are dropped: 2879 columns at 4:3 give 2159.
    // With "compress" the height is halved as well: at 41:32, 2199 rows would be 1716, and 858
    // remain. With "hawk" the picture ends up about 1.3 times as wide in proportion, as in 2880 x
    // 1620 at 1_00, which becomes 3744 x 1620, but at 1_60 the proportions stay. Cropping 2K to
    // 1_85 gives 2048 / 1.85 = 1107 rows.
    const Case cases[] = {
        {2880, 1620, {}, "[1][1920][1080]"},
        {2880, 1620, {{"setDownScale", text("1_40")}}, "[1][2048][1152]"},
        {2880, 1620, {{"setDownScale", text("1_33")}, {"setHorizontalCut", 1}}, "[1][2159][1215]"},
        {2880, 1620, {{"setDownScale", text("1_33")}, {"setDirection", text("Horizontal")}}, "[1][2160][1620]"},
        {2880, 1620, {{"setDownScale", text("1_33")}, {"setDirection", text("Vertical")}}, "[1][2880][1215]"},
        {2880, 1620, {{"setDownScale", text("off")}, {"setWorkflow", text("HD")}}, "[1][2880][1620]"},
        {3424, 2202, tabled("1_66", 10, 282), "[1][2048][1152]"},
        {3424, 2202, tabled("0_89", 10, 282), "[1][3840][2160]"},
        // The squeeze is undone in the same pass, in one of its own, or stays.
        {3424, 2202, tabled("1_28", 800, 3, "compress"), "[1][2048][858]"},
        {3424, 2202, tabled("1_37", 800, 4, "compress"), "[1][1920][804]"},
        {2880, 1620, tabled("0_70", 0, 0, "compress"), "[1][4096][1152]"},
        {2880, 1620, {{"setDownScale", text("1_40")}, {"setAnamorph", text("compress")}}, "[1][2048][576]"},
        {2880, 2160, tabled("0_72", 0, 135, "hawk"), "[1][3996][2160]"},
        {2880,
         2160,
         {{"setDownScale", text("1_44")}, {"setVerticalCut", 135}, {"setAnamorph", text("hawk")}},
         "[1][1998][1080]"},
        {2880, 1620, {{"setDownScale", text("1_60")}, {"setAnamorph", text("hawk")}}, "[1][1800][1012]"},
        {2880, 1620, {{"setDownScale", text("1_00")}, {"setAnamorph", text("hawk")}}, "[1][3744][1620]"},
        // The kernels of the camera give even sizes; cuts need the others.
        {1921, 1499, {{"setMethod", 11}}, "[1][1280][998]"},
        {1921, 1499, {{"setMethod", 11}, {"setVerticalCut", 1}}, "[1][1280][998]"},
        {1921, 1499, {{"setComputingMethod", text("reference")}, {"setMethod", 1}}, "[1][1280][999]"},
        // The shape of the final frame.
        {2880, 1620, workflow("HD", "1_33", "none"), "[1][1920][1080]"},
        {2880, 1620, workflow("HD", "1_31", "none"), "[1][1920][1458]"},
        {2880, 1620, workflow("2K", "1_31", "none"), "[1][2048][1152]"},
        {2880, 1620, workflow("2K", "1_85", "crop"), "[1][2048][1107]"},
        {2560, 1620, workflow("2K", "2_39", "crop"), "[1][2048][1712]"},
        {2880, 1620, workflow("full", "1_78", "box"), "[1][1920][1080]"},
    };
    for (const Case& c : cases) {
        Runner runner;
        const Image input = black(c.cols, c.rows);
        EXPECT_EQ(run(runner, c.settings, input).sizeText(), c.size);
        // The operation also tells its output shape from the input's shape alone, and that answer
        // has to match what a run really produces.
        const ImageShape stated = runner.node().operation().outputShape(shapeOf(input));
        EXPECT_EQ(formatString("[%d][%d][%d]", stated.planes, stated.cols, stated.rows), c.size);
    }
    Runner runner;
    EXPECT_EQ(runner.run({}).planeCount(), 0);
}

TEST(DownScale, FailsWithALineInTheLog)
{
    // The sizes follow from the default 3:2 and from dropped fractions. Two columns give 1, which
    // the camera kernels of method 1 lower to the even 0. Cropping 20000 columns to the default
    // shape asks for 15000 rows, and these 300000000 pixels exceed the limit of 2^28.
    const struct
    {
        Settings settings;
        int cols, rows;
        std::string cause;
    } cases[] = {
        {{{"setDownScale", text("3_00")}}, 2, 2, "can't scale 2 x 2 pixels to 0 x 0"},
        {{{"setAspect", text("1_85")}, {"setCropmode", text("crop")}}, 2, 60, "can't scale 2 x 60 pixels to 1 x 0"},
        {{{"setComputingMethod", text("reference")}}, 9, 1, "can't scale 9 x 1 pixels to 6 x 0"},
        {{{"setCropmode", text("crop")}},
         30000,
         2,
         "can't scale 30000 x 2 pixels to 20000 x 15000, the limit is 268435456 pixels"},
        {{{"setMethod", 1}}, 2, 9, "DownSample3to2 failed.\n  - can't scale 2 x 9 pixels to 0 x 6"},
        {{{"maxCpuThreads", 0}}, 30, 30, "Number of threads for downsampling is to low!"},
        {{{"setMethod", 1}, {"maxCpuThreads", -1}}, 30, 30, "Number of threads for downsampling is to low!"},
    };
    for (const auto& c : cases) {
        Runner runner;
        // A good frame comes first, so that there is an output which the failures must leave as it
        // is.
        const Image& output = runner.run(black(30, 30));
        const test::LogCapture log;
        // The second round shows that a failure isn't remembered as done: the same frame with the
        // same settings fails again with the same text.
        for (int frame = 0; frame < 2; ++frame)
            EXPECT_EQ(asResult([&] { run(runner, c.settings, black(c.cols, c.rows)); }).message(),
                      "Processing failed in node ElementID(Tested:node)\n  - " + c.cause);
        // A nested cause spans two lines, and only its first is looked for in the log.
        EXPECT_TRUE(log.contains("process failed: " + c.cause.substr(0, c.cause.find('\n')))) << log.text();
        EXPECT_EQ(output.sizeText(), "[1][20][20]");
    }
    Runner runner;
    // The reference method works even with a thread count of 0, which the others refuse.
    EXPECT_EQ(run(runner, {{"setComputingMethod", text("reference")}, {"maxCpuThreads", 0}}, black(3, 3)).cols(), 2);
}

TEST(DownScale, BothDirectionsEqualOneAfterTheOther)
{
    const Image noise = test::noiseImage(4, 120, 157);
    const Settings kernels{{"setDownScale", text("1_37")}, {"setFilterSize", text("9")}, {"setSharpnessLimit", 0},
                           {"setHorizontalOffset", 3},     {"setVerticalOffset", 5},     {"setVerticalCut", 9}};
    // The first call sets the kernels, offsets and cut for all three runs on this runner; the next
    // two change only the direction. The narrow image must be a copy, as it is the input of the
    // run that replaces the runner's output.
    Runner runner;
    const Image both = result(runner, kernels, noise);
    const Image narrow = result(runner, {{"setDirection", text("Horizontal")}}, noise);
    EXPECT_EQ(greatestDifference(both, result(runner, {{"setDirection", text("Vertical")}}, narrow)), 0);

    // However the work is divided, each sample must come out the same.
    Runner threaded(7);
    EXPECT_EQ(greatestDifference(both, result(threaded, kernels, noise)), 0);
    EXPECT_EQ(greatestDifference(both, result(threaded, {{"setThreadingStrategy", text("stripes")}}, noise)), 0);
}

TEST(DownScale, CameraKernelsAgreeWithTheReference)
{
    // At 3:2 this gives 60 x 44 pixels, both even. With other sizes the camera kernels could round
    // down where the reference doesn't, and images of unlike shape count as 65536 apart.
    const Image noise = test::noiseImage(3, 66, 90);
    for (const int sharpness : {99, 100, 249, 10000}) {
        Runner runner;
        const Image fast = result(runner, {{"setMethod", 1}, {"setSharpness", sharpness}}, noise);
        EXPECT_LE(greatestDifference(fast, result(runner, {{"setComputingMethod", text("reference")}}, noise)), 4);
    }
}

TEST(DownScale, FollowsItsSettings)
{
    const Image noise = test::noiseImage(3, 60, 60);
    Runner runner;
    // The sharpness of 100 sent below restores this first picture exactly, so 100 acts as the
    // default.
    const Image first = result(runner, {}, noise);
    const Image sharper = result(runner, {{"setSharpness", 150}}, noise);
    EXPECT_GT(greatestDifference(first, sharper), 0);
    EXPECT_EQ(greatestDifference(first, result(runner, {{"setSharpness", 100}}, noise)), 0);
    EXPECT_EQ(result(runner, {}, test::noiseImage(3, 30, 30)).sizeText(), "[3][20][20]");

    // A message reports a change only if the value differs from the present one, and 1_00 and off
    // count as different settings.
    EXPECT_TRUE(runner.send("setDownScale", text("1_00")).stateChanged);
    EXPECT_FALSE(runner.send("setDownScale", text("1_00")).stateChanged);
    EXPECT_TRUE(runner.send("setDownScale", text("off")).stateChanged);
    const Image& copy = runner.run(noise);
    EXPECT_EQ(greatestDifference(copy, noise), 0);
    // Even when switched off, the node hands on pixels of its own, not those of its input.
    EXPECT_FALSE(copy.plane(0).sharesPixelsWith(noise.plane(0)));
}

TEST(DownScale, RefusesWhatItCannotUse)
{
    Runner runner;
    // These values are refused when they are sent. Names must match exactly, down to a trailing
    // space or a capital letter, and a refused one leaves the earlier setting in force, as the 20
    // x 20 result shows.
    const auto answer = [&](const char* name, const char* value) {
        return runner.send(name, text(value)).error.message();
    };
    EXPECT_NE(answer("setDownScale", "1_50 ").find("cannot process message: invalid down-scaling setting '1_50 '"),
              std::string::npos);
    EXPECT_NE(answer("setFilterSize", "11").find("invalid down-scaling filter size '11'"), std::string::npos);
    EXPECT_NE(answer("setThreadingStrategy", "Planes").find("invalid parallization strategy Planes"),
              std::string::npos);
    EXPECT_EQ(runner.run(black(30, 30)).sizeText(), "[1][20][20]");

    // The reply to the message is dropped here, because these settings are judged by what happens
    // when a frame is run.
    const auto failure = [&](const char* name, boost::any value) {
        runner.send(name, std::move(value));
        return asResult([&] { runner.run(black(30, 30)); }).message();
    };
    // There is no table for 3:2. The second round makes sure that the failed attempt isn't taken
    // for finished kernels.
    for (int i = 0; i < 2; ++i)
        EXPECT_NE(failure("setUseTabulatedFilter", true).find("no tabled filter array for 3:2"), std::string::npos);
    EXPECT_EQ(failure("setUseTabulatedFilter", false), "");
    EXPECT_NE(failure("setHorizontalCut", 30).find("can't cut 30 pixels from 30"), std::string::npos);
    EXPECT_NE(failure("setHorizontalCut", -1), "");

    // A frame that is too small for the cut doesn't spoil the next one.
    EXPECT_EQ(failure("setHorizontalCut", 15), "");
    EXPECT_TRUE(asResult([&] { runner.run(black(15, 15)); }).isError());
    // Of 30 columns the cut leaves 15, which scale to 10, while the 30 rows become 20.
    EXPECT_EQ(runner.run(black(30, 30)).sizeText(), "[1][10][20]");
}

TEST(DownScale, BlackensAroundTheFrame)
{
    // The picture fills the rows from top up to, but not including, bottom. For 1_85 it has 1920 /
    // 1.85 = 1037 rows, and half of the remaining 43 puts its top at 21. For 1_31 the 1080 rows of
    // HD are centred in 1458, which leaves 189 on either side.
    const struct
    {
        const char* aspect;
        int inputRows, rows, top, bottom;
    } cases[] = {{"1_85", 1620, 1080, 21, 1058},
                 {"1_31", 2160, 1458, 189, 1269}}; // the picture goes on there, but not that of HD
    for (const auto& c : cases) {
        const Image white = test::makeImage(1, c.inputRows, 2880, [](int, int, int) { return 65535; });
        Runner runner;
        const Image framed = result(runner, {{"setWorkflow", text("HD")}, {"setAspect", text(c.aspect)}}, white);
        ASSERT_EQ(framed.sizeText(), formatString("[1][1920][%d]", c.rows));
        // One sample from the middle column stands for its whole row.
        for (int y = 0; y < c.rows; ++y)
            EXPECT_EQ(framed.plane(0).rowAddress(y)[960], y < c.top || y >= c.bottom ? 0 : 65535) << y;
    }
}

TEST(DownScale, BoxesAVeryWidePicture)
{
    // At 5:8 the single row stays one row of 1440000 columns. A frame of the 1_31 shape would be
    // over a million rows high, so boxing has nothing to blacken and must not enlarge the image
    // either.
    const Image white = test::makeImage(1, 1, 900000, [](int, int, int) { return 65535; });
    const Settings box{{"setDownScale", text("0_63")}, {"setCropmode", text("box")}, {"setAspect", text("1_31")}};
    Runner runner;
    const Image& boxed = run(runner, box, white);
    ASSERT_EQ(boxed.sizeText(), "[1][1440000][1]");
    EXPECT_EQ(boxed.plane(0).rowAddress(0)[720000], 65535);
}

TEST(ImageWindow, ReachesBeyondTheImage)
{
    // No sample is 0, so a 0 in a window can only be filling from beyond the edge.
    const Image numbers = test::makeImage(1, 3, 4, [](int, int y, int x) { return 10 * y + x + 1; });
    const auto window = [&](const Tobrik::AOI& area) {
        // cropToWindow replaces the image it is given, so each window starts from a fresh Image.
        Image image = numbers;
        cropToWindow(image, area, Memory::StandardMemAllocator());
        std::vector<std::vector<int>> rows;
        for (int y = 0; y < image.rows(); ++y)
            rows.emplace_back(image.plane(0).rowAddress(y), image.plane(0).rowAddress(y) + image.cols());
        return rows;
    };
    using Rows = std::vector<std::vector<int>>;
    EXPECT_EQ(window({1, 2, 1, 2}), (Rows{{12, 13}, {22, 23}}));
    // The area starts one row above and one column left of the image, so its second row is the
    // image's first with a zero at either end.
    EXPECT_EQ(window({-1, 2, -1, 6}), (Rows{{0, 0, 0, 0, 0, 0}, {0, 1, 2, 3, 4, 0}}));
    EXPECT_EQ(window({2, 2, 3, 2}), (Rows{{24, 0}, {0, 0}}));
    EXPECT_EQ(window({0, 1, 9, 2}), (Rows{{0, 0}}));
    EXPECT_EQ(window({0, 1, -9, 2}), (Rows{{0, 0}}));
}

}
}

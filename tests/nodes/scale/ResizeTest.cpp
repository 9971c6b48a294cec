/*
 * Checks how Resize works out its output size, what its resampling methods do to samples, and what
 * the scaling plugins declare. Resize is built in one of two modes: with a fixed output size, or
 * with a scale given as a fraction. sizeOf() and middleRow() each build a fresh runner, so their
 * cases can't affect each other, while the log and derived-size tests keep one runner to see what
 * lasts between messages and frames. Two tests call the bilinear resampler directly, to reach
 * enlargement and offsets.
 */
#include "nodes/scale/Resize.h"
#include "nodes/scale/ScalePlugins.h"
#include "support/LogCapture.h"
#include "support/OperationRunner.h"
#include "support/PluginCheck.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

using Runner = test::OperationRunner<Resize>;
using Settings = std::vector<std::pair<const char*, boost::any>>;

// Gives the size text, or on failure the error without the line that names the node. The 5 is the
// length of the separator "\n  - ", and causes nested further down stay in the text.
std::string sizeOf(bool hasFixedSize, const Settings& settings, int cols, int rows)
{
    Runner runner(1, Resize(hasFixedSize));
    for (const auto& [name, value] : settings)
        runner.send(name, value);
    Image input(3, rows, cols, {}, Memory::ManagedMemAllocator());
    for (int plane = 0; plane < 3; ++plane)
        input.plane(plane).zero();
    std::string size;
    const ErrorValue result = asResult([&] { size = runner.run(input).sizeText(); });
    return result.isError() ? result.message().substr(result.message().find("\n  - ") + 5) : size;
}

TEST(Resize, Sizes)
{
    struct Case
    {
        bool hasFixedSize;
        Settings settings;
        const char* size;
    };
    const Settings half{{"setScaleFractionNumerator", 1}, {"setScaleFractionDenominator", 2}};
    const auto with = [](Settings settings, const Settings& more) {
        settings.insert(settings.end(), more.begin(), more.end());
        return settings;
    };
    // An offset counts on both sides, so 40 leaves (2880 - 80) / 2 = 1400 columns. A cut takes the
    // place of that sum: (2880 - 50) / 2 = 1415. A side of 0 is derived from the other one and the
    // shape of the input. For 8:3 sampling each side is rounded up to a multiple of 8 and gets 24
    // more, so 563 becomes 568 and then 592; the greatest int must not overflow on this way. An
    // unknown method does no harm while the size stays the same.
    const Case cases[] = {
        {false, half, "[3][1440][810]"},
        {false, with(half, {{"setScaleAnamorph", true}}), "[3][1440][405]"},
        {false, with(half, {{"setScaleAnamorph", true}, {"setAnamorphFactor", 1.3}}), "[3][1440][623]"},
        {false, with(half, {{"setInputOffsetX", 40}}), "[3][1400][810]"},
        {false, with(half, {{"setInputOffsetX", 40}, {"setXCut", 50}}), "[3][1415][810]"},
        {false, with(half, {{"setXCut", 2880}}), "the cuts leave nothing of an image of 2880 x 1620 pixels"},
        {false, {{"setScaleFractionNumerator", 1}, {"setScaleFractionDenominator", 0}}, "the scale 1/0 has no meaning"},
        {false, {}, "can't resize to 0 x 0 pixels"},
        {true, {}, "[3][1140][798]"},
        {true, {{"setOutputImgWidth", 0}, {"setOutputImgHeight", 810}}, "[3][1440][810]"},
        {true, {{"setOutputImgWidth", 960}, {"setOutputImgHeight", 0}}, "[3][960][540]"},
        {true,
         {{"setOutputImgWidth", 0}, {"setOutputImgHeight", 0}, {"setInputWidth", 700}, {"setInputHeight", 300}},
         "[3][700][300]"},
        {true,
         {{"setOutputImgWidth", 1000}, {"setOutputImgHeight", 563}, {"setFor83DownSampling", true}},
         "[3][1024][592]"},
        {true,
         {{"setOutputImgWidth", 2147483647}, {"setFor83DownSampling", true}},
         "can't scale 2880 x 1620 pixels to 2147483672 x 824, the limit is 268435456 pixels"},
        {false,
         {{"setScaleFractionNumerator", 8}},
         "can't scale 2880 x 1620 pixels to 23040 x 12960, the limit is 268435456 pixels"},
        {true,
         {{"setMethod", 42}},
         " could not resize\n  -  undefined resizing method. Please send a \"setMethod\" message"},
        {false, {{"setScaleFractionNumerator", 1}, {"setMethod", 42}}, "[3][2880][1620]"},
        {true, {{"maxCpuThreads", 0}}, "[3][1140][798]"},
        {true, {{"setOutputImgWidth", 2881}, {"setMethod", 1}}, "could not resample nearest neighbour"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(sizeOf(c.hasFixedSize, c.settings, 2880, 1620), c.size);
}

// Copies the row out, because the output belongs to the runner, which ends with this function.
// With a single row, rows() / 2 is row 0.
std::vector<int> middleRow(const Settings& settings, const Image& input)
{
    Runner runner(7, Resize(true));
    for (const auto& [name, value] : settings)
        runner.send(name, value);
    const Image& output = runner.run(input);
    const std::uint16_t* row = output.plane(1).rowAddress(output.rows() / 2);
    return {row, row + output.cols()};
}

TEST(Resize, Pictures)
{
    using Row = std::vector<int>;
    const auto size = [](int width, int height) {
        return Settings{{"setOutputImgWidth", width}, {"setOutputImgHeight", height}};
    };
    const Image ramp = test::makeImage(3, 1, 8, [](int, int, int x) { return 100 * x; });
    // Fixed-point arithmetic may lose a little: the mean of 0 and 100 comes out as 49, and further
    // down white comes out as 65532. At equal size the samples pass unchanged.
    EXPECT_EQ(middleRow(size(4, 1), ramp), (Row{49, 249, 449, 599}));
    EXPECT_EQ(middleRow(size(8, 1), ramp), (Row{0, 100, 200, 300, 400, 500, 600, 700}));
    Settings nearest = size(3, 1);
    nearest.emplace_back("setMethodByName", std::string("NN"));
    // Nearest neighbour picks the source columns 0, 3 and 7, so both ends of the row are kept.
    EXPECT_EQ(middleRow(nearest, ramp), (Row{0, 300, 700}));

    const Image white = test::makeImage(3, 8, 8, [](int, int, int) { return 65535; });
    EXPECT_EQ(middleRow(size(4, 4), white), (Row{65532, 65532, 65532, 65532}));

    // Other methods reduce only: at half the size with a filter of their own, else through the generic resampler.
    const Image curve = test::makeImage(3, 8, 8, [](int, int, int x) { return 100 * x * x; });
    const auto withMethod = [&](int method, int width, int height) {
        Settings settings = size(width, height);
        settings.emplace_back("setMethod", method);
        return settings;
    };
    EXPECT_EQ(middleRow(withMethod(2, 4, 4), curve), (Row{0, 625, 2025, 3600}));
    EXPECT_EQ(middleRow(withMethod(3, 5, 5), curve), (Row{0, 488, 874, 2557, 3600}));
    // Going from 8 to 9 samples would enlarge the picture, which this method refuses.
    EXPECT_NE(asResult([&] { middleRow(withMethod(3, 9, 9), curve); }).message().find("could not resample hermite"),
              std::string::npos);

    // What an enlarged picture has no neighbours for is black, but for the last row.
    Tobrik::matrix<std::uint16_t> enlarged(8, 8);
    resampleBilinearFixedPoint(enlarged, Tobrik::matrix<std::uint16_t>(white.plane(0), {0, 4, 0, 4}), 2.0, 2.0, 0.0,
                               0.0);
    // White loses a few steps in fixed point, so anything above 65530 counts as white. The first
    // row and the first and last columns are expected to be black.
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 8; ++x)
            EXPECT_EQ(enlarged.rowAddress(y)[x] > 65530, y > 0 && x > 0 && x < 7) << y << " " << x;
}

TEST(Resize, OffsetsMoveThePicture)
{
    // Each sample tells its place: 1301 is row 1, column 2.
    const Image numbers = test::makeImage(1, 3, 4, [](int, int y, int x) { return 1000 * y + 100 * x + 101; });
    Tobrik::matrix<std::uint16_t> moved(3, 4);
    // The first offset moves the picture down by one row and the second moves it left by two
    // columns. Row 2 of the result thus starts with columns 2 and 3 of source row 1, one step
    // lower through rounding, and the rest is black.
    ASSERT_EQ(resampleBilinearFixedPoint(moved, numbers.plane(0), 1.0, 1.0, 1.0, -2.0).message(), "");
    const auto row = [&](int y) { return std::vector<int>(moved.rowAddress(y), moved.rowAddress(y) + 4); };
    EXPECT_EQ(row(0), (std::vector<int>{0, 0, 0, 0}));
    EXPECT_EQ(row(2), (std::vector<int>{1300, 1400, 0, 0}));
}

TEST(Resize, TellsTheLog)
{
    Runner runner(1, Resize(true));
    const test::LogCapture log;
    // Method 0 leaves no line in the log, unlike the switch to another method below.
    runner.send("setMethod", 0);
    EXPECT_FALSE(log.contains("desired method"));
    runner.send("setMethodByName", std::string("NN"));
    EXPECT_TRUE(log.contains("desired method changed to nn"));
    runner.send("setOutputImgWidth", 10);
    runner.send("setOutputImgHeight", 5);
    // This message reports a change each time, even when the value is the same as before.
    for (int time = 0; time < 2; ++time)
        EXPECT_TRUE(runner.send("setFor83DownSampling", true).stateChanged);
    runner.run(test::noiseImage(3, 10, 20));
    // Pairs read start and length, rows before columns. The 5 x 10 pixels are rounded up to 8 x 16
    // and begin 12 pixels inside the border.
    EXPECT_TRUE(log.contains("resizing 5 x 10 (from filterBorder [12:8][12:16] and effective size [0:5][0:10])"));
    EXPECT_TRUE(log.contains("input image 10 x 20 (mapped on AOI = 0)"));
}

TEST(Resize, DerivedSizeStays)
{
    Runner runner(1, Resize(true));
    runner.send("setOutputImgWidth", 0);
    runner.send("setOutputImgHeight", 81);
    EXPECT_EQ(runner.run(test::noiseImage(3, 162, 288)).sizeText(), "[3][144][81]");
    // The first frame turned the width of 0 into 288 * 81 / 162 = 144. That width then holds:
    // derived anew from this higher frame, it would be 108.
    EXPECT_EQ(runner.run(test::noiseImage(3, 216, 288)).sizeText(), "[3][144][81]");
}

TEST(ScalePlugins, DeclareTheirTypes)
{
    const auto keys = [](const NodeInterface& type) {
        std::vector<std::string> names;
        for (const NodeMessageDefinition& parameter : type.parameters)
            names.push_back(parameter.key);
        return names;
    };
    const auto resize = makeResizePlugin();
    // The order of the keys is part of the check, so a parameter that is added or moved has to be
    // changed here too.
    EXPECT_EQ(keys(*resize->find("resample")),
              (std::vector<std::string>{"width", "height", "anamorphFactor", "setInputOffsetX", "setInputOffsetY",
                                        "setXCut", "setYCut", "method", "methodByName"}));
    EXPECT_EQ(resize->find("ResampleByScale")->parameters.size(), 10U);
    EXPECT_EQ(resize->find("resample")->findParameter("methodByName")->allowedValues.size(), 0U);
    EXPECT_EQ(resize->find("ResampleByScale")->findParameter("methodByName")->allowedValues.size(), 3U);

    const auto scale = makeDownScalePlugin();
    const NodeInterface& downScale = *scale->find("DownScale");
    EXPECT_EQ(downScale.parameters.size(), 19U);
    // Position 6 is fixed here, so a parameter inserted before it breaks this check even if the
    // number of choices is unchanged.
    EXPECT_EQ(downScale.parameters[6].allowedValues.size(), 41U);
    EXPECT_EQ(scale->find("DownScale32")->parameters.size(), 10U);
    EXPECT_EQ(keys(*scale->find("DownScale32Preset")), std::vector<std::string>{"setPreset"});
    // Collects defaults that the types declare but don't accept; there must be none.
    EXPECT_EQ(test::refusedDefaults(*scale), std::vector<std::string>{});
    EXPECT_NE(makeCropPlugin()->find("Crop"), nullptr);
}

}
}

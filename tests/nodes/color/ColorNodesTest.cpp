#include "nodes/color/ColorNodesPlugin.h"
#include "nodes/color/balance/Gain.h"
#include "nodes/color/matrix/ColorMatrixAdaptive.h"
#include "nodes/color/matrix/SaturationMatrix.h"

#include "support/OperationRunner.h"
#include "support/PluginCheck.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova
{
using namespace test;

using Messages = std::vector<NodeMessage>;
using Pixel = std::array<int, 3>;

Pixel pixelOf(const Image& image, int y, int x)
{
    return {image.plane(0).rowAddress(y)[x], image.plane(1).rowAddress(y)[x], image.plane(2).rowAddress(y)[x]};
}

/// Runs a frame of one colour and checks all of the output: in place and not, with one thread and with seven.
template <class Operation>
void expectPixel(const char* name, const Messages& messages, const Pixel& in, const Pixel& out)
{
    for (const int threads : {1, 7})
        for (const bool isShared : {false, true}) {
            OperationRunner<Operation> runner(threads);
            if (isShared)
                runner.shareInput();
            for (const NodeMessage& message : messages)
                EXPECT_EQ(runner.send(message.name, message.value).returnType, MsgReturnType::MsgHandled);
            const Image input = makeImage(
                4, 9, 300, [&](int plane, int, int) { return plane == 3 ? 77 : in[static_cast<std::size_t>(plane)]; });
            const Image output = runner.run(input);
            EXPECT_EQ(output.plane(0).sharesPixelsWith(input.plane(0)), !isShared);
            for (int y = 0; y < 9; ++y)
                for (int x = 0; x < 300; ++x) {
                    ASSERT_EQ(pixelOf(output, y, x), out) << name;
                    ASSERT_EQ(output.plane(3).rowAddress(y)[x], 77) << name;
                    ASSERT_EQ(pixelOf(input, y, x), isShared ? in : out) << name;
                }
        }
}

Messages matrix(double diagonal, double others, Messages messages = {})
{
    for (const char* name : {"set00", "set11", "set22"})
        messages.push_back({name, diagonal});
    for (const char* name : {"set01", "set02", "set10", "set12", "set20", "set21"})
        messages.push_back({name, others});
    return messages;
}

TEST(ColorNodes, GiveTheKnownColors)
{
    const NodeMessage black{"setImageDataOffsetValue", 256};
    expectPixel<ColorMatrix>("identity", {black}, {1, 2, 3}, {1, 2, 3});
    expectPixel<ColorMatrix>("matrix", {black, {"set01", 0.5}}, {1256, 2256, 3256}, {2256, 2256, 3256});
    expectPixel<ColorMatrix>("clipped", {{"set00", 2.0}, {"set11", -1.0}}, {40000, 1, 5}, {65535, 0, 5});

    const Messages weights{{"setSaturationRed", 0.2126}, {"setSaturationGreen", 0.7152}, {"setSaturationBlue", 0.0722}};
    const auto saturation = [&](double factor) {
        Messages messages = weights;
        messages.push_back({"setSaturationFactor", factor});
        return messages;
    };
    expectPixel<SaturationMatrix>("grey", saturation(0.0), {1000, 2000, 3000}, {1860, 1860, 1860});
    expectPixel<SaturationMatrix>("half", saturation(0.5), {1000, 1000, 1000}, {750, 750, 750});
    expectPixel<SaturationMatrix>("sum", {{"setSaturationFactor", 0.0}}, {1000, 2000, 3000}, {6000, 6000, 6000});

    using Adaptive = ColorMatrixAdaptive;
    expectPixel<Adaptive>("weak", matrix(1.2, -0.1), {40000, 10000, 10000}, {46000, 7000, 7000});
    expectPixel<Adaptive>("primary", matrix(1.2, -0.1), {65535, 0, 0}, {65535, 0, 0});
    expectPixel<Adaptive>("negative",
                          matrix(1.2, -0.1, {{"setImageDataOffsetValue", 4096}, {"setNegativeValueGain", 0.5}}),
                          {4096, 24096, 4096}, {3096, 28096, 3096});
    const Messages step{{"setSaturationLowThreshold", 0.2}, {"setSaturationHighThreshold", 0.2}};
    expectPixel<Adaptive>("above the step", matrix(1.2, -0.1, step), {40000, 10000, 10000}, {40000, 10000, 10000});
    expectPixel<Adaptive>("below the step", matrix(1.2, -0.1, step), {39000, 10000, 10000}, {44800, 7100, 7100});

    expectPixel<Gain>("one stop", {{"setGain", 1.0}}, {1000, 40000, 0}, {2000, 65535, 0});
    expectPixel<Gain>("less", {black, {"setGain", -1.0}}, {256, 1256, 0}, {256, 756, 128});
    expectPixel<GainRgb>("one colour", {{"setGainG", 1.0}}, {1000, 1000, 1000}, {1000, 2000, 1000});
    expectPixel<ColorBalance>("balance", {{"setColorBalanceBlue", 0.5}}, {3, 3, 3}, {3, 3, 2});
}

using Color = std::array<double, 3>;
constexpr double blackLevel = 256;
constexpr double coefficients[3][3] = {{1.61, -0.42, -0.19}, {-0.17, 1.35, -0.18}, {0.03, -0.71, 1.68}};

Color product(const Color& c)
{
    Color result;
    for (std::size_t i = 0; i < 3; ++i)
        result[i] = (c[1] * coefficients[i][1] + c[0] * coefficients[i][0]) + c[2] * coefficients[i][2];
    return result;
}

/// The formula works above the black level.
template <class Operation>
void expectExactOnNoise(const std::function<Color(const Color&)>& formula)
{
    const Image noise = noiseImage(3, 31, 701);
    for (const int threads : {1, 7}) {
        OperationRunner<Operation> runner(threads);
        runner.shareInput();
        runner.send("setImageDataOffsetValue", static_cast<int>(blackLevel));
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j)
                runner.send(formatString("set%d%d", i, j), coefficients[i][j]);
        const Image output = runner.run(noise);
        for (int y = 0; y < 31; ++y)
            for (int x = 0; x < 701; ++x) {
                const Pixel in = pixelOf(noise, y, x);
                const Color color = formula({in[0] - blackLevel, in[1] - blackLevel, in[2] - blackLevel});
                for (std::size_t i = 0; i < 3; ++i) {
                    const double value = color[i] + (blackLevel + 0.5);
                    ASSERT_EQ(pixelOf(output, y, x)[i], value < 0       ? 0
                                                        : value > 65535 ? 65535
                                                                        : static_cast<int>(value));
                }
            }
    }
}

TEST(ColorNodes, AreExactOnNoise)
{
    expectExactOnNoise<ColorMatrix>(product);
    expectExactOnNoise<ColorMatrixAdaptive>([](const Color& c) {
        const auto square = [](double value) { return value * value; };
        const double saturation =
            ((square(c[0] - c[1]) + square(c[2] - c[1])) + square(c[0] - c[2])) * 1.1641887462193043e-10;
        const double own = saturation <= 0.5 ? 0.0 : saturation < 0.75 ? (saturation - 0.5) / 0.25 : 1.0;
        Color result = product(c);
        for (std::size_t i = 0; i < 3; ++i)
            result[i] = (1.0 - own) * result[i] + own * c[i];
        return result;
    });
}

TEST(ColorNodes, UnderscanCutsABorder)
{
    const auto formula = [](int plane, int y, int x) { return 1000 * plane + 50 * y + x; };
    for (const bool isShared : {false, true})
        for (const double element : {1.0, 1.5}) {
            OperationRunner<ColorMatrix> runner;
            if (isShared)
                runner.shareInput();
            runner.send("underscan", 2);
            runner.send("set00", element);
            const Image input = makeImage(4, 11, 20, formula);
            const Image output = runner.run(input);
            ASSERT_EQ(output.sizeText(), "[4][16][7]");
            EXPECT_EQ(output.plane(0).rowAddress(0) == input.plane(0).rowAddress(2) + 2, !isShared);
            EXPECT_EQ(output.plane(0).rowAddress(6)[15], static_cast<int>(formula(0, 8, 17) * element + 0.5));
            EXPECT_EQ(output.plane(3).rowAddress(6)[15], formula(3, 8, 17));
        }
    OperationRunner<ColorMatrixAdaptive> runner;
    const Image input = makeImage(3, 11, 20, formula);
    for (const int underscan : {-1, 6, 1 << 30}) {
        runner.send("underscan", underscan);
        EXPECT_THROW(runner.run(input), ErrorValue) << underscan;
    }
    runner.send("underscan", 5);
    EXPECT_EQ(runner.run(input).sizeText(), "[3][10][1]");
    EXPECT_NE(asResult([&] { runner.run(makeImage(2, 20, 20, formula)); })
                  .message()
                  .find("\n  - Minimum 3 color channels required (input image has only 2)"),
              std::string::npos);
}

TEST(ColorNodes, GainsKnowTheirMode)
{
    OperationRunner<Gain> gain(7, {}, {true, false});
    const MessageResult result = gain.send("setGainG", 1.0);
    EXPECT_EQ(result.returnType, MsgReturnType::MsgInvalid);
    EXPECT_NE(result.error.message().find("received msgSetGainG but not in RGB gain mode"), std::string::npos);
    EXPECT_EQ(OperationRunner<GainRgb>().send("setGain", 1.0).returnType, MsgReturnType::MsgInvalid);

    // A thread count means nothing to types without threading, not even 0.
    gain.send("maxCpuThreads", 0);
    gain.send("setGain", 1.0);
    EXPECT_NO_THROW(gain.run(noiseImage(1, 4, 4)));
}

TEST(ColorNodesPlugin, TypesTakeWhatTheyDeclare)
{
    const auto plugin = makeColorNodesPlugin();
    EXPECT_EQ(refusedDefaults(*plugin), std::vector<std::string>());
    EXPECT_EQ(plugin->find("SaturationMatrix")->labels, (std::vector<std::string>{"Colors", "Matrix"}));
    EXPECT_EQ(plugin->find("Gain")->labels, std::vector<std::string>{"Colors"});
    EXPECT_FALSE(plugin->find("ColorMatrixAdaptive")->findParameter("underscan")->defaultText);
    EXPECT_EQ(plugin->find("GainRGB")->findParameter("gainR")->name, "setGainR");
}

}

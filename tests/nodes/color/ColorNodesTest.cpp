/*
 * Checks the colour nodes against hand-worked pixels, plain formulas and stored checksums. The
 * helpers build an OperationRunner, send messages, run a computed or noise image and compare the
 * samples, several of them with one thread and with seven. An unshared input may be overwritten by
 * the node, so the noise tests either work out the expected values before the run or share the
 * input. Further tests cover refusals, logging, the order of planes, the underscan border and the
 * plugin's list of types.
 */
#include "nodes/color/ColorNodesPlugin.h"
#include "nodes/color/ColorOrder.h"
#include "nodes/color/balance/Brightness.h"
#include "nodes/color/balance/ColorOffset.h"
#include "nodes/color/balance/ColorTemperature.h"
#include "nodes/color/balance/Gain.h"
#include "nodes/color/matrix/ColorMatrixAdaptiveGainOffs.h"
#include "nodes/color/matrix/SaturationMatrix.h"
#include "nodes/color/saturation/HighlightDesaturation.h"
#include "nodes/color/saturation/Monochrome.h"
#include "nodes/color/saturation/Saturation.h"
#include "nodes/color/tone/Gamma.h"
#include "nodes/color/tone/VideoCurve.h"

#include "support/ColorReference.h"
#include "support/LogCapture.h"
#include "support/OperationRunner.h"
#include "support/PluginCheck.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova
{
using namespace test;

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
            // The fourth plane holds 77 and must come through unchanged, so this helper suits only
            // nodes that leave it alone.
            const Image input = makeImage(
                4, 9, 300, [&](int plane, int, int) { return plane == 3 ? 77 : in[static_cast<std::size_t>(plane)]; });
            const Image output = runner.run(input);
            EXPECT_EQ(output.plane(0).sharesPixelsWith(input.plane(0)), !isShared);
            for (int y = 0; y < 9; ++y)
                for (int x = 0; x < 300; ++x) {
                    ASSERT_EQ(pixelOf(output, y, x), out) << name;
                    ASSERT_EQ(output.plane(3).rowAddress(y)[x], 77) << name;
                    // When the node works in place, the input is the output, and its handle shows
                    // the new colour. A shared input must still hold the old one.
                    ASSERT_EQ(pixelOf(input, y, x), isShared ? in : out) << name;
                }
        }
}

Messages matrix(double diagonal, double others, Messages messages = {})
{
    // Appends nine elements to the messages handed in. With 1.2 and -0.1 each row sums to 1, so
    // greys keep their value.
    for (const char* name : {"set00", "set11", "set22"})
        messages.push_back({name, diagonal});
    for (const char* name : {"set01", "set02", "set10", "set12", "set20", "set21"})
        messages.push_back({name, others});
    return messages;
}

TEST(ColorNodes, GiveTheKnownColors)
{
    const NodeMessage black{"setImageDataOffsetValue", 256};
    // The matrix works on distances from the black level: 1000 + 0.5 * 2000 + 256 = 2256. Samples
    // below that level are kept too, as long as nothing clips at 0.
    expectPixel<ColorMatrix>("identity", {black}, {1, 2, 3}, {1, 2, 3});
    expectPixel<ColorMatrix>("matrix", {black, {"set01", 0.5}}, {1256, 2256, 3256}, {2256, 2256, 3256});
    expectPixel<ColorMatrix>("clipped", {{"set00", 2.0}, {"set11", -1.0}}, {40000, 1, 5}, {65535, 0, 5});

    const Messages weights{{"setSaturationRed", 0.2126}, {"setSaturationGreen", 0.7152}, {"setSaturationBlue", 0.0722}};
    const auto saturation = [&](double factor) {
        Messages messages = weights;
        messages.push_back({"setSaturationFactor", factor});
        return messages;
    };
    // 0.2126 * 1000 + 0.7152 * 2000 + 0.0722 * 3000 = 1859.6, rounded to 1860.
    expectPixel<SaturationMatrix>("grey", saturation(0.0), {1000, 2000, 3000}, {1860, 1860, 1860});
    expectPixel<SaturationMatrix>("half", saturation(0.5), {1000, 1000, 1000}, {750, 750, 750});
    // A weight that was not sent counts as 1, hence 1000 + 2000 + 3000.
    expectPixel<SaturationMatrix>("sum", {{"setSaturationFactor", 0.0}}, {1000, 2000, 3000}, {6000, 6000, 6000});

    using Adaptive = ColorMatrixAdaptive;
    // The matrix fades out as saturation grows. Here the squared differences give about 0.21, too
    // little for that, so red becomes 1.2 * 40000 - 2000 = 46000. A full primary has saturation 1
    // and passes unchanged.
    expectPixel<Adaptive>("weak", matrix(1.2, -0.1), {40000, 10000, 10000}, {46000, 7000, 7000});
    expectPixel<Adaptive>("primary", matrix(1.2, -0.1), {65535, 0, 0}, {65535, 0, 0});
    // Green takes red to -0.1 * 20000 = -2000 from the black level. The gain of 0.5 halves what is
    // negative, so 4096 - 1000 = 3096 remains.
    expectPixel<Adaptive>("negative",
                          matrix(1.2, -0.1, {{"setImageDataOffsetValue", 4096}, {"setNegativeValueGain", 0.5}}),
                          {4096, 24096, 4096}, {3096, 28096, 3096});
    // Equal thresholds make a hard step, a ramp with no width to divide by. With a red of 40000
    // the saturation is 0.2095 and the colour stays; with 39000 it is 0.1958 and the matrix
    // applies.
    const Messages step{{"setSaturationLowThreshold", 0.2}, {"setSaturationHighThreshold", 0.2}};
    expectPixel<Adaptive>("above the step", matrix(1.2, -0.1, step), {40000, 10000, 10000}, {40000, 10000, 10000});
    expectPixel<Adaptive>("below the step", matrix(1.2, -0.1, step), {39000, 10000, 10000}, {44800, 7100, 7100});

    // Gains count in stops: 1 doubles, -1 halves. What scales is the distance from the black
    // level, so 0 becomes 256 - 128 = 128.
    expectPixel<Gain>("one stop", {{"setGain", 1.0}}, {1000, 40000, 0}, {2000, 65535, 0});
    expectPixel<Gain>("less", {black, {"setGain", -1.0}}, {256, 1256, 0}, {256, 756, 128});
    expectPixel<GainRgb>("one colour", {{"setGainG", 1.0}}, {1000, 1000, 1000}, {1000, 2000, 1000});
    expectPixel<ColorBalance>("balance", {{"setColorBalanceBlue", 0.5}}, {3, 3, 3}, {3, 3, 2});
}

TEST(ColorNodes, MatrixEqualsThePlainFormula)
{
    struct Case
    {
        double diagonal;
        double others;
        int black;
    };
    // The last three give results beyond the range of an int.
    for (const Case& c : {Case{1.37, -0.21, 256},
                          {0.5, 0.25, 0},
                          {1000.0, 1000.0, -65535},
                          {1e6, -0.3, 256},
                          {3.0, 0.1, -2000000000},
                          {std::nan(""), 0.1, 0}})
        for (const int threads : {1, 7}) {
            const Image input = noiseImage(3, 9, 301);
            const Image expected = makeImage(3, 9, 301, [&](int plane, int y, int x) {
                const auto term = [&](int from) {
                    return (input.plane(from).rowAddress(y)[x] - c.black) * (from == plane ? c.diagonal : c.others);
                };
                // The order of the additions belongs to the result: double sums grouped otherwise
                // can differ in the last bit and so change a sample.
                return toSample(((term(1) + term(0)) + term(2)) + (c.black + 0.5));
            });
            OperationRunner<ColorMatrix> runner(threads);
            for (const NodeMessage& message : matrix(c.diagonal, c.others, {{"setImageDataOffsetValue", c.black}}))
                runner.send(message.name, message.value);
            EXPECT_EQ(crcsOf(runner.run(input)), crcsOf(expected)) << c.diagonal << " around " << c.black;
        }
}

TEST(ColorNodes, KeepTheirRulesAtTheEdges)
{
    constexpr int greatestInt = std::numeric_limits<int>::max();
    const auto weights = [](double each, bool normalizes) {
        return Messages{{"setMonochromeWeightRed", each},
                        {"setMonochromeWeightGreen", each},
                        {"setMonochromeWeightBlue", each},
                        {"setNormalizeCoeffSum", normalizes}};
    };
    // Weights that are not normalized just add up, 1 + 20 + 300 = 321, and a sum of 0 gives black.
    // With the initial settings a sum of 0 is refused instead, as RefuseWhatTheyCannotUse shows.
    expectPixel<Monochrome>("sum", weights(1.0, false), {1, 20, 300}, {321, 321, 321});
    expectPixel<Monochrome>("no weights", weights(0.0, false), {1, 20, 300}, {0, 0, 0});

    // The grey lies halfway between the greatest and the least sample. For 40000, 20000, 10000 it
    // is 25000, so a factor of 1.5 gives 25000 + 1.5 * 15000 = 47500.
    expectPixel<Saturation>("none", {{"setSaturation", 0.0}}, {65535, 0, 0}, {32767, 32767, 32767});
    expectPixel<Saturation>("more", {{"setSaturation", 1.5}}, {40000, 20000, 10000}, {47500, 17500, 2500});
    // The factor of 9 is held back to 2, where the least sample reaches 0: 20000 + 2 * 10000 =
    // 40000. A negative factor is not held back; its results are clipped at both ends.
    expectPixel<Saturation>("limited", {{"setSaturation", 9.0}}, {30000, 10000, 10000}, {40000, 0, 0});
    expectPixel<Saturation>("far below 0", {{"setSaturation", -9.0}}, {30000, 10000, 10000}, {0, 65535, 65535});

    const auto kelvin = [](double value) { return Messages{{"setColorTemperature", value}}; };
    const Pixel grey{10000, 10000, 10000};
    // The smallest of the three gains is 1, so one colour keeps its 10000. Temperatures outside
    // the table still give gains, while 0 K and a value that is no number leave the frame as it
    // was.
    expectPixel<ColorTemperature>("initial", {}, grey, {15386, 10000, 29510});
    expectPixel<ColorTemperature>("below the table", kelvin(0.5), grey, {10000, 10421, 58901});
    expectPixel<ColorTemperature>("above the table", kelvin(1e300), grey, {27148, 10000, 13138});
    expectPixel<ColorTemperature>("0 K", kelvin(0.0), grey, grey);
    expectPixel<ColorTemperature>("no number", kelvin(std::nan("")), grey, grey);

    // The offset for all comes first, and green then gets its own. A sum such as 65535 +
    // 2147483647 passes the range of an int and must still clip.
    expectPixel<ColorOffset>("greatest", {{"setColorOffset", greatestInt}, {"setGreenColorOffset", -greatestInt - 1}},
                             {0, 65535, 65535}, {65535, 0, 65535});
    // The later message wins: an offset for all also overwrites the -20 that green had before.
    expectPixel<ColorOffsetRgb>("all after one", {{"setGreenColorOffset", -20}, {"setColorOffset", 100}}, {1, 2, 3},
                                {101, 102, 103});

    // Gamma cuts instead of rounding: the power falls a hair below 32768 and becomes 32767.
    expectPixel<Gamma>("cut", {{"setGamma", 1.000000001}}, {0, 32768, 65535}, {0, 32767, 65535});
    // 0 to a negative power is infinite and has to end at 65535.
    expectPixel<Gamma>("negative", {{"setGamma", -1.0}}, {0, 5, 65535}, {65535, 65535, 65535});

    using GainOffs = ColorMatrixAdaptiveGainOffs;
    expectPixel<GainOffs>("huge gain", matrix(0.0, 0.0, {{"setGain", 1e30}}), {4096, 0, 0}, {4095, 0, 0});
    expectPixel<GainOffs>("huge matrix", matrix(1e30, -1e20), {1, 0, 1}, {65535, 0, 65535});
    expectPixel<GainOffs>("no gain", matrix(0.5, 0.0, {{"setGain", 0.0}, {"setAlgorithm", 1}}), {65535, 0, 0},
                          {32768, 0, 0});

    expectPixel<HighlightDesaturation>("bright", {}, {65535, 65535, 0}, {62846, 62846, 20895});
    expectPixel<HighlightDesaturation>("dark", {}, {3000, 1000, 500}, {2227, 1287, 1051});
    // The initial low threshold is 0.05 as well, so the ramp between dark and low has no width.
    // Equal thresholds are accepted, while a dark one above the low one is refused.
    expectPixel<HighlightDesaturation>("no ramp", {{"setDarkThreshold", 0.05}}, {3000, 1000, 500}, {1541, 1541, 1541});
}

TEST(ColorNodes, GiveTheReferencePictures)
{
    const NodeMessage black{"setImageDataOffsetValue", 1000};
    // Checksum of the untouched fourth plane. Brightness and VideoCurve list another value there
    // because they change that plane as well.
    const std::uint32_t alpha = 0x39557e3a;
    expectReference<Monochrome>({{"redWeight", 2.0}, {"greenWeight", 3.0}, {"blueWeight", 1.5}},
                                {0x2a6e6a91, 0x2a6e6a91, 0x2a6e6a91, alpha});
    expectReference<Saturation>({{"saturation", 0.7}}, {0x31703330, 0x687e32a0, 0x99289224, alpha});
    expectReference<ColorTemperature>({{"colorTemperature", 5555.0}, black},
                                      {0x4ec5d674, 0x42f9d7fd, 0x7d21d5b0, alpha});
    expectReference<Brightness>({{"brightness", 1.2}, black}, {0x53cb51e5, 0x49bef441, 0x376f34d6, 0x5342967b});
    expectReference<ColorOffset>({{"offset", -3000}}, {0x38a0bdc6, 0x5ed9c6eb, 0xf5b481df, alpha});
    expectReference<ColorOffsetRgb>({{"redOffset", 100}, {"greenOffset", -200}, {"blueOffset", 5000}},
                                    {0x6e20ded1, 0xab4395aa, 0xc0b8192a, alpha});
    expectReference<Gamma>({{"gamma", 2.2}}, {0xaf59fecd, 0x3217f59a, 0xa18c6cfe, alpha});
    expectReference<VideoCurve>({{"gamma", 0.5}, {"blackGain", 4.0}}, {0xe59c72a1, 0xe801dfb4, 0x1baa7199, 0xc5de873f});
    expectReference<ColorMatrixAdaptiveGainOffs>(referenceMatrix({{"setGain", 0.3}, black}),
                                                 {0xb6c06bb0, 0x33a9c24f, 0xd8d5eb1e, alpha});
    expectReference<ColorMatrixAdaptiveGainOffs>(referenceMatrix({{"setGain", 0.3}, black, {"setAlgorithm", 1}}),
                                                 {0x37bf9e5f, 0xad05446b, 0x26adaa56, alpha});
    // The checksums follow the named planes: alpha, a plane filled with 1000, then the unchanged
    // red.
    expectReference<ColorOrder>({{"colorOrder", std::string("a(1000)r")}}, {alpha, 0x6d7bb76a, 0xfdef95bf});
    expectReference<HighlightDesaturation>({{"setLowThreshold", 0.25}, {"setMidThreshold", 0.6}},
                                           {0x3ecd61b9, 0x94d314c7, 0x8271caae, alpha});

    const std::vector<std::uint32_t> unchanged{0xfdef95bf, 0x42f9d7fd, 0x06b01281, alpha};
    expectReference<Saturation>({}, unchanged);
    expectReference<Gamma>({}, unchanged);
    expectReference<ColorOrder>({}, unchanged);
}

/// What the samples of the last plane become.
template <class Operation>
int lastPlaneOf(OperationRunner<Operation>& runner, int planes, int sample)
{
    runner.shareInput();
    return runner.run(makeImage(planes, 1, 1, [=](int, int, int) { return sample; }))
        .plane(planes - 1)
        .rowAddress(0)[0];
}

TEST(ColorNodes, TakeAnyNumberOfPlanesAndFollowTheirParameters)
{
    OperationRunner<Brightness> brightness;
    brightness.send("setBrightness", 1e300);
    EXPECT_EQ(lastPlaneOf(brightness, 10, 1), 65535);

    OperationRunner<VideoCurve> curve;
    EXPECT_EQ(lastPlaneOf(curve, 10, 32768), 46220);
    // The same runner gets a new setting after a frame, so a curve kept from that frame would give
    // 46220 again.
    curve.send("setConvertToVideo", false);
    EXPECT_EQ(lastPlaneOf(curve, 10, 32768), 17028);
    EXPECT_EQ(lastPlaneOf(curve, 1, 1000), 222);

    OperationRunner<Gamma> gamma;
    gamma.send("setGamma", 2.0);
    EXPECT_EQ(lastPlaneOf(gamma, 1, 32768), 16384);
    gamma.send("setGamma", 0.5);
    EXPECT_EQ(lastPlaneOf(gamma, 2, 16384), 32767);

    OperationRunner<ColorOffset> offset;
    EXPECT_FALSE(offset.send("setColorOffset", 0).stateChanged);
    EXPECT_TRUE(offset.send("setColorOffset", 5).stateChanged);
    EXPECT_EQ(lastPlaneOf(offset, 1, 1), 6);

    OperationRunner<Monochrome> monochrome;
    // These weights cancel the initial green of 0.7152. The sum of 0 would get three planes
    // refused, but a single plane is passed on as it is.
    monochrome.send("setMonochromeWeightRed", -0.7152);
    monochrome.send("setMonochromeWeightBlue", 0.0);
    EXPECT_EQ(lastPlaneOf(monochrome, 1, 123), 123);
}

TEST(ColorNodes, RefuseWhatTheyCannotUse)
{
    expectRefusal<Monochrome>({}, 2, "can't make a 2 channel image monochrome");
    expectRefusal<Monochrome>({{"redWeight", -0.7152}, {"blueWeight", 0.0}}, 3, "monochrome weights sum to 0");
    expectRefusal<Saturation>({}, 2, "saturation needs at least 3 color channels (image has only 2)");
    expectRefusal<HighlightDesaturation>({}, 1, "number of colors to small (1), must be 3 at least");
    expectRefusal<HighlightDesaturation>({{"setDarkThreshold", 0.1}}, 3,
                                         "thresholds (0.100000, 0.050000,0.850000,0.900000) are not monotone");
    expectRefusal<ColorMatrixAdaptiveGainOffs>({{"setAlgorithm", 2}}, 3, "invalid algorithm 2");
    expectRefusal<ColorMatrixAdaptiveGainOffs>({{"underscan", -1}}, 3, "underscan -1 does not fit");
    expectRefusal<ColorOrder>({{"colorOrder", std::string(" a ")}}, 3,
                              "cannot reorder colors to 'a' : input image has only 3 color channels");
}

TEST(ColorNodes, LogOncePerFrameWithTheSizeOfTheInput)
{
    OperationRunner<ColorMatrixAdaptiveGainOffs> runner(7);
    runner.send("underscan", 2);
    const LogCapture log;
    EXPECT_EQ(runner.run(noiseImage(4, 40, 48)).sizeText(), "[4][44][36]");
    EXPECT_TRUE(log.contains("ColorMatrixCpuNode processing 4x40x48"));
    // The first and the last match being the same means a single log line, though the runner has
    // seven threads. The check before it rules out that both searches found nothing.
    EXPECT_EQ(log.text().find(" processing "), log.text().rfind(" processing "));
}

TEST(ColorNodes, AdaptiveIdentityOnlyCopies)
{
    OperationRunner<ColorMatrixAdaptive> runner;
    runner.shareInput();
    // These two settings would alter samples below 30000 if the node calculated, so equal
    // checksums show that an identity matrix skips the calculation.
    runner.send("setImageDataOffsetValue", 30000);
    runner.send("setNegativeValueGain", 0.5);
    const LogCapture log;
    const Image input = noiseImage(4, 5, 7);
    EXPECT_EQ(crcsOf(runner.run(input)), crcsOf(input));
    EXPECT_TRUE(log.contains("Processing copyOnWrite"));
    EXPECT_FALSE(log.contains("CpuNode processing"));
}

TEST(ColorOrder, MakesANewImageOfThePlanesThatItNames)
{
    const auto samplesOf = [](const char* order) {
        OperationRunner<ColorOrder> runner;
        EXPECT_EQ(runner.send("colorOrder", std::string(order)).returnType, MsgReturnType::MsgHandled) << order;
        const Image input = makeImage(5, 1, 1, [](int plane, int, int) { return 10 + plane; });
        const Image output = runner.run(input);
        // Just the empty order hands the input on; the others make new planes even though the
        // input is not shared.
        EXPECT_EQ(output.plane(0).sharesPixelsWith(input.plane(0)), *order == '\0') << order;
        std::vector<int> samples;
        for (int plane = 0; plane < output.planeCount(); ++plane)
            samples.push_back(output.plane(plane).rowAddress(0)[0]);
        return samples;
    };
    using Samples = std::vector<int>;
    EXPECT_EQ(samplesOf(""), (Samples{10, 11, 12, 13, 14}));
    EXPECT_EQ(samplesOf("[4]abgr"), (Samples{14, 13, 12, 11, 10}));
    // A constant keeps its low 16 bits: 70000 - 65536 = 4464.
    EXPECT_EQ(samplesOf("\t(70000) "), Samples{4464});
    // Upper and lower case mean the same. M gives a plane of 65535, 0 one of zeros, and [01] is
    // read as the decimal index 1.
    EXPECT_EQ(samplesOf("RGBAM0mr[01]"), (Samples{10, 11, 12, 13, 65535, 0, 65535, 10, 11}));
}

TEST(ColorOrder, KeepsItsOrderAfterAFaultyOne)
{
    const std::string noNumber = "cannot process message: not an integer value enclosed by [] or //: bad lexical cast";
    // Outer blanks are removed first, so positions count from the first character kept; a blank in
    // the middle is a faulty specifier. In the text with a null character the index ends there,
    // and its bracket counts as missing. 2147483648 is one more than an int holds.
    const std::pair<std::string, std::string> cases[] = {
        {"rg", "invalid color channel expression 'rg'\n  - images with 2 color channels are not supported"},
        {"rgx", "invalid color channel expression 'rgx'\n  - contains invalid specifier x"},
        {"r g b", "contains invalid specifier  "},
        {"/5/", "contains invalid specifier /"},
        {"1", "contains invalid specifier 1"},
        {" [1a]", "'[1a]'\n  - non-digit character a at position 2 after opening [ at position 0"},
        {"r(-1)", "non-digit character - at position 2 after opening / at position 1"},
        {"[1)", "non-digit character ) at position 2"},
        {"r(12", "missing closing braket for opening / at position 1"},
        {std::string("[1\0]", 4), "missing closing braket for opening [ at position 0"},
        {"[]", noNumber},
        {"(2147483648)", noNumber},
    };
    OperationRunner<ColorOrder> runner;
    runner.send("colorOrder", std::string(" bgrm "));
    for (const auto& [order, text] : cases) {
        const MessageResult result = runner.send("colorOrder", order);
        EXPECT_EQ(result.returnType, MsgReturnType::MsgInvalid) << order;
        EXPECT_NE(result.error.message().find(text), std::string::npos) << result.error.message();
    }
    // The order from before the faulty ones is still in force, and it is compared without its
    // outer blanks, so nothing changes.
    EXPECT_FALSE(runner.send("colorOrder", std::string("bgrm")).stateChanged);
    EXPECT_EQ(runner.run(noiseImage(3, 1, 1)).planeCount(), 4);
}

using Color = std::array<double, 3>;
constexpr double blackLevel = 256;
constexpr double coefficients[3][3] = {{1.61, -0.42, -0.19}, {-0.17, 1.35, -0.18}, {0.03, -0.71, 1.68}};

Color product(const Color& c)
{
    Color result;
    // Adds green, red and then blue, the same order as in MatrixEqualsThePlainFormula, because the
    // comparison is exact.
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
        // The noise serves two runs and is the source of the expected values, so the node must not
        // write into it.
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
                    // The 0.5 turns the cut of the cast into rounding, and the range is checked
                    // before the cast.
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
        // The factor is 1 / (2 * 65535^2), so a full primary has saturation 1. Between 0.5 and
        // 0.75 the input colour is blended in: 0.6 gives it a share of 0.4.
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
            // An unshared input gives a view: the output starts at row 2, column 2 of the input's
            // own memory. A shared one is copied, even with an identity matrix.
            EXPECT_EQ(output.plane(0).rowAddress(0) == input.plane(0).rowAddress(2) + 2, !isShared);
            // Output row 6, column 15 comes from input row 8, column 17: 417 * 1.5 + 0.5 = 626.
            EXPECT_EQ(output.plane(0).rowAddress(6)[15], static_cast<int>(formula(0, 8, 17) * element + 0.5));
            EXPECT_EQ(output.plane(3).rowAddress(6)[15], formula(3, 8, 17));
        }
    OperationRunner<ColorMatrixAdaptive> runner;
    const Image input = makeImage(3, 11, 20, formula);
    // The border is cut on both sides and must leave something: 2 * 6 exceeds the 11 rows, and 1
    // << 30 doubled goes beyond an int. 5 still leaves one row.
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
    // Gain takes one value for all colours, GainRgb takes one per colour, and either refuses the
    // other's message when it is sent, not when a frame runs.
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
    // The order counts as well as the names, as whole vectors are compared.
    EXPECT_EQ(
        plugin->getNodeTypes(),
        (std::vector<std::string>{"Brightness", "Saturation", "Monochrome", "ColorBalance", "ColorTemperature",
                                  "ColorOffset", "ColorOffsetRGB", "Gamma", "Gain", "GainRGB", "VideoCurve",
                                  "ColorMatrix", "ColorMatrixAdaptive", "ColorMatrixAdaptiveGainOffs",
                                  "HighlightDesaturation", "BayerColorBalance", "SaturationMatrix", "ColorOrder"}));
    EXPECT_EQ(refusedDefaults(*plugin), std::vector<std::string>());
    EXPECT_EQ(plugin->find("SaturationMatrix")->labels, (std::vector<std::string>{"Colors", "Matrix"}));
    EXPECT_EQ(plugin->find("Gain")->labels, std::vector<std::string>{"Colors"});
    // A parameter may be declared without a default, so code that reads defaultText has to expect
    // none.
    EXPECT_FALSE(plugin->find("ColorMatrixAdaptive")->findParameter("underscan")->defaultText);
    EXPECT_EQ(plugin->find("GainRGB")->findParameter("gainR")->name, "setGainR");
}

}

/*
 * Checks the debayering node, which turns a mosaic of one plane into a picture with a plane per
 * colour. Fixed checksums pin the results of the methods, and plain, slow forms of the same
 * arithmetic give the expected pictures for the fast ones across bit depths, settings and numbers
 * of threads. Flat mosaics and flat colours show what happens at the edges, where no reference is
 * needed because the right answer is known. The remaining tests cover refusals, logs, defaults and
 * what a running node keeps or makes anew between frames.
 */
#include "nodes/debayer/Debayering.h"

#include "PlainKernels.h"
#include "nodes/debayer/qen/QenWeights.h"
#include "support/LogCapture.h"
#include "support/OperationRunner.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova
{
using namespace test;
namespace
{

using Crcs = std::vector<std::uint32_t>;
using Messages = std::vector<std::pair<const char*, boost::any>>;

// Works on a new node each time, so no setting carries over from one call to the next. Messages
// must be handled even if their value is unusable, and the fault then appears as an exception from
// the run.
Image run(const char* method, const Messages& messages, const Image& mosaic, int threads = 1)
{
    OperationRunner<Debayering> runner(threads);
    EXPECT_EQ(runner.send("DebayerMethod", std::string(method)).returnType, MsgReturnType::MsgHandled);
    for (const auto& [name, value] : messages)
        EXPECT_EQ(runner.send(name, value).returnType, MsgReturnType::MsgHandled) << name;
    return runner.run(mosaic);
}

// Gives the text of the error, which is empty when the run succeeds.
std::string failure(const char* method, const Messages& messages, const Image& mosaic)
{
    return asResult([&] { run(method, messages, mosaic); }).message();
}

int countIn(const LogCapture& log, const std::string& wanted)
{
    const std::string text = log.text();
    int count = 0;
    // Goes on one character behind the last find, so overlapping occurrences count as well.
    for (std::size_t at = text.find(wanted); at != std::string::npos; at = text.find(wanted, at + 1))
        ++count;
    return count;
}

// A factor of 1 keeps the reference codes as they are and 16 moves them up by four bits for the
// methods fed with 16-bit samples. A factor of 0 gives a mosaic of zeros, which one test uses as
// its expectation.
Image referenceMosaic(int factor, int rows = 40, int cols = 48)
{
    return makeImage(1, rows, cols, [=](int, int y, int x) { return factor * referenceCode(y, x); });
}

/// Noise with hard edges in it, so that all branches of the methods are taken.
Image testMosaic(int bitDepth)
{
    const Image noise = noiseImage(1, 44, 70);
    return makeImage(1, 44, 70, [&](int, int y, int x) {
        // Cuts the 16-bit noise down to the wanted depth. With 12 bits a sample of 40000 becomes
        // 40000 >> 4 = 2500.
        const int sample = noise.plane(0).rowAddress(y)[x] >> (16 - bitDepth);
        // The first 20 columns are divided by eight, and diagonal stripes, 9 wide out of 23, by
        // two. A sample of 2500 becomes 312 on the left and 1250 in a stripe, which gives both
        // upright and slanted edges.
        return x < 20 ? sample >> 3 : (x + y) % 23 < 9 ? sample >> 1 : sample;
    });
}

// Mirrors four samples outwards, runs the plain kernel and cuts the four off again. The picture
// keeps the size of the mosaic, and what the kernel does at its own edges falls away.
Image qenHwWithBorder(const Image& mosaic, const PlainQen& settings)
{
    return withoutBorder(plainQenHw(withMirroredBorder(mosaic, 4), settings), 4);
}
// The same for the other kernel, so that both can be compared with the node up to the last row and
// column.
Image qen3WithBorder(const Image& mosaic, const PlainQen& settings)
{
    return withoutBorder(plainQen3(withMirroredBorder(mosaic, 4), settings), 4);
}

}

// The plain kernels supply the expected pictures further down, so they are pinned first. They run
// without a mirrored border here.
TEST(Debayering, PlainQenKernelsGiveTheReferencePictures)
{
    const Image mosaic = referenceMosaic(1);
    EXPECT_EQ(crcsOf(plainQenHw(mosaic, qenHwDefaults)), (Crcs{0x947a6479, 0xc69303e8, 0xc784ce55}));
    EXPECT_EQ(crcsOf(plainQen3(mosaic, qen3Defaults)), (Crcs{0x2305545d, 0x23fb028b, 0x0275106f}));
}

TEST(Debayering, GivesTheReferencePictures)
{
    const Messages gains{{"setColorBalanceRed", 1.5}, {"setColorBalanceBlue", 2.0}, {"setImageDataOffsetValue", 256}};
    const Messages bits16{{"ImageBitDepth", 16}};
    // The checksums must not depend on how the picture is divided. 40 rows cannot be split evenly
    // among 7 threads.
    for (const int threads : {1, 7}) {
        EXPECT_EQ(crcsOf(run("Zarn1", {}, referenceMosaic(1), threads)), (Crcs{0xe9ee02ec, 0xf6a7c60a, 0x8f63f0b5}));
        // The codes are multiplied by 16, so the depth has to be declared as 16.
        EXPECT_EQ(crcsOf(run("Linear-SM", bits16, referenceMosaic(16), threads)),
                  (Crcs{0x65d7f084, 0x44cd3e8f, 0x11f1591f}));
        EXPECT_EQ(crcsOf(run("Bilinear", gains, referenceMosaic(1), threads)),
                  (Crcs{0xcbd81574, 0xd0ed33ac, 0x0208b9e8}));
    }
}

TEST(Debayering, GivesTheReferencePicturesOfTheRarerMethods)
{
    struct Case
    {
        const char* method;
        // The factor for referenceMosaic, that is, the scale of the samples the method is fed
        // with.
        int factor;
        Crcs crcs;
    };
    // Each method gets the threshold and the weight, whether it uses them or not, which keeps one
    // call for all of them. 46 rows leave a rest with 3 and with 7 threads.
    for (const Case& c : {
             Case{"NearestRelFast", 1, {0xbe8fe550, 0xda385842, 0xa55a1c1b}},
             Case{"NearestRel-12bit-orig", 1, {0x5f1b181e, 0x2269a203, 0x2172e71f}},
             Case{"Separate", 1, {0xecead83f, 0x436c5b3d, 0xffd59c48}},
             Case{"PQX-KOVA-1A", 16, {0x894ea4a8, 0xf989100c, 0x941bf602}},
             Case{"PQX-KOVA-1B", 16, {0x94da999c, 0x205ba82f, 0x56095d6d}},
             Case{"PQX-KOVA-mix-1A", 1, {0xa167781b, 0x6f18cf0f, 0x25e8b649}},
             Case{"PQX-KOVA-mix-1C", 1, {0xf128d68a, 0x69d2dc7d, 0x196603f1}},
             Case{"PQX-KOVA-sharp", 16, {0x0c9d1c40, 0x0edc8d82, 0xb5a86b42}},
             Case{"PQX-KOVA-hw", 16, {0x2567bbbc, 0xf6b893f2, 0x0ee03bb1}},
             Case{"QEN-3-SREF", 1, {0x0fdf58fc, 0xc3ed9131, 0xf5e0563b}},
             Case{"QEN-HW-SREF", 1, {0x327df089, 0x2f176617, 0x1e7d169b}},
             Case{"HighSpeedA", 1, {0xd28edd44, 0x5e804cf1, 0x6b32febe}},
             Case{"VerySimple", 1, {0x72fc44a0, 0xc5f66e35, 0x8c09b86b}},
         })
        for (const int threads : {1, 3, 7})
            EXPECT_EQ(crcsOf(run(c.method, {{"threshold", 20000}, {"setWeightRedGreen", 0.25}},
                                 referenceMosaic(c.factor, 46, 52), threads)),
                      c.crcs)
                << c.method << " on " << threads << " threads";
}

TEST(Debayering, FastFormsEqualThePlainOnes)
{
    // One fast method with its messages, next to the plain function that must give the same
    // picture. ImageBitDepth is not among the messages, as it is added for all cases before they
    // run.
    struct Case
    {
        const char* method;
        int bitDepth;
        Messages messages;
        std::function<Image(const Image&)> plain;
    };
    std::vector<Case> cases{
        {"QEN-HW-SM", 12, {}, [](const Image& m) { return qenHwWithBorder(m, qenHwDefaults); }},
        {"QEN-HW",
         16,
         {{"setQenHwDarkAreaThresholdGBit", 16},
          {"setQenHwHighPassShift_RB_G_RG", 1},
          {"setQenHwHighPassShift_G_RB_G", 1},
          {"setQenHwHighPassShift_G_RB_RB", 2}},
         [](const Image& m) {
             // The values stand by position: first the bit depth, third the dark area threshold
             // for G and at the end four shifts. The message for G_RB_RB sets the last two of
             // them, which is why 2 appears twice.
             return qenHwWithBorder(m, {16, 0, 16, 0, 1, 1, 2, 2});
         }},
        {"QEN-3", 12, {}, [](const Image& m) { return qen3WithBorder(m, qen3Defaults); }},
        {"QEN-3-SM",
         16,
         {{"setQen3DarkAreaThresholdRBBit", 0},
          {"setQen3DarkAreaThresholdGBit", 15},
          {"setQen3HighPassShift_G_R_B", 1},
          {"setQen3HighPassShift_G_B_R", 3}},
         [](const Image& m) {
             // The thresholds stand in the order G, RB, so 15 comes before 0, the reverse of the
             // messages above.
             return qen3WithBorder(m, {16, 0, 15, 0, 3, 1, 1, 3});
         }},
        {"NearestRel", 16, {{"threshold", 60000}}, [](const Image& m) { return plainNearestRel(m, 60000); }},
        {"NearestRel-12bit-orig", 16, {}, [](const Image& m) { return plainNearestRel(m, 2048, 4095); }},
        {"NearestRelFast", 16, {}, [](const Image& m) { return plainNearestRel(m, 2048, 65535, true); }},
        {"NearestRelFast",
         16,
         {{"borderhandling", true}},
         [](const Image& m) { return withoutBorder(plainNearestRel(withMirroredBorder(m, 4), 2048, 65535, true), 4); }},
        {"Zarn1", 16, {{"threshold", 9000}}, [](const Image& m) { return plainZarn1(m, 9000); }},
        {"Zarn1",
         16,
         {{"borderhandling", true}},
         [](const Image& m) { return withoutBorder(plainZarn1(withMirroredBorder(m, 4), 2048), 4); }},
        {"Linear", 16, {}, plainLinear},
        {"PQX-KOVA-mix-1B", 16, {{"threshold", 20000}}, [](const Image& m) { return plainPqxMix(m, 20000); }},
    };
    // On both sides of what 16-bit lanes can hold.
    for (const auto& [darkBits, shift] : {std::pair(0, 1), {1, 2}, {14, 1}, {15, 1}, {12, 15}, {12, 16}})
        cases.push_back({"QEN-HW",
                         12,
                         {{"setQenHwDarkAreaThresholdGBit", darkBits},
                          {"setQenHwHighPassShift_RB_G_RG", shift},
                          {"setQenHwHighPassShift_G_RB_G", shift},
                          {"setQenHwHighPassShift_G_RB_RB", shift}},
                         [settings = PlainQen{12, 0, darkBits, 0, shift, shift, shift, shift}](const Image& m) {
                             // The settings were built in the capture, as a copy. The function is
                             // called only after the loop has ended, when darkBits and shift no
                             // longer exist.
                             return qenHwWithBorder(m, settings);
                         }});
    // Four resolutions at two depths for two methods add 16 cases.
    for (const int resolution : {4, 5, 6, 15})
        for (const int bitDepth : {12, 16}) {
            cases.push_back({"QEN-HW", bitDepth, {{"setQenHwWeightMatrixSize", resolution}}, [=](const Image& m) {
                                 // Starts from the defaults and changes just what the messages
                                 // change, so the other settings of the node are checked against
                                 // the defaults of the plain kernel too.
                                 PlainQen settings = qenHwDefaults;
                                 settings.bitDepth = bitDepth;
                                 settings.resolution = resolution;
                                 return qenHwWithBorder(m, settings);
                             }});
            cases.push_back({"QEN-3", bitDepth, {{"setQen3WeightMatrixSize", resolution}}, [=](const Image& m) {
                                 // QEN-3 has its own defaults and its own message for the
                                 // resolution.
                                 PlainQen settings = qen3Defaults;
                                 settings.bitDepth = bitDepth;
                                 settings.resolution = resolution;
                                 return qen3WithBorder(m, settings);
                             }});
        }
    // The smallest and largest numbers of taps stand next to others between them. The two
    // sharpness values differ, so mixing up G and RB would show.
    for (const int taps : {4, 6, 14, 16})
        cases.push_back({"HighSpeedA",
                         16,
                         {{"setDebayerHighSpeedTabs", taps},
                          {"setDebayerHighSpeedSharpnessG", 1.5},
                          {"setDebayerHighSpeedSharpnessRB", 2.0}},
                         [=](const Image& m) { return plainHighSpeed(m, HighSpeedFilters(taps, 1.5, 2.0)); }});
    for (Case& c : cases) {
        // The mosaic fills the range of the depth that is declared to the node, so clipping and
        // overshoot at white take part in the comparison.
        const Image mosaic = testMosaic(c.bitDepth);
        // The plain form runs once per case, and each number of threads is compared with that one
        // result.
        const Crcs expected = crcsOf(c.plain(mosaic));
        // Changes the case itself, which is why the loop takes it by a reference that is not
        // const.
        c.messages.emplace_back("ImageBitDepth", c.bitDepth);
        for (const int threads : {1, 3, 7})
            EXPECT_EQ(crcsOf(run(c.method, c.messages, mosaic, threads)), expected)
                << c.method << " with " << c.bitDepth << " bits on " << threads << " threads";
    }
}

TEST(Debayering, FlatMosaicsStayFlatToTheEdge)
{
    // Eight rows on seven threads leave hardly more than a row for each, so nearly all rows lie at
    // the edge of a stripe or of the picture.
    for (const char* method : {"Zarn1", "NearestRel", "PQX-KOVA-mix-1B", "QEN-3", "QEN-HW-SM", "Linear-SM"})
        for (const int sample : {0, 200, 20000, 65535}) {
            const Image picture =
                run(method, {{"ImageBitDepth", 16}}, makeImage(1, 8, 6, [=](int, int, int) { return sample; }), 7);
            // This method may miss the sample by up to 3, so its own value inside the picture is
            // the measure for all other places. The other methods must give the sample exactly.
            const int expected = method == std::string("PQX-KOVA-mix-1B") ? picture.plane(0).rowAddress(3)[3] : sample;
            EXPECT_NEAR(expected, sample, 3);
            for (int plane = 0; plane < 3; ++plane)
                for (int y = 0; y < 8; ++y)
                    for (int x = 0; x < 6; ++x)
                        ASSERT_EQ(picture.plane(plane).rowAddress(y)[x], expected)
                            << method << " at " << plane << ", " << y << ", " << x;
        }
}

// Each colour has one value all over the mosaic, so a correct method must give the three values
// back everywhere, whatever its interpolation does at the edge.
TEST(Debayering, FlatColorsComeBackToTheEdge)
{
    for (const std::string& method : DebayerMethod::offeredNames()) {
        // These names are offered but cannot be run like the others: "default" and "Split" are
        // refused when sent, and "Zarn1-SM" fails when processing.
        if (method == "default" || method == "Split" || method == "Zarn1-SM")
            continue;
        // The second colour is pure green, the hardest case for a method that guesses one colour
        // from differences to another. The larger size has room for places that no edge rule
        // touches.
        for (const auto& color : {std::vector{4000, 1000, 2500}, std::vector{0, 4000, 0}})
            for (const auto& [rows, cols] : {std::pair(8, 6), std::pair(26, 22)}) {
                const Image mosaic = makeImage(1, rows, cols, [&](int, int y, int x) {
                    // Green stands where row and column add up to an even number, red in the rest
                    // of the even rows and blue in the rest of the odd ones. The top left corner
                    // therefore reads green, red and below it blue, green.
                    return color[(y + x) % 2 == 0 ? 1 : y % 2 == 0 ? 0 : 2];
                });
                const Image picture = run(method.c_str(), {{"ImageBitDepth", 16}}, mosaic, 3);
                // The loops use the size of the picture and not of the mosaic, because some
                // methods give half the size. HighSpeedA may be off by 2 and the others not at
                // all.
                for (int plane = 0; plane < 3; ++plane)
                    for (int y = 0; y < picture.rows(); ++y)
                        for (int x = 0; x < picture.cols(); ++x)
                            ASSERT_NEAR(picture.plane(plane).rowAddress(y)[x], color[std::size_t(plane)],
                                        method == "HighSpeedA" ? 2 : 0)
                                << method << " at " << plane << ", " << y << ", " << x;
            }
    }
}

// Zero threads is an error for Zarn1, as shown further down, but these methods must give the same
// picture as with the default number.
TEST(Debayering, SomeMethodsNeedNoThreads)
{
    const Image mosaic = referenceMosaic(1);
    for (const char* method : {"HighSpeedA", "PQX-KOVA-hw", "QEN-3-SREF"})
        EXPECT_EQ(crcsOf(run(method, {{"maxCpuThreads", 0}}, mosaic)), crcsOf(run(method, {}, mosaic))) << method;
}

TEST(Debayering, BilinearBalancesTheMeanOfTheGreensAroundBlack)
{
    // Row 0 holds the green 1000 and row 1 the green 1201. Their odd sum makes the mean end in a
    // half, which shows whether it is rounded too early.
    const Image mosaic = makeImage(1, 2, 2, [](int, int y, int) { return y == 0 ? 1000 : 1201; });
    const Messages balance{{"ImageBitDepth", 16}, {"setColorBalanceGreen", 1.5}, {"setImageDataOffsetValue", 256}};
    // The exact value is 1522.75. A mean cut to 1100 before the gain would end at 1522.
    EXPECT_EQ(run("Bilinear", balance, mosaic).plane(1).rowAddress(0)[0], 1523); // 1.5 * (1100.5 - 256) + 256
}

TEST(Debayering, SeparateWeighsTheTwoGreens)
{
    // With three threads, stripes of the output start at rows 8 and 16.
    const Image mosaic = makeImage(1, 51, 3, [](int, int y, int) { return y % 2 == 0 ? 1000 : 3001; });
    struct Case
    {
        // The share of the green from the even mosaic rows. The other green gets the rest, so 1.0
        // gives 1000 and 0.0 gives 3001.
        double weight;
        // When set, the two greens change places from one output row to the next.
        bool alternates;
        int evenRows;
        int oddRows;
    };
    // A weight of 0.5 gives 2000, as the mean of 2000.5 is cut. With alternation, 0.0 gives 1000
    // in even rows and 3001 in odd ones, and 1.0 the reverse.
    for (const Case& c : {Case{1.0, false, 1000, 1000}, Case{0.0, false, 3001, 3001}, Case{0.5, true, 2000, 2000},
                          Case{0.0, true, 1000, 3001}, Case{1.0, true, 3001, 1000}})
    {
        const Image picture = run(
            "Separate",
            {{"ImageBitDepth", 16}, {"setWeightRedGreen", c.weight}, {"setAlternatingWeightRedGreen", c.alternates}},
            mosaic, 3);
        // The text names planes, columns and rows in this order. 51 rows and 3 columns are halved
        // and rounded down to 25 and 1.
        ASSERT_EQ(picture.sizeText(), "[3][1][25]");
        for (int y = 0; y < picture.rows(); ++y)
            ASSERT_EQ(picture.plane(1).rowAddress(y)[0], y % 2 == 0 ? c.evenRows : c.oddRows) << c.weight << ", " << y;
    }
}

TEST(Debayering, QenReferenceTakesTheTablesOfItsDepth)
{
    // Without dark areas QEN-HW has the same arithmetic, and only other edges.
    struct Case
    {
        int bitDepth;
        int resolution;
        // The depth and resolution of the weight table that should be in use for the two values
        // sent. Depths of 10 and 14 take the next larger table, a resolution of -1 takes 5, and 8
        // or 1000 end at 15.
        int tableDepth;
        int tableResolution;
    };
    for (const Case& c :
         {Case{10, 4, 12, 4}, Case{12, -1, 12, 5}, Case{14, 6, 16, 6}, Case{16, 8, 16, 15}, Case{16, 1000, 16, 15}})
    {
        // Samples for a declared depth of 14 have 13 bits and stay below 8192, while the method
        // clips only above 16383.
        const Image mosaic = testMosaic(c.bitDepth - 1); // leaves room for overshoot
        // Two samples are cut from each side of both pictures, because the two forms treat their
        // edges differently.
        const Image plain = withoutBorder(plainQenHw(mosaic, {c.tableDepth, c.tableResolution, 0, 0, 3, 2, 3, 3}), 2);
        const Image picture = withoutBorder(
            run("QEN-HW-SREF", {{"ImageBitDepth", c.bitDepth}, {"setQenHwWeightMatrixSize", c.resolution}}, mosaic), 2);
        // Just the green plane is compared.
        EXPECT_EQ(crcOf(picture.plane(1)), crcOf(plain.plane(1))) << c.bitDepth << ", " << c.resolution;
    }
}

TEST(Debayering, TellsTheResolutionOfQenMethodsOnly)
{
    OperationRunner<Debayering> runner;
    // Asks right after the method was sent, without processing a frame, so the answer must follow
    // from the settings alone.
    const auto resolutionOf = [&](const char* method) {
        runner.send("DebayerMethod", std::string(method));
        return runner.node().operation().getQenWeightMatrixSize();
    };
    // The same -1 for both families, yet the answers below differ: 0 for QEN-3-SREF and 5 for
    // QEN-HW-SM.
    runner.send("setQen3WeightMatrixSize", -1);
    runner.send("setQenHwWeightMatrixSize", -1);
    EXPECT_EQ(resolutionOf("QEN-3-SREF"), 0);
    EXPECT_EQ(resolutionOf("QEN-HW-SM"), 5);
    // Other methods have no such resolution, and asking for it throws instead of returning some
    // number.
    EXPECT_EQ(asResult([&] { resolutionOf("Bilinear"); }).message(),
              "DebayerNodeBase::getQenWeightMatrixSize : debayer method 4 is not an QEN debayer");
}

TEST(Debayering, DesignsFiltersAnewAfterAChange)
{
    const Image mosaic = testMosaic(16);
    OperationRunner<Debayering> runner;
    runner.send("DebayerMethod", std::string("HighSpeedA"));
    runner.send("ImageBitDepth", 16);
    runner.run(mosaic);
    runner.send("setDebayerHighSpeedSharpnessG", 9.0);
    EXPECT_THROW(runner.run(mosaic), ErrorValue);
    // The second frame must fail as well. A design that failed must not count as done, or the node
    // would go on with the filters for the old sharpness.
    EXPECT_THROW(runner.run(mosaic), ErrorValue);
    // With 10 taps a sharpness of 9.0 can be reached, so a change of another message is enough to
    // mend the node.
    runner.send("setDebayerHighSpeedTabs", 10);
    // The sharpness for RB was not sent and is 1.0 in the expected filters.
    EXPECT_EQ(crcsOf(runner.run(mosaic)), crcsOf(plainHighSpeed(mosaic, HighSpeedFilters(10, 9.0, 1.0))));
}

TEST(Debayering, CountsWhatExceedsTheDeclaredRangeAsWhite)
{
    // 5000 is more than 12 bits hold and less than 14 bits do.
    const Image mosaic = makeImage(1, 8, 6, [](int, int, int) { return 5000; });
    // Clipped to 4095 and scaled to 16 bits: 4095 * 16 = 65520. With 14 bits nothing is clipped,
    // and the next line gets 5000 * 4 = 20000.
    EXPECT_EQ(run("Zarn1", {{"ImageBitDepth", 12}}, mosaic).plane(1).rowAddress(3)[2], 65520);
    EXPECT_EQ(run("Zarn1", {{"ImageBitDepth", 14}}, mosaic).plane(1).rowAddress(3)[2], 20000);
    // QEN-HW keeps the scale of its input, so white stays 4095 here, and 1023 with 10 bits in the
    // next line.
    EXPECT_EQ(run("QEN-HW", {{"ImageBitDepth", 12}}, mosaic).plane(1).rowAddress(3)[2], 4095);
    EXPECT_EQ(run("QEN-3-SREF", {{"ImageBitDepth", 10}}, mosaic).plane(1).rowAddress(3)[2], 1023);
    // No depth is sent, and the result is again 4095 * 16, so 12 bits are the default.
    EXPECT_EQ(run("HighSpeedA", {{"setDebayerHighSpeedTabs", 4}}, mosaic).plane(0).rowAddress(0)[0], 65520);
    // This method clips at 4095 even when 14 bits are declared, and then scales by 4 to 16380.
    EXPECT_EQ(run("NearestRel-12bit-orig", {{"ImageBitDepth", 14}}, mosaic).plane(0).rowAddress(3)[2], 16380);
    // The depth has no influence on this method: a senseless value is accepted and the sample
    // passes unchanged.
    EXPECT_EQ(run("PQX-KOVA-hw", {{"ImageBitDepth", -7}}, mosaic).plane(1).rowAddress(3)[2], 5000);
    // Clipping must not write into the caller's mosaic.
    EXPECT_EQ(mosaic.plane(0).rowAddress(3)[2], 5000);
}

TEST(Debayering, OutputHasTheSizeOfTheMethod)
{
    const Image odd = makeImage(1, 21, 31, [](int, int, int) { return 0; });
    // This method makes one pixel of each 2 by 2 block. 31 columns and 21 rows give 15 and 10, and
    // the odd column and row are dropped.
    EXPECT_EQ(run("Bilinear", {}, odd).sizeText(), "[3][15][10]");
}

TEST(Debayering, ThePlaneOfDirectionsHoldsZeros)
{
    OperationRunner<Debayering> runner;
    // Asks for a fourth plane behind the three colours.
    runner.send("setDirDec", true);
    // A reference to the runner's own output and not a copy, because the noise below has to get
    // into the memory that the next frame is written to.
    Image& output = runner.run(referenceMosaic(1));
    ASSERT_EQ(output.sizeText(), "[4][48][40]");
    // Fresh memory may hold zeros by itself; the next frame goes into the same.
    matcopy(output.plane(3), noiseImage(1, 40, 48).plane(0));
    // A mosaic of the factor 0 is all zeros and has the size of the plane, so the two checksums
    // can be compared.
    EXPECT_EQ(crcOf(runner.run(referenceMosaic(1)).plane(3)), crcOf(referenceMosaic(0).plane(0)));
}

// Most settings are accepted when sent and refused by the run, as only there the method and the
// other settings are known together.
TEST(Debayering, RefusesWhatItCannotDo)
{
    const Image mosaic = referenceMosaic(1);
    struct Case
    {
        const char* method;
        Messages messages;
        const char* text;
    };
    for (const Case& c : {
             Case{"Zarn1", {{"maxCpuThreads", 0}}, "Invalid number of threads 0"},
             Case{"Zarn1-SM", {}, "internal error: invalid value 22 of debayer method"},
             Case{"HighSpeedA", {{"setDebayerHighSpeedSharpnessG", 8.5}}, "invalid HighSpeedA sharpness 8.5"},
             Case{"HighSpeedA", {{"setDebayerHighSpeedSharpnessRB", std::nan("")}}, "invalid HighSpeedA sharpness"},
             Case{"Separate", {{"setWeightRedGreen", 1.5}}, "invalid value 1.500000 of weight of red/green pixels"},
             Case{"Separate", {{"setWeightRedGreen", std::nan("")}}, "of weight of red/green pixels"},
             Case{"Separate",
                  {{"setWeightRedGreen", 0.3}, {"setAlternatingWeightRedGreen", true}},
                  "arbitrary alternating"},
             Case{"QEN-3-SREF",
                  {{"setQen3WeightMatrixSize", 7}},
                  "QenV3 Init Error\n  - Unsupported weight matrix dimension 128"},
             Case{"QEN-HW-SREF", {{"ImageBitDepth", 17}}, "QenHardware Init Error\n  - unsupported bit depth 17"},
             Case{"Zarn1", {{"ImageBitDepth", 10}}, "unsupported bit depth 10. Must be 12,14 or 16"},
             Case{"QEN-3", {{"ImageBitDepth", 14}}, "unsupported bit depth 14. Must be 12 or 16 for the QEN algorithm"},
             Case{"QEN-3", {{"setQen3WeightMatrixSize", 7}}, "unsupported QEN weight matrix resolution of 7 bit"},
             Case{"QEN-HW", {{"setQenHwHighPassShift_G_RB_G", 0}}, "invalid QEN high-pass shift 0"},
             Case{"QEN-HW", {{"setQenHwDarkAreaThresholdGBit", 31}}, "invalid QEN dark area threshold of 31 bit"},
         })
    {
        OperationRunner<Debayering> runner;
        runner.send("DebayerMethod", std::string("Bilinear"));
        // A successful frame first, of another size than the mosaic used below, so that any touch
        // of the output by the failing run would show.
        const Image& output = runner.run(testMosaic(12));
        const Crcs lastPicture = crcsOf(output);
        runner.send("DebayerMethod", std::string(c.method));
        for (const auto& [name, value] : c.messages)
            runner.send(name, value);
        // A run that succeeds fails here too, since its message does not hold the expected text.
        EXPECT_NE(asResult([&] { runner.run(mosaic); }).message().find(c.text), std::string::npos) << c.text;
        // The refusal must come before the output is changed: the last good picture stays as it
        // was.
        EXPECT_EQ(crcsOf(output), lastPicture) << c.text;
    }
    // An odd number of rows, an odd number of columns, too few rows and too few columns. A mosaic
    // of 8 by 6 works with the same method in FlatMosaicsStayFlatToTheEdge.
    for (const auto& [rows, cols] : {std::pair(9, 8), std::pair(8, 7), std::pair(6, 8), std::pair(8, 4)})
        EXPECT_NE(failure("Linear-SM", {}, makeImage(1, rows, cols, [](int, int, int) { return 0; })), "");

    OperationRunner<Debayering> runner;
    // Unlike the values above, an unknown name is refused at once when it is sent. Case matters,
    // as "QEN-3" is a method and "qen-3" is not.
    for (const char* method : {"qen-3", "default", "Split", ""})
        EXPECT_EQ(runner.send("DebayerMethod", std::string(method)).returnType, MsgReturnType::MsgInvalid) << method;
    EXPECT_EQ(runner.send("setPqxInputDomain", std::string("lin12")).returnType, MsgReturnType::MsgInvalid);
}

TEST(Debayering, AcceptsTheDefaultsOfAllParameters)
{
    OperationRunner<Debayering> runner;
    const std::vector<NodeMessageDefinition> definitions = Debayering::parameters().definitions();
    // A new parameter has to be counted here.
    EXPECT_EQ(definitions.size(), 40U);
    for (const NodeMessageDefinition& definition : definitions) {
        // Each definition must have a default text, since it is read without a check.
        const MessageResult result =
            runner.send(definition.name, valueFromText(definition.type, *definition.defaultText));
        EXPECT_EQ(result.returnType, MsgReturnType::MsgHandled) << definition.name;
        // Sending a default to a new node must change nothing. Otherwise the declared default and
        // the initial value of the node have drifted apart.
        EXPECT_FALSE(result.stateChanged) << definition.name;
    }
    // The same checksum that Zarn1 gives in GivesTheReferencePictures, so the defaults lead to
    // that method.
    EXPECT_EQ(crcsOf(runner.run(referenceMosaic(1))).front(), 0xe9ee02ec);
}

TEST(Debayering, LogsSettingsAndRefusals)
{
    LogCapture log;
    // Three threads, so that an error that each stripe runs into could be logged up to three
    // times.
    OperationRunner<Debayering> runner(3);
    runner.send("threshold", 2048);
    runner.send("borderhandling", true);
    runner.run(referenceMosaic(1));
    EXPECT_EQ(countIn(log, "*** Directional Reconstruction Threshold 2048"), 1);
    EXPECT_EQ(countIn(log, "*** BorderHandling 1"), 1);

    runner.send("DebayerMethod", std::string("QEN-3"));
    runner.send("ImageBitDepth", 14);
    EXPECT_THROW(runner.run(referenceMosaic(1)), ErrorValue);
    // The refusal is written once for the whole frame, however many stripes it has.
    EXPECT_EQ(countIn(log, "QenParallelProcessor::processStripe got error: unsupported bit depth 14"), 1);
    // The capture covers both frames, and the line must stand in it once.
    EXPECT_EQ(countIn(log, "process: Using special border handling."), 1);
}

TEST(Debayering, OnlyLogsAFileOrMatrixThatItCannotRead)
{
    LogCapture log;
    OperationRunner<Debayering> runner;
    // The second round sends the same texts again. They are still handled, but no longer count as
    // a change.
    for (const bool isNew : {true, false})
        for (const auto& [name, text] : {std::pair("LUTFile", "no such file"), std::pair("PostLUTMatrix", "2 3")}) {
            // Neither value can be used: the file does not exist, and two numbers do not make a
            // matrix. The node still takes both and says so in the log only.
            const MessageResult result = runner.send(name, std::string(text));
            EXPECT_EQ(result.returnType, MsgReturnType::MsgHandled);
            EXPECT_EQ(result.stateChanged, isNew);
        }
    // Nine numbers make a complete matrix. No failure is added for it, as the counts below show.
    runner.send("PreLUTMatrix", std::string("1 0 0 0 1 0 0 0 1"));
    // The repeated text is not tried a second time, so the failure is logged once.
    EXPECT_EQ(countIn(log, "LoadLUT failed."), 1);
    EXPECT_EQ(countIn(log, "SetMatrix failed."), 1);
    // The setting itself is logged for each message, whether it changes anything or not, which
    // gives 2 for the two rounds.
    EXPECT_EQ(countIn(log, "*** LUTFileName no such file"), 2);
    EXPECT_EQ(countIn(log, "*** PostLUTMatrix"), 2);
    EXPECT_EQ(countIn(log, "*** PreLUTMatrix"), 0);
}

// Pins the start of one row of the weight tables for both depths. The tables differ only slightly,
// 30336 against 30329 in the first place, so a mix-up of the depths would be hard to see in a
// picture.
TEST(QenWeights, FollowTheirRule)
{
    // A resolution of 4 bits means rows of 2^4 = 16 entries, so the offset of 16 leads to the
    // second row. In its second place, where row and column are equal, the weight is 16384 for
    // both depths.
    const std::uint16_t* row = qenWeights(16, 4) + 16;
    EXPECT_EQ(std::vector<int>(row, row + 6), (std::vector<int>{30336, 16384, 6322, 2663, 1309, 729}));
    row = qenWeights(12, 4) + 16;
    EXPECT_EQ(std::vector<int>(row, row + 6), (std::vector<int>{30329, 16384, 6328, 2667, 1312, 731}));
}

}

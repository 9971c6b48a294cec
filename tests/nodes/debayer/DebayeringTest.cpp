#include "nodes/debayer/Debayering.h"

#include "PlainKernels.h"
#include "nodes/debayer/PqxLogTables.h"
#include "nodes/debayer/QenWeights.h"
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

Image run(const char* method, const Messages& messages, const Image& mosaic, int threads = 1)
{
    OperationRunner<Debayering> runner(threads);
    EXPECT_EQ(runner.send("DebayerMethod", std::string(method)).returnType, MsgReturnType::MsgHandled);
    for (const auto& [name, value] : messages)
        EXPECT_EQ(runner.send(name, value).returnType, MsgReturnType::MsgHandled) << name;
    return runner.run(mosaic);
}

std::string failure(const char* method, const Messages& messages, const Image& mosaic)
{
    return asResult([&] { run(method, messages, mosaic); }).message();
}

Image referenceMosaic(int factor)
{
    return makeImage(1, 40, 48, [=](int, int y, int x) { return factor * referenceCode(y, x); });
}

/// Noise with hard edges in it, so that all branches of the methods are taken.
Image testMosaic(int bitDepth)
{
    const Image noise = noiseImage(1, 44, 70);
    return makeImage(1, 44, 70, [&](int, int y, int x) {
        const int sample = noise.plane(0).rowAddress(y)[x] >> (16 - bitDepth);
        return x < 20 ? sample >> 3 : (x + y) % 23 < 9 ? sample >> 1 : sample;
    });
}

Image qenHwWithBorder(const Image& mosaic, const PlainQen& settings)
{
    return withoutBorder(plainQenHw(withMirroredBorder(mosaic, 4), settings), 4);
}
Image qen3WithBorder(const Image& mosaic, const PlainQen& settings)
{
    return withoutBorder(plainQen3(withMirroredBorder(mosaic, 4), settings), 4);
}

}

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
    for (const int threads : {1, 7}) {
        EXPECT_EQ(crcsOf(run("Zarn1", {}, referenceMosaic(1), threads)), (Crcs{0xe9ee02ec, 0xf6a7c60a, 0x8f63f0b5}));
        EXPECT_EQ(crcsOf(run("Linear-SM", bits16, referenceMosaic(16), threads)),
                  (Crcs{0x65d7f084, 0x44cd3e8f, 0x11f1591f}));
        EXPECT_EQ(crcsOf(run("Bilinear", gains, referenceMosaic(1), threads)),
                  (Crcs{0xcbd81574, 0xd0ed33ac, 0x0208b9e8}));
    }
}

TEST(Debayering, FastFormsEqualThePlainOnes)
{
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
             return qen3WithBorder(m, {16, 0, 15, 0, 3, 1, 1, 3});
         }},
        {"NearestRel", 16, {{"threshold", 60000}}, [](const Image& m) { return plainNearestRel(m, 60000); }},
        {"Zarn1", 16, {{"threshold", 9000}}, [](const Image& m) { return plainZarn1(m, 9000); }},
        {"Zarn1",
         16,
         {{"borderhandling", true}},
         [](const Image& m) { return withoutBorder(plainZarn1(withMirroredBorder(m, 4), 2048), 4); }},
        {"Linear", 16, {}, plainLinear},
        {"PQX-KOVA-mix-1B", 16, {{"threshold", 20000}}, [](const Image& m) { return plainPqxMix(m, 20000); }},
    };
    for (const int resolution : {4, 5, 6, 15})
        for (const int bitDepth : {12, 16}) {
            cases.push_back({"QEN-HW", bitDepth, {{"setQenHwWeightMatrixSize", resolution}}, [=](const Image& m) {
                                 PlainQen settings = qenHwDefaults;
                                 settings.bitDepth = bitDepth;
                                 settings.resolution = resolution;
                                 return qenHwWithBorder(m, settings);
                             }});
            cases.push_back({"QEN-3", bitDepth, {{"setQen3WeightMatrixSize", resolution}}, [=](const Image& m) {
                                 PlainQen settings = qen3Defaults;
                                 settings.bitDepth = bitDepth;
                                 settings.resolution = resolution;
                                 return qen3WithBorder(m, settings);
                             }});
        }
    for (Case& c : cases) {
        const Image mosaic = testMosaic(c.bitDepth);
        const Crcs expected = crcsOf(c.plain(mosaic));
        c.messages.emplace_back("ImageBitDepth", c.bitDepth);
        for (const int threads : {1, 3, 7})
            EXPECT_EQ(crcsOf(run(c.method, c.messages, mosaic, threads)), expected)
                << c.method << " with " << c.bitDepth << " bits on " << threads << " threads";
    }
}

TEST(Debayering, FlatMosaicsStayFlatToTheEdge)
{
    for (const char* method : {"Zarn1", "NearestRel", "PQX-KOVA-mix-1B", "QEN-3", "QEN-HW-SM", "Linear-SM"})
        for (const int sample : {0, 200, 20000, 65535}) {
            const Image picture =
                run(method, {{"ImageBitDepth", 16}}, makeImage(1, 8, 6, [=](int, int, int) { return sample; }), 7);
            const int expected = method == std::string("PQX-KOVA-mix-1B") ? picture.plane(0).rowAddress(3)[3] : sample;
            EXPECT_NEAR(expected, sample, 3);
            for (int plane = 0; plane < 3; ++plane)
                for (int y = 0; y < 8; ++y)
                    for (int x = 0; x < 6; ++x)
                        ASSERT_EQ(picture.plane(plane).rowAddress(y)[x], expected)
                            << method << " at " << plane << ", " << y << ", " << x;
        }
}

TEST(Debayering, CountsWhatExceedsTheDeclaredRangeAsWhite)
{
    const Image mosaic = makeImage(1, 8, 6, [](int, int, int) { return 5000; });
    EXPECT_EQ(run("Zarn1", {{"ImageBitDepth", 12}}, mosaic).plane(1).rowAddress(3)[2], 65520);
    EXPECT_EQ(run("Zarn1", {{"ImageBitDepth", 14}}, mosaic).plane(1).rowAddress(3)[2], 20000);
    EXPECT_EQ(run("QEN-HW", {{"ImageBitDepth", 12}}, mosaic).plane(1).rowAddress(3)[2], 4095);
    EXPECT_EQ(mosaic.plane(0).rowAddress(3)[2], 5000);
}

TEST(Debayering, OutputHasTheSizeOfTheMethod)
{
    const Image odd = makeImage(1, 21, 31, [](int, int, int) { return 0; });
    EXPECT_EQ(run("Bilinear", {}, odd).sizeText(), "[3][15][10]");
    EXPECT_EQ(run("NearestRel", {{"setDirDec", true}}, referenceMosaic(1)).sizeText(), "[4][48][40]");
}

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
             Case{"HighSpeedA", {}, "debayer method 'HighSpeedA' is not implemented"},
             Case{"Zarn1", {{"ImageBitDepth", 10}}, "unsupported bit depth 10. Must be 12,14 or 16"},
             Case{"QEN-3", {{"ImageBitDepth", 14}}, "unsupported bit depth 14. Must be 12 or 16 for the QEN algorithm"},
             Case{"QEN-3", {{"setQen3WeightMatrixSize", 7}}, "unsupported QEN weight matrix resolution of 7 bit"},
             Case{"QEN-HW", {{"setQenHwHighPassShift_G_RB_G", 0}}, "invalid QEN high-pass shift 0"},
             Case{"QEN-HW", {{"setQenHwDarkAreaThresholdGBit", 31}}, "invalid QEN dark area threshold of 31 bit"},
         })
        EXPECT_NE(failure(c.method, c.messages, mosaic).find(c.text), std::string::npos) << c.text;
    for (const auto& [rows, cols] : {std::pair(9, 8), std::pair(8, 7), std::pair(6, 8), std::pair(8, 4)})
        EXPECT_NE(failure("Linear-SM", {}, makeImage(1, rows, cols, [](int, int, int) { return 0; })), "");

    OperationRunner<Debayering> runner;
    for (const char* method : {"qen-3", "default", "Split", ""})
        EXPECT_EQ(runner.send("DebayerMethod", std::string(method)).returnType, MsgReturnType::MsgInvalid) << method;
    EXPECT_EQ(runner.send("setPqxInputDomain", std::string("lin12")).returnType, MsgReturnType::MsgInvalid);
}

TEST(Debayering, AcceptsTheDefaultsOfAllParameters)
{
    OperationRunner<Debayering> runner;
    const std::vector<NodeMessageDefinition> definitions = Debayering::parameters().definitions();
    EXPECT_EQ(definitions.size(), 40U);
    for (const NodeMessageDefinition& definition : definitions)
        EXPECT_EQ(runner.send(definition.name, valueFromText(definition.type, *definition.defaultText)).returnType,
                  MsgReturnType::MsgHandled)
            << definition.name;
    EXPECT_EQ(crcsOf(runner.run(referenceMosaic(1))).front(), 0xe9ee02ec);
}

TEST(QenWeights, FollowTheirRule)
{
    const std::uint16_t* row = qenWeights(16, 4) + 16;
    EXPECT_EQ(std::vector<int>(row, row + 6), (std::vector<int>{30336, 16384, 6322, 2663, 1309, 729}));
    row = qenWeights(12, 4) + 16;
    EXPECT_EQ(std::vector<int>(row, row + 6), (std::vector<int>{30329, 16384, 6328, 2667, 1312, 731}));
}

TEST(PqxLogTables, AreInverse)
{
    const PqxLogTables& tables = PqxLogTables::instance();
    EXPECT_EQ(tables.forward[256], 355);
    EXPECT_EQ(tables.forward[1000], 21745);
    EXPECT_EQ(tables.forward[32768], 58531);
    EXPECT_EQ(tables.backward[256], 255);
    EXPECT_EQ(tables.forward[65535], 65535);
    EXPECT_EQ(tables.backward[65535], 65535);
    for (std::size_t sample = 0; sample < 65536; ++sample)
        ASSERT_NEAR(tables.backward[tables.forward[sample]], int(sample), sample < 30000 ? 1 : 3);
}

}

/*
 * Checks the gains for the colours of a Bayer mosaic. A sample's distance from the black level is
 * multiplied, the black level added back and the result clamped to the bit depth. The tests
 * compare this with hand-worked values and with a 64-bit integer formula, then check the mirrored
 * border and the refusals. A runner keeps its settings from one message to the next, so a bad one
 * has to be replaced before the next check.
 */
#include "nodes/color/balance/BayerColorBalance.h"

#include "support/OperationRunner.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

#include <cmath>

namespace Kova
{
using namespace test;

TEST(BayerColorBalance, BalancesAroundTheBlackLevel)
{
    struct Case
    {
        double factor;
        int in;
        int out;
        int blackLevel = 256;
    };
    // (2000 - 256) * 2 + 256 = 3744. The last case comes to about -2147515104, below the range of
    // a 32-bit int, and must still end at 0. A gain that is not a number leaves just the black
    // level.
    for (const Case& c : {Case{2.0, 2000, 3744},
                          {2.0, 3000, 4095},
                          {2.0, 100, 0},
                          {1.0, 255, 255},
                          {40000.0, 257, 4095},
                          {std::nan(""), 2000, 256},
                          {-16383.99, 65535, 0, -65535}})
    {
        OperationRunner<BayerColorBalance> runner;
        runner.send("bayerPattern", std::string("grbg"));
        runner.send("setImageDataOffsetValue", c.blackLevel);
        runner.send("bitDepth", 12);
        for (const char* color : {"setColorBalanceRed", "setColorBalanceGreen", "setColorBalanceBlue"})
            runner.send(color, c.factor);
        const Image output = runner.run(makeImage(1, 3, 5, [&](int, int, int) { return c.in; }));
        for (int x = 0; x < 5; ++x)
            EXPECT_EQ(output.plane(0).rowAddress(2)[x], c.out) << c.factor << " * " << c.in;
    }
}

TEST(BayerColorBalance, NarrowLanesGiveTheExactProduct)
{
    const Image noise = noiseImage(1, 64, 67);
    for (const int threads : {1, 7}) {
        OperationRunner<BayerColorBalance> runner(threads);
        runner.shareInput();
        runner.send("bayerPattern", std::string("RGGB"));
        runner.send("setImageDataOffsetValue", 256);
        runner.send("setColorBalanceRed", 1.7321);
        runner.send("setColorBalanceGreen", 0.9);
        runner.send("setColorBalanceBlue", 15.99);
        const Image output = runner.run(noise);
        for (int y = 0; y < 64; ++y)
            for (int x = 0; x < 67; ++x) {
                const double gain = (y & 1) == (x & 1) ? (y & 1 ? 15.99 : 1.7321) : 0.9;
                const std::int64_t value = noise.plane(0).rowAddress(y)[x];
                // The gain is cut to 13 fractional bits and the shift rounds down: 255 at 0.9
                // gives -7372 >> 13 = -1, so 255 again, where rounding towards zero would give
                // 256.
                const std::int64_t exact = (((value - 256) * static_cast<std::int64_t>(gain * 8192)) >> 13) + 256;
                ASSERT_EQ(output.plane(0).rowAddress(y)[x],
                          std::min<std::int64_t>(std::max<std::int64_t>(exact, 0), 65535));
            }
    }
}

TEST(BayerColorBalance, MirrorsABorderOnEveryPlane)
{
    OperationRunner<BayerColorBalance> runner(7);
    runner.send("bayerPattern", std::string("GRBG"));
    runner.send("overscan", 2);
    runner.send("outputColorChannels", std::string("Color"));
    const Image output = runner.run(makeImage(1, 4, 6, [](int, int y, int x) { return 10 * y + x; }));
    ASSERT_EQ(output.sizeText(), "[3][10][8]");
    for (int plane = 0; plane < 3; ++plane)
        for (int y = 0; y < 8; ++y)
            for (int x = 0; x < 10; ++x) {
                // The edge sample is not repeated: -1 maps to 1 and, for four rows, 4 maps to 2.
                // The top left output is thus 10 * 2 + 2 = 22.
                const auto mirrored = [](int i, int n) { return i < 0 ? -i : i >= n ? 2 * n - 2 - i : i; };
                EXPECT_EQ(output.plane(plane).rowAddress(y)[x], 10 * mirrored(y - 2, 4) + mirrored(x - 2, 6));
            }
}

TEST(BayerColorBalance, RefusesWhatItCannotUse)
{
    OperationRunner<BayerColorBalance> runner;
    const Image image = makeImage(1, 4, 4, [](int, int, int) { return 0; });
    const auto failure = [&](const char* name, boost::any value) {
        runner.send(name, std::move(value));
        return asResult([&] { runner.run(image); }).message();
    };
    EXPECT_NE(failure("bayerPattern", std::string("RRGB")).find("incorrect color counts"), std::string::npos);
    EXPECT_NE(failure("bayerPattern", std::string("RGGX")).find("specifier 'X'"), std::string::npos);
    EXPECT_NE(failure("bayerPattern", std::string("RGG\0", 4)).find("not allowed"), std::string::npos);
    // A good pattern has to be back in place here, or the overscan checks below would meet the
    // refusal of the pattern instead.
    EXPECT_EQ(failure("bayerPattern", std::string("RGGB")), "");
    // Four samples can mirror at most three, since index -4 would need sample 4.
    EXPECT_NE(failure("overscan", 4), "");
    EXPECT_NE(failure("overscan", -1), "");
    EXPECT_EQ(runner.send("overscan", 1.0).returnType, MsgReturnType::MsgInvalid);
    EXPECT_EQ(runner.send("outputColorChannels", std::string("RGB")).returnType, MsgReturnType::MsgInvalid);
    EXPECT_EQ(runner.send("unheard", 1).returnType, MsgReturnType::MsgUnknown);
}

}

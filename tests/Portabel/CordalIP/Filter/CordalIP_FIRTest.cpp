/*
 * Checks the conversion of floating-point filter taps to 16-bit integers whose sum has to be
 * exactly 16384. Accepted kernels are compared tap by tap, refused ones by message, error code and
 * an output that keeps its old content. The printing variant is compared with its complete trace,
 * which also shows the order of the steps: sums, scaling and limiting of each tap, then correction
 * of the sum.
 */
#include "Portabel/CordalIP/Filter/CordalIP_FIR.h"

#include <cmath>
#include <vector>

#include <gtest/gtest.h>

namespace Cordal
{
namespace
{

using Kernel = std::vector<std::int16_t>;

TEST(FirMap, KernelsAddUpToTheScale)
{
    constexpr double step = 1.0 / 16384;
    // 16384 / 24 rounds to 683, and 24 * 683 = 16392 is 8 too many. The whole surplus is taken
    // from one tap, hence 675.
    Kernel equalTaps(24, 683);
    equalTaps[0] = 675;
    const std::pair<std::vector<double>, Kernel> cases[] = {
        {{0.25, 0.5, 0.25}, {4096, 8192, 4096}},
        {{0.24, 0.48, 0.24}, {4096, 8192, 4096}},
        {{1.0}, {16384}},
        {std::vector<double>(24, 1.0 / 24), equalTaps},
        {{0.75 * step, -0.75 * step, step, 1.0 - step}, {0, -1, 1, 16384}},
        {{1.9, -0.9}, {31130, -14746}},
        {{2.0, -0.25, -0.75}, {32767, -4096, -12287}},
    };
    // Coefficients are normalised first: 0.24, 0.48, 0.24 add up to 0.96 and give the same taps as
    // 0.25, 0.5, 0.25. A tap of 2.0 would be 32768 and is limited to 32767; the lost 1 goes to
    // another tap, so -12288 becomes -12287.
    for (const auto& [coefficients, expected] : cases) {
        Kernel kernel(coefficients.size());
        EXPECT_EQ(
            CordalIP_FIRMap(coefficients.data(), static_cast<std::uint32_t>(kernel.size()), kernel.data(), 0).message(),
            "");
        EXPECT_EQ(kernel, expected);
    }
}

TEST(FirMap, RefusedKernelsLeaveTheOutputAlone)
{
    // A line number follows this text in the message, so the cases compare just the beginning.
    const std::string position = "\n  (called by Portabel/CordalIP/Filter/CordalIP_FIR:";
    const struct
    {
        std::vector<double> coefficients;
        int code;
        std::string start;
    } cases[] = {
        {std::vector<double>(101), 2, "Failed: <DataErr>  KernelSize > 100\n"},
        {{}, 2, "Failed: <DataErr>  sum of coefficients=0.000 < 0.950\n" + position},
        {{0.949}, 2, "Failed: <DataErr>  sum of coefficients=0.949 < 0.950\n" + position},
        {{1.06}, 2, "Failed: <DataErr>  sum of coefficients=1.060 > 1.050\n" + position},
        {{-1.0, 2.0001}, 2, "Failed: <DataErr>  coefficient [1] = 2.000100 > 2.000\n" + position},
        {{1.0, std::nan("")}, 2, "Failed: <DataErr>  coefficient [1] = nan < -2.000\n" + position},
        {{1.5, -1.6, 1.1}, 2, "Failed: <DataErr>  sum of |coefficient|=4.200 > 4.000\n" + position},
        {{2.0, -1.04},
         6,
         "Failed: <InternErr>  Overflow at Kernel[0]=2.000, scaled to 34133, limit is 32767" + position},
    };
    // The last case passes the limits for single taps and sums, but its sum is 0.96: 2.0 / 0.96 *
    // 16384 = 34133 no longer fits into 16 bits. That has a code of its own, 6 instead of 2. A NaN
    // must not slip through the comparisons and is reported as too small.
    for (const auto& c : cases) {
        const Kernel before(c.coefficients.size(), 7);
        Kernel kernel = before;
        const Kova::ErrorValue result =
            CordalIP_FIRMap(c.coefficients.data(), static_cast<std::uint32_t>(kernel.size()), kernel.data(), 0);
        EXPECT_EQ(result.message().substr(0, c.start.size()), c.start);
        EXPECT_EQ(result.code(), c.code);
        EXPECT_EQ(kernel, before);
    }
}

TEST(FirMap, PrintsItsSteps)
{
    const double coefficients[] = {2.0, -1.0};
    std::int16_t kernel[2];
    testing::internal::CaptureStdout();
    EXPECT_EQ(CordalIP_FIRMapPrint(coefficients, 2, kernel, 2), 0);
    // The single tap 2.0 exceeds the permitted sum, and at level -1 the failure prints nothing, so
    // the expected text below stems from the first call alone.
    EXPECT_EQ(CordalIP_FIRMapPrint(coefficients, 1, kernel, -1), -1);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "CordalIP_FIRMap: KernelSize = 2,  Scale = 16384\n"
              "  KSum = 1.000000,  ASum = 3.000000\n"
              "    InKernel[0] = 2.000 --> 32768.0 --> 32768 --> 32767,  Max=32767,  MaxPos= 0\n"
              "    InKernel[1] = -1.000 --> -16384.0 --> -16384 --> -16384,  Max=32767,  MaxPos= 0\n"
              "  ISum = 16383,  IScale = 16384,  need correction\n"
              "  OutKernel[0] = 32767 --> 32767\n"
              "  ISum = 16383,  IScale = 16384,  need still correction\n"
              "  OutKernel[1] = -16384 --> -16383  ISum = 16384,  IScale = 16384,  is equal --> return(ok);\n\n"
              "Kernel:      32767  -16383\n");
}

}
}

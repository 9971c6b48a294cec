/*
 * Checks the weights that HighSpeedFilters computes: two rows against fixed values, the rounding
 * and limiting of the tap count, and the sums of every filter over a range of sharpness.
 */
#include "nodes/debayer/highspeed/HighSpeedFilters.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <climits>

namespace Kova
{

TEST(HighSpeedFilters, HaveTheReferenceCoefficients)
{
    const HighSpeedFilters filters(8, 0.5, -1.0);
    using Row = HighSpeedFilters::Filter::value_type;
    EXPECT_EQ(filters.redBlue[0][1], (Row{227, 1398, 571, -227}));
    EXPECT_EQ(filters.green[0][3], (Row{0, 0, 0, 2380, 0, 265, 0, 57}));
}

TEST(HighSpeedFilters, HaveAnEvenTapCountFrom4To16)
{
    // An odd count goes down to the next even one. 65540 is 65536 + 4, so a count cut to 16 bits
    // would give 4 here and not 16.
    for (const auto& [wanted, taps] : {std::pair(INT_MIN, 4), std::pair(5, 4), std::pair(7, 6), std::pair(65540, 16)})
        EXPECT_EQ(HighSpeedFilters(wanted, 1.0, 1.0).taps, taps);
}

TEST(HighSpeedFilters, KeepBrightnessAndFit32BitSumsAtEverySharpness)
{
    for (int taps = 4; taps <= 16; taps += 2)
        for (const double sharpness : {1.0, taps / 2.0, double(taps)}) {
            const HighSpeedFilters filters(taps, sharpness, sharpness);
            for (const auto* color : {&filters.green, &filters.redBlue})
                for (const HighSpeedFilters::Filter& filter : *color) {
                    int sum = 0;
                    int positive = 0;
                    for (const auto& row : filter)
                        for (const int weight : row) {
                            sum += weight;
                            positive += std::max(weight, 0);
                        }
                    ASSERT_NEAR(sum, 4096, 8) << taps << ", " << sharpness;
                    // With positive weights up to 32767, samples of 65535 add up to 2147385345 at
                    // most, just under the limit of a signed 32-bit sum.
                    ASSERT_LT(positive, 32768) << taps << ", " << sharpness;
                }
        }
}

}

/*
 * Holds the pqx tables and interpolators to fixed numbers. The table tests compare the shared log
 * tables with an object whose tables set_domains refills, or keeps when it refuses. The
 * interpolator tests read single sites of tiny images, some at the border.
 */
#include "nodes/debayer/pqx/PqxDomains.h"
#include "nodes/debayer/pqx/PqxInterpolators.h"

#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova
{
using namespace test;

TEST(PqxDomains, LogTablesAreInverse)
{
    const PqxDomains& tables = PqxDomains::logTables();
    EXPECT_EQ(tables.forwardLut[256], 355);
    EXPECT_EQ(tables.forwardLut[1000], 21745);
    EXPECT_EQ(tables.forwardLut[32768], 58531);
    EXPECT_EQ(tables.backwardLut[256], 255);
    EXPECT_EQ(tables.forwardLut[65535], 65535);
    EXPECT_EQ(tables.backwardLut[65535], 65535);
    // From 32768 up, 32767 further samples share the 7004 codes between 58531 and 65535, nearly
    // five to a code, so the way back is allowed to miss by 3.
    for (std::size_t sample = 0; sample < 65536; ++sample)
        ASSERT_NEAR(tables.backwardLut[tables.forwardLut[sample]], int(sample), sample < 30000 ? 1 : 3);
}

TEST(PqxDomains, OnlyLinearTablesFollowTheBitDepthAndRefusalsKeepThem)
{
    PqxDomains domains;
    ASSERT_TRUE(domains.set_domains(0, 1, 0, 12));
    EXPECT_EQ(domains.forwardLut, PqxDomains::logTables().forwardLut);
    ASSERT_TRUE(domains.set_domains(0, 0, 0, 12));

    testing::internal::CaptureStdout();
    EXPECT_FALSE(domains.set_domains(1, 0, 0, 16));
    EXPECT_FALSE(domains.set_domains(0, 0, 1, 16));
    EXPECT_FALSE(domains.set_domains(0, 2, 0, 16));
    EXPECT_FALSE(domains.set_domains(0, 0, 0, 17));
    EXPECT_NE(testing::internal::GetCapturedStdout().find("1 - Log domain\n "), std::string::npos);
    EXPECT_EQ(domains.maxInternal(), 4095);
    EXPECT_EQ(domains.forwardLut[1000], 1000);
    EXPECT_EQ(domains.backwardLut[4095], 4095);
}

TEST(PqxInterpolators, TakeTheSmootherPairUnlessBothAreAlike)
{
    const int samples[4][4] = {{10, 100, 500, 0}, {41, 0, 60, 0}, {700, 300, 21, 0}, {0, 0, 0, 0}};
    const Image image = makeImage(1, 4, 4, [&](int, int y, int x) { return samples[y][x]; });
    const pqx::Plane& plane = image.plane(0);
    // Across, 41 and 60 differ by 19; down, 100 and 300 differ by 200. The gap of 181 reaches a
    // quarter of this threshold, so only the pair across is averaged; at 182 all four are, giving
    // 125.
    EXPECT_EQ(pqx::green_cross(plane, 1, 1, 4 * 181), 51);
    EXPECT_EQ(pqx::green_cross(plane, 1, 1, 4 * 182), 125);
    EXPECT_EQ(pqx::color_diagonal(plane, 1, 1, 0), 16);
    EXPECT_EQ(pqx::green_cross(plane, 0, 0, 0), 41);
}

TEST(PqxInterpolators, CorrectedMeansStayInsideThePlane)
{
    const Image image =
        makeImage(2, 6, 6, [](int plane, int y, int x) { return plane == 0 ? 100 * x + y : 8 * x * x; });
    const pqx::Plane& ramp = image.plane(0);
    EXPECT_EQ(pqx::green_h(ramp, 0, 3), 300);
    // The neighbours beyond the edge are mirrored: the mean 400 plus a quarter of 2 * 500 - 300 -
    // 300 gives 500.
    EXPECT_EQ(pqx::green_h(ramp, 0, 5), 500);
    EXPECT_EQ(pqx::green_h(ramp, 0, 1), 50);
    EXPECT_EQ(pqx::green_v(ramp, 5, 1), 105);
    // The mean of 100 and 300 is corrected by the other plane's curvature: 200 + (2 * 32 - 8 - 72)
    // / 4 = 196.
    EXPECT_EQ(pqx::color_h(ramp, image.plane(1), 0, 2), 196);
    EXPECT_EQ(pqx::color_v(ramp, image.plane(1), 0, 2), 201);
}

}

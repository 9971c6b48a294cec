/*
 * Checks the running figures of a statistic and the lap times of a timer.
 */
#include "foundation/RunningStatistic.h"

#include "foundation/HighPerfTimer.h"

#include <gtest/gtest.h>

#include <thread>

namespace Kova
{

TEST(RunningStatistic, SmoothsTheAverage)
{
    RunningStatistic statistic;
    statistic.add(10);
    statistic.add(20);
    // The first value sets the average; the next moves it by a twentieth of the difference: 10 +
    // (20 - 10) / 20.
    EXPECT_EQ(statistic.average, 10.5);
    EXPECT_EQ(statistic.sum, 30);
    EXPECT_EQ(statistic.minimum, 10);
    EXPECT_EQ(statistic.maximum, 20);
    EXPECT_EQ(statistic.last, 20);
    EXPECT_EQ(statistic.count, 2u);
}

TEST(HighPerfTimer, MeasuresFromLapToLap)
{
    HighPerfTimer timer;
    // The first lap has nothing to measure from and gives -1.
    EXPECT_EQ(timer.lapMilliseconds(), -1.0);
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    EXPECT_GE(timer.lapMilliseconds(), 2.0);
    EXPECT_LT(timer.lapSeconds(), 2.0);
}

}

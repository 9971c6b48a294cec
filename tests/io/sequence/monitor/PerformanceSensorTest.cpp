/*
 * Checks that a sensor registers with its monitor, ignores updates until it is enabled, and then
 * tracks the smallest and largest value.
 */
#include "io/sequence/monitor/PerformanceSensor.h"

#include <gtest/gtest.h>

namespace Kova
{

TEST(PerformanceSensor, KeepsItsRangeWhileEnabled)
{
    PerformanceMonitor monitor;
    PerformanceSensor sensor("fps", &monitor);
    EXPECT_EQ(monitor.sensors().size(), 1u);
    int announcements = 0;
    sensor.changed().connect([&] { ++announcements; });
    sensor.update(24.0);
    EXPECT_EQ(sensor.reading().value, 0.0);
    sensor.setEnabled(true);
    sensor.update(24.0);
    sensor.setNotify(true);
    // Only this update follows setNotify, hence the single announcement.
    sensor.update(12.0);
    EXPECT_EQ(announcements, 1);
    EXPECT_EQ(sensor.reading().minimum, 12.0);
    EXPECT_EQ(sensor.reading().maximum, 24.0);
}

}

/*
 * Keeps plain pointers to the sensors that register and signals after each addition or removal; at
 * its end it clears their pointers to it, so that none calls it later.
 */
#include "io/sequence/monitor/PerformanceMonitor.h"

#include "io/sequence/monitor/PerformanceSensor.h"

#include <algorithm>

namespace Kova
{

PerformanceMonitor::~PerformanceMonitor()
{
    for (PerformanceSensor* sensor : m_sensors)
        if (sensor->m_monitor == this)
            sensor->m_monitor = nullptr;
}

void PerformanceMonitor::addSensor(PerformanceSensor& sensor)
{
    m_sensors.push_back(&sensor);
    m_changed();
}

void PerformanceMonitor::removeSensor(PerformanceSensor& sensor)
{
    m_sensors.erase(std::remove(m_sensors.begin(), m_sensors.end(), &sensor), m_sensors.end());
    m_changed();
}

}

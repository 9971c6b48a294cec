#include "io/sequence/PerformanceMonitor.h"

#include <algorithm>

namespace Kova
{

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

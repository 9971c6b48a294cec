/*
 * Registers with its monitor, if it has one, for as long as it lives, and keeps the latest value
 * with the smallest and largest so far under a lock.
 */
#include "io/sequence/monitor/PerformanceSensor.h"

#include <algorithm>

namespace Kova
{

PerformanceSensor::PerformanceSensor(std::string name, PerformanceMonitor* monitor)
    : m_name(std::move(name)), m_monitor(monitor)
{
    if (m_monitor)
        m_monitor->addSensor(*this);
}

PerformanceSensor::~PerformanceSensor()
{
    if (m_monitor)
        m_monitor->removeSensor(*this);
}

void PerformanceSensor::setEnabled(bool enabled)
{
    const std::lock_guard<std::mutex> lock(m_lock);
    m_isEnabled = enabled;
}

void PerformanceSensor::setNotify(bool notify)
{
    const std::lock_guard<std::mutex> lock(m_lock);
    m_notifies = notify;
}

void PerformanceSensor::update(double value)
{
    {
        const std::lock_guard<std::mutex> lock(m_lock);
        if (!m_isEnabled)
            return;
        // The range starts reversed, 1 above 0, so a first value of 5 sets both ends to 5; a 3
        // after it lowers only the minimum.
        const bool isFirst = m_reading.minimum > m_reading.maximum;
        m_reading.value = value;
        m_reading.minimum = isFirst ? value : std::min(m_reading.minimum, value);
        m_reading.maximum = isFirst ? value : std::max(m_reading.maximum, value);
        if (!m_notifies)
            return;
    }
    // Outside the lock, so that a handler may call reading.
    m_changed();
}

PerformanceSensor::Reading PerformanceSensor::reading() const
{
    const std::lock_guard<std::mutex> lock(m_lock);
    return m_reading;
}

}

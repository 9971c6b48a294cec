#pragma once

#include <vector>

#include <boost/signals2/signal.hpp>

namespace Kova
{

class PerformanceSensor;

/// The register of all sensors of a render manager.
class PerformanceMonitor
{
public:
    using ChangeSignal = boost::signals2::signal<void()>;

    PerformanceMonitor() = default;
    PerformanceMonitor(const PerformanceMonitor&) = delete;
    PerformanceMonitor& operator=(const PerformanceMonitor&) = delete;
    /// Sensors that live on, as those of a host's providers may, forget it.
    ~PerformanceMonitor();

    void addSensor(PerformanceSensor& sensor);
    void removeSensor(PerformanceSensor& sensor);
    const std::vector<PerformanceSensor*>& sensors() const { return m_sensors; }
    ChangeSignal& changed() { return m_changed; }

private:
    std::vector<PerformanceSensor*> m_sensors;
    ChangeSignal m_changed;
};

}

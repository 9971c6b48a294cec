#pragma once

#include "io/sequence/monitor/PerformanceMonitor.h"

#include <mutex>
#include <string>

namespace Kova
{

/// A measured value with its range. It takes values only while it is enabled.
class PerformanceSensor
{
public:
    struct Reading
    {
        double value = 0.0;
        double minimum = 1.0; ///< above the maximum until there is a value
        double maximum = 0.0;
    };

    explicit PerformanceSensor(std::string name, PerformanceMonitor* monitor = nullptr);
    PerformanceSensor(const PerformanceSensor&) = delete;
    PerformanceSensor& operator=(const PerformanceSensor&) = delete;
    ~PerformanceSensor();

    const std::string& name() const { return m_name; }
    void setEnabled(bool enabled);
    /// Whether each value that is taken is announced.
    void setNotify(bool notify);
    void update(double value);
    Reading reading() const;
    PerformanceMonitor::ChangeSignal& changed() { return m_changed; }

private:
    friend class PerformanceMonitor;

    const std::string m_name;
    PerformanceMonitor* m_monitor;
    mutable std::mutex m_lock;
    bool m_isEnabled = false;
    bool m_notifies = false;
    Reading m_reading;
    PerformanceMonitor::ChangeSignal m_changed;
};

}

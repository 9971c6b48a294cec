#pragma once

#include <chrono>
#include <optional>

namespace Kova
{

/// A stopwatch for laps.
class HighPerfTimer
{
public:
    void start() { m_start = Clock::now(); }
    /// The time since the last call or start; -1 on a first call, which starts the timer.
    double lapSeconds() { return lap<std::ratio<1>>(); }
    double lapMilliseconds() { return lap<std::milli>(); }

private:
    using Clock = std::chrono::steady_clock;

    template <class Unit>
    double lap()
    {
        const Clock::time_point now = Clock::now();
        const double elapsed = m_start ? std::chrono::duration<double, Unit>(now - *m_start).count() : -1.0;
        m_start = now;
        return elapsed;
    }

    std::optional<Clock::time_point> m_start;
};

}

#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

namespace Kova
{

/// Since the start of 1970, UTC.
struct TimeOfDay
{
    std::int64_t seconds;
    std::int32_t microseconds;
};

inline TimeOfDay getTimeOfDay()
{
    using namespace std::chrono;
    const std::int64_t now = duration_cast<microseconds>(system_clock::now().time_since_epoch()).count();
    return {now / 1000000, static_cast<std::int32_t>(now % 1000000)};
}

/// A stopwatch for laps.
class HighPerfTimer
{
public:
    void start() { m_start = Clock::now(); }
    /// Whole microseconds since the start, 0 without one. The timer runs on.
    std::uint32_t stop() const
    {
        const Clock::duration elapsed = m_start ? Clock::now() - *m_start : Clock::duration();
        return static_cast<std::uint32_t>(elapsed / std::chrono::microseconds(1));
    }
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

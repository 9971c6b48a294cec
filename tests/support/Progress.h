#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

namespace Kova::test
{

/// Counts what one thread has done, for another to wait for.
class Progress
{
public:
    void step(int steps = 1)
    {
        const std::lock_guard lock(m_lock);
        m_count += steps;
        m_changed.notify_all();
    }
    int count() const
    {
        const std::lock_guard lock(m_lock);
        return m_count;
    }
    /// False only after so long that it will never come.
    bool reaches(int count) const
    {
        std::unique_lock lock(m_lock);
        return m_changed.wait_for(lock, std::chrono::minutes(1), [&] { return m_count >= count; });
    }

private:
    mutable std::mutex m_lock;
    mutable std::condition_variable m_changed;
    int m_count = 0;
};

/// For states that nothing announces.
template <class Condition>
bool becomesTrue(const Condition& condition)
{
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end)
            return false;
        std::this_thread::yield();
    }
    return true;
}

}

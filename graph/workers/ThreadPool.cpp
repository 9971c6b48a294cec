#include "graph/workers/ThreadPool.h"

#include <algorithm>
#include <chrono>
#include <system_error>

namespace Kova
{
namespace
{

/// The runs of a frame follow each other closely, and one may be over before a sleeping thread is awake: so a thread
/// looks for about as long as a stripe takes. In between it lets others run, where there are more threads than cores.
template <class Condition>
bool spinUntil(const Condition& condition)
{
    const auto end = std::chrono::steady_clock::now() + std::chrono::microseconds(500);
    do {
        for (int i = 0; i < 256; ++i) {
            if (condition())
                return true;
#if defined(__x86_64__)
            __builtin_ia32_pause();
#endif
        }
        std::this_thread::yield();
    } while (std::chrono::steady_clock::now() < end);
    return false;
}

/// All workers come for the lock at the same moment, and hold it briefly. A plain `lock` would put most to sleep.
void lockAwake(std::unique_lock<std::mutex>& lock)
{
    if (!spinUntil([&] { return lock.try_lock(); }))
        lock.lock();
}

}

ThreadPool::~ThreadPool()
{
    stopWorkers();
}

ErrorValue ThreadPool::setNumThreads(int count)
{
    const std::lock_guard<std::mutex> resizing(m_resizing);
    const std::size_t wanted = static_cast<std::size_t>(std::clamp(count, 0, maxThreads));
    if (wanted < m_workers.size())
        stopWorkers();
    try {
        while (m_workers.size() < wanted)
            m_workers.emplace_back([this] { workerLoop(); });
    } catch (const std::system_error&) {
        return ErrorValue("Error creating thread, out of resources");
    }
    return {};
}

int ThreadPool::getNumThreads() const
{
    const std::lock_guard<std::mutex> resizing(m_resizing);
    return static_cast<int>(m_workers.size());
}

void ThreadPool::stopWorkers()
{
    {
        const std::lock_guard<std::mutex> lock(m_lock);
        m_stopping = true;
        ++m_postCount;
    }
    m_posted.notify_all();
    for (std::thread& worker : m_workers)
        worker.join();
    m_workers.clear();
    m_stopping = false;
}

void ThreadPool::runJobs(int count, const Job& job)
{
    if (count < 1)
        return;
    const auto run = std::make_shared<Run>(job, count);
    if (count > 1) {
        {
            std::unique_lock<std::mutex> lock(m_lock, std::defer_lock);
            lockAwake(lock);
            // Where there are no workers, nobody else does this.
            dropTakenRuns();
            m_runs.push_back(run);
            ++m_postCount;
        }
        m_posted.notify_all();
    }
    work(*run);
    const auto isFinished = [&] { return run->unfinished.load(std::memory_order_acquire) == 0; };
    if (!spinUntil(isFinished)) {
        std::unique_lock<std::mutex> lock(m_lock);
        m_finished.wait(lock, isFinished);
    }
}

void ThreadPool::dropTakenRuns()
{
    while (!m_runs.empty() && m_runs.front()->next >= m_runs.front()->count)
        m_runs.pop_front();
}

void ThreadPool::work(Run& run)
{
    for (int index = run.next++; index < run.count; index = run.next++) {
        (*run.job)(index);
        if (run.unfinished.fetch_sub(1, std::memory_order_acq_rel) == 1) {
            std::unique_lock<std::mutex> lock(m_lock, std::defer_lock);
            lockAwake(lock);
            m_finished.notify_all();
        }
    }
}

void ThreadPool::workerLoop()
{
    std::unique_lock<std::mutex> lock(m_lock);
    while (!m_stopping) {
        dropTakenRuns();
        if (!m_runs.empty()) {
            const std::shared_ptr<Run> run = m_runs.front();
            lock.unlock();
            work(*run);
            lockAwake(lock);
            continue;
        }
        const std::uint32_t seen = m_postCount;
        lock.unlock();
        spinUntil([&] { return m_postCount != seen; });
        lockAwake(lock);
        m_posted.wait(lock, [&] { return m_postCount != seen; });
    }
}

}

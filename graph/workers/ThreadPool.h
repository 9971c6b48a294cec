#pragma once

#include "foundation/ErrorValue.h"

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

namespace Kova
{

/// The worker threads that the CPU nodes of one render manager share. Between runs they sleep.
class ThreadPool
{
public:
    static constexpr int maxThreads = 256;
    using Job = std::function<void(int index)>;

    ThreadPool() = default;
    ThreadPool(const ThreadPool&) = delete;
    ThreadPool& operator=(const ThreadPool&) = delete;
    ~ThreadPool();

    /// Starts or ends workers until there are this many. Must not be called during a run.
    ErrorValue setNumThreads(int count);
    int getNumThreads() const;

    /// Runs job 0 to count - 1 on the workers and the calling thread, and waits for all. The job must not throw.
    void runJobs(int count, const Job& job);

private:
    struct Run
    {
        Run(const Job& runJob, int jobCount) : job(&runJob), count(jobCount), unfinished(jobCount) {}

        const Job* job;
        const int count;
        std::atomic<int> next{0};
        std::atomic<int> unfinished;
    };

    void workerLoop();
    void work(Run& run);
    /// Forgets the runs that have no job left to start. The caller holds the lock.
    void dropTakenRuns();
    void stopWorkers();

    mutable std::mutex m_resizing;
    std::vector<std::thread> m_workers;

    std::mutex m_lock;
    std::condition_variable m_posted;
    std::condition_variable m_finished;
    std::deque<std::shared_ptr<Run>> m_runs;
    std::atomic<std::uint32_t> m_postCount{0};
    bool m_stopping = false;
};

}

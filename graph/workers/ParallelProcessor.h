#pragma once

#include "foundation/ErrorValue.h"
#include "graph/workers/ThreadPool.h"

#include <functional>
#include <string>
#include <vector>

namespace Kova
{

/// A range of rows, and how many rows above and below it may be read.
struct Stripe
{
    int start = 0;
    int rows = 0;
    int overlapTop = 0;
    int overlapBottom = 0;

    int end() const { return start + rows; }
    bool operator==(const Stripe& other) const
    {
        return start == other.start && rows == other.rows && overlapTop == other.overlapTop &&
               overlapBottom == other.overlapBottom;
    }
};

/// Divides a height evenly, in multiples of `multiple` rows. Parts beyond the rows of a small image are left out.
std::vector<Stripe> cutIntoStripes(int height, int parts, int overlap = 0, int multiple = 1);

enum class ThreadingModel
{
    ThreadPool,
    OpenMP, ///< one job after another on the calling thread
    Native  ///< a new thread for each job
};

/// "thread-pool", "OpenMP", "native"; any other text is the thread pool.
ThreadingModel threadingModelFromName(const std::string& name);

/// How a node runs its work side by side. What a job throws becomes the result of the run, which waits for all jobs.
class ParallelProcessor
{
public:
    /// Work runs on the calling thread until there is a pool.
    void setThreadPool(ThreadPool* pool) { m_pool = pool; }
    void setThreadingModel(ThreadingModel model) { m_model = model; }
    void setNumThreads(int count);

    ThreadingModel threadingModel() const { return m_model; }
    int numThreads() const { return m_numThreads; }
    /// Into how many parts work should be cut; throws while the count is below 1.
    int parts() const;

    /// Runs job 0 to count - 1. Errors are joined, that of the last job first.
    ErrorValue run(int count, const std::function<void(int index)>& job) const;

    /// These throw the joined error.
    void stripes(int height, const std::function<void(const Stripe&)>& job, int multiple = 1, int overlap = 0) const;
    void planes(int count, const std::function<void(int plane)>& job) const;

private:
    ThreadPool* m_pool = nullptr;
    ThreadingModel m_model = ThreadingModel::ThreadPool;
    int m_numThreads = 0;
};

}

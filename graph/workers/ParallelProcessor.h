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

/// Divides a height evenly, in multiples of `multiple` rows. A small height gives fewer stripes than `parts`, never
/// an empty one.
std::vector<Stripe> cutIntoStripes(int height, int parts, int overlap = 0, int multiple = 1);

enum class ThreadingModel
{
    ThreadPool,
    OpenMP, ///< despite its name, one job after another on the calling thread
    Native  ///< a new thread for each job
};

/// "thread-pool", "OpenMP", "native"; any other text is the thread pool.
ThreadingModel threadingModelFromName(const std::string& name);

/// Spreads the work of a node over threads. A run waits for all of its jobs; what they throw becomes its result.
class ParallelProcessor
{
public:
    /// Work runs on the calling thread until there is a pool.
    void setThreadPool(ThreadPool* pool) { m_pool = pool; }
    void setThreadingModel(ThreadingModel model) { m_model = model; }
    void setNumThreads(int count);

    ThreadingModel threadingModel() const { return m_model; }
    int numThreads() const { return m_numThreads; }
    /// Into how many parts work should be cut: 1 without a pool, else the number of threads. Throws where that is 0.
    int parts() const;

    /// Runs job 0 to count - 1. The messages of all that fail are joined in one error, the last job's first.
    ErrorValue run(int count, const std::function<void(int index)>& job) const;

    /// These run a job for each stripe of a picture or for each plane, and throw what `run` would return.
    void stripes(int height, const std::function<void(const Stripe&)>& job, int multiple = 1, int overlap = 0) const;
    void planes(int count, const std::function<void(int plane)>& job) const;

private:
    ThreadPool* m_pool = nullptr;
    ThreadingModel m_model = ThreadingModel::ThreadPool;
    int m_numThreads = 0;
};

}

#include "graph/workers/ParallelProcessor.h"

#include <algorithm>
#include <atomic>
#include <thread>

namespace Kova
{
namespace
{

/// A thread for each job. Where the system refuses one, what has started is joined and the run fails.
ErrorValue runOnNewThreads(int count, const ThreadPool::Job& job)
{
    std::vector<std::thread> threads;
    threads.reserve(static_cast<std::size_t>(count));
    const ErrorValue started = asResult([&] {
        for (int index = 0; index < count; ++index)
            threads.emplace_back(job, index);
    });
    for (std::thread& thread : threads)
        thread.join();
    return started.isError() ? ErrorValue("Error creating thread, out of resources") : ErrorValue();
}

/// The pool may have more workers than this run is to use: it gets one job for each thread, which take turns at ours.
/// A thread begins with the share that it had in the run before, whose rows are still in its caches, and then helps the
/// others.
void runOnPool(ThreadPool& pool, int threads, int count, const ThreadPool::Job& job)
{
    const auto jobs = static_cast<std::size_t>(std::max(count, 0));
    const auto shares = std::min(jobs, static_cast<std::size_t>(std::max(threads, 1)));
    std::vector<std::atomic<bool>> hasOwner(shares);
    std::vector<std::atomic<bool>> isTaken(jobs);
    pool.runJobs(static_cast<int>(shares), [&](int /*thread*/) {
        thread_local std::size_t lastShare = 0;
        std::size_t share = lastShare % shares;
        while (hasOwner[share].exchange(true))
            share = (share + 1) % shares;
        for (std::size_t i = 0; i < jobs; ++i) {
            const std::size_t index = (share * jobs / shares + i) % jobs;
            if (isTaken[index] || isTaken[index].exchange(true))
                continue;
            lastShare = share;
            job(static_cast<int>(index));
        }
    });
}

}

std::vector<Stripe> cutIntoStripes(int height, int parts, int overlap, int multiple)
{
    std::vector<Stripe> stripes;
    if (height < 1 || parts < 1)
        return stripes;
    const int granule = std::max(multiple, 1);
    const int granules = height / granule;
    const int rest = height % granule;
    // The first ones get one granule more each; the rest goes to the last stripe that has rows.
    const int last = std::max(granules < parts ? granules : parts, 1) - 1;
    for (int part = 0, start = 0; part <= last; ++part) {
        const int rows = (granules / parts + (part < granules % parts ? 1 : 0)) * granule + (part == last ? rest : 0);
        const int bottom = std::min(overlap, height - start - rows);
        stripes.push_back({start, rows, std::min(overlap, start), bottom});
        start += rows;
    }
    return stripes;
}

ThreadingModel threadingModelFromName(const std::string& name)
{
    return name == "OpenMP"   ? ThreadingModel::OpenMP
           : name == "native" ? ThreadingModel::Native
                              : ThreadingModel::ThreadPool;
}

void ParallelProcessor::setNumThreads(int count)
{
    m_numThreads = std::clamp(count, 0, ThreadPool::maxThreads);
}

int ParallelProcessor::parts() const
{
    if (!m_pool)
        return 1;
    if (m_numThreads < 1)
        throw ErrorValue("Invalid number of threads %d", m_numThreads);
    return m_numThreads;
}

ErrorValue ParallelProcessor::run(int count, const std::function<void(int index)>& job) const
{
    std::vector<ErrorValue> results(static_cast<std::size_t>(std::max(count, 0)));
    const auto guarded = [&](int index) { results[static_cast<std::size_t>(index)] = asResult([&] { job(index); }); };
    ErrorValue joined;
    if (!m_pool || m_model == ThreadingModel::OpenMP)
        for (int index = 0; index < count; ++index)
            guarded(index);
    else if (m_model == ThreadingModel::Native)
        joined = runOnNewThreads(count, guarded);
    else
        runOnPool(*m_pool, m_numThreads, count, guarded);

    for (const ErrorValue& result : results) {
        if (!result.isError())
            continue;
        if (joined.isError())
            joined.addContext("%s", result.message());
        else
            joined = result;
    }
    return joined;
}

void ParallelProcessor::stripes(int height, const std::function<void(const Stripe&)>& job, int multiple,
                                int overlap) const
{
    const int threads = parts();
    // Several stripes for each thread: a thread that the system holds up then leaves its work to the others. Stripes
    // have a cost of their own where rows need their neighbours, so they don't get too flat.
    constexpr int fewestRows = 64;
    const bool isShared = threads > 1 && m_model == ThreadingModel::ThreadPool;
    const int rounds = isShared ? std::clamp(height / (fewestRows * threads), 1, 4) : 1;
    const std::vector<Stripe> table = cutIntoStripes(height, threads * rounds, overlap, multiple);
    run(static_cast<int>(table.size()), [&](int index) { job(table[static_cast<std::size_t>(index)]); }).throwIfError();
}

void ParallelProcessor::planes(int count, const std::function<void(int plane)>& job) const
{
    parts();
    run(count, job).throwIfError();
}

}

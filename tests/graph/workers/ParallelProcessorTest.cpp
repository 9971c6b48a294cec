/*
 * Covers the division of rows into stripes and the running of jobs on a ThreadPool, directly or
 * through a ParallelProcessor. The calling thread works along with the pool, so a run on four
 * threads needs three workers. Counters and locks shared by the jobs show how many threads took
 * part, whether idle workers sleep, and that failing jobs do not stop the others.
 */
#include "graph/workers/ParallelProcessor.h"

#include "support/Progress.h"

#include <gtest/gtest.h>

#include <atomic>
#include <ctime>
#include <set>
#include <stdexcept>

#include <malloc.h>
#include <pthread.h>

namespace Kova
{

TEST(Stripes, DivideTheRows)
{
    using Stripes = std::vector<Stripe>;
    // The fields are first row, rows, and the extra rows above and below. Ten rows in four parts
    // give 3, 3, 2 and 2, and the margin of 2 is dropped at the outer edges.
    EXPECT_EQ(cutIntoStripes(10, 4, 2), (Stripes{{0, 3, 0, 2}, {3, 3, 2, 2}, {6, 2, 2, 2}, {8, 2, 2, 0}}));
    // There are no more stripes than rows, so none is empty.
    EXPECT_EQ(cutIntoStripes(5, 8).size(), 5u);
    EXPECT_TRUE(cutIntoStripes(0, 4).empty());

    const auto rowsOf = [](int height, int parts, int multiple) {
        std::vector<int> rows;
        for (const Stripe& stripe : cutIntoStripes(height, parts, 0, multiple))
            rows.push_back(stripe.rows);
        return rows;
    };
    // Rows are shared out in pairs and an odd one goes to the last stripe. Eleven rows are five
    // pairs, dealt 2, 1, 1, 1, which gives 4, 2, 2 and 2 + 1 = 3.
    EXPECT_EQ(rowsOf(11, 4, 2), (std::vector<int>{4, 2, 2, 3}));
    EXPECT_EQ(rowsOf(7, 4, 2), (std::vector<int>{2, 2, 3}));
    EXPECT_EQ(rowsOf(1, 4, 2), (std::vector<int>{1}));
    EXPECT_EQ(rowsOf(1090, 4, 2), (std::vector<int>{274, 272, 272, 272}));
}

TEST(ThreadPool, KeepsNothingOfARunWithoutWorkers)
{
    ThreadPool pool;
    // The bytes of heap in use. Growing by less than 10000 over 10000 runs means that no run
    // leaves an allocation behind.
    const std::size_t before = mallinfo2().uordblks;
    for (int i = 0; i < 10000; ++i)
        pool.runJobs(3, [](int) {});
    EXPECT_LT(mallinfo2().uordblks, before + 10000);
}

TEST(ThreadPool, WorkersTakeJobsAndSleepBetweenRuns)
{
    constexpr int threads = 4;
    ThreadPool pool;
    ASSERT_FALSE(pool.setNumThreads(threads - 1).isError());
    ParallelProcessor processor;
    processor.setThreadPool(&pool);
    processor.setNumThreads(threads);
    const std::thread::id caller = std::this_thread::get_id();
    // The second run has to wake the workers.
    for (int run = 0; run < 2; ++run) {
        // No job ends before all have begun, so each needs a thread of its own.
        test::Progress begun;
        std::atomic<bool> waitedInVain{false};
        std::mutex lock;
        std::vector<clockid_t> workerClocks;
        processor.planes(threads, [&](int) {
            begun.step();
            // After one job has waited in vain the others skip the wait, so a failure ends
            // quickly.
            if (!waitedInVain && !begun.reaches(threads))
                waitedInVain = true;
            const std::lock_guard<std::mutex> locked(lock);
            // The caller is left out because it stays awake to measure, and its clock would keep
            // running.
            if (std::this_thread::get_id() != caller)
                pthread_getcpuclockid(pthread_self(), &workerClocks.emplace_back());
        });
        ASSERT_FALSE(waitedInVain) << run;

        // However busy the machine is, the processor time of a thread that sleeps stands still.
        const auto workerTime = [&] {
            std::chrono::nanoseconds sum{};
            for (const clockid_t clock : workerClocks) {
                timespec time{};
                clock_gettime(clock, &time);
                sum += std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
            }
            return sum;
        };
        // Workers may still be on their way to sleep when planes() returns, so the measurement is
        // repeated until 100 milliseconds pass without any processor time.
        ASSERT_TRUE(test::becomesTrue([&] {
            const auto before = workerTime();
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
            return workerTime() == before;
        }));
    }
}

TEST(ParallelProcessor, UsesNoMoreWorkersThanItMay)
{
    ThreadPool pool;
    ASSERT_FALSE(pool.setNumThreads(7).isError());
    ParallelProcessor processor;
    processor.setThreadPool(&pool);
    processor.setNumThreads(2);
    std::mutex lock;
    std::set<std::thread::id> threads;
    processor.stripes(2000, [&](const Stripe&) {
        // Keeps a thread busy long enough for further workers to join in, if they were allowed to.
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        const std::lock_guard<std::mutex> locked(lock);
        threads.insert(std::this_thread::get_id());
    });
    // The caller counts as one of the two. One thread may also happen to take all the stripes,
    // hence no exact number.
    EXPECT_LE(threads.size(), 2u);
}

TEST(ParallelProcessor, RunsEveryJobAndJoinsWhatTheyThrow)
{
    ThreadPool pool;
    ASSERT_FALSE(pool.setNumThreads(3).isError());
    for (const ThreadingModel model : {ThreadingModel::ThreadPool, ThreadingModel::OpenMP, ThreadingModel::Native}) {
        ParallelProcessor processor;
        processor.setThreadPool(&pool);
        processor.setThreadingModel(model);
        // Until setNumThreads() has been called, both calls throw, whatever the threading model.
        EXPECT_THROW(processor.stripes(10, [](const Stripe&) {}), ErrorValue);
        EXPECT_THROW(processor.planes(3, [](int) {}), ErrorValue);

        // Asks for more threads than the pool has workers, which must not lose any rows.
        processor.setNumThreads(7);
        for (int repetition = 0; repetition < 200; ++repetition) {
            std::atomic<int> rows{0};
            processor.stripes(1000, [&](const Stripe& stripe) { rows += stripe.rows; });
            ASSERT_EQ(rows, 1000);
        }
        std::atomic<int> finished{0};
        // An exception in a job is caught and kept while the remaining jobs run, so all 20 finish.
        const ErrorValue result = processor.run(20, [&](int index) {
            ++finished;
            if (index == 3)
                throw ErrorValue(5, "three");
            if (index == 8)
                throw std::runtime_error("eight");
        });
        EXPECT_EQ(finished, 20);
        // Both errors are joined with job 8 on top. The runtime_error has no code, so the 5 comes
        // from job 3.
        EXPECT_EQ(result.message(), "eight\n  - three");
        EXPECT_EQ(result.code(), 5);
    }
    // The pool can also shrink after use, here from three workers to one.
    pool.setNumThreads(1);
    EXPECT_EQ(pool.getNumThreads(), 1);
}

}

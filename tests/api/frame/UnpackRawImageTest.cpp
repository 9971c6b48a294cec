/*
 * Unpacks random words with unpackRawImage on varying thread counts and expects exactly what a
 * single unpackSamples call over all whole groups gives.
 */
#include "api/frame/UnpackRawImage.h"
#include "foundation/PackedSamples.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace KovaRawPrivate
{

TEST(UnpackRawImage, GivesTheSameSamplesWithAnyNumberOfThreads)
{
    // The division into groups below rounds down, so samples left over after the last whole group
    // must keep this value in both results.
    constexpr std::uint16_t untouched = 0xFFFF;
    Kova::ThreadPool pool;
    pool.setNumThreads(3);
    Kova::ParallelProcessor parallel;
    parallel.setThreadPool(&pool);
    // A fixed seed keeps the input the same on each run.
    std::mt19937 noise(1);

    for (const auto& [width, height] : {std::pair{96, 10}, {8, 7}, {9, 7}, {7, 1}}) {
        const std::size_t count = std::size_t(width) * std::size_t(height);
        const std::size_t groups = count / Kova::samplesPerGroup;
        std::vector<std::uint32_t> packed(count);
        for (std::uint32_t& word : packed)
            word = noise();
        std::vector<std::uint16_t> expected(count, untouched);
        Kova::unpackSamples(packed.data(), expected.data(), groups);
        // Goes from one thread to more than the three in the pool, and to more than the smallest
        // image has samples.
        for (const int threads : {1, 4, 7, 16}) {
            parallel.setNumThreads(threads);
            std::vector<std::uint16_t> samples(count, untouched);
            EXPECT_FALSE(unpackRawImage(parallel, packed.data(), samples.data(), width, height).isError());
            EXPECT_EQ(samples, expected) << width << "x" << height << " on " << threads;
        }
    }
    parallel.setNumThreads(0);
    // With zero threads the call has to return 1900 before it touches the null pointers.
    EXPECT_EQ(unpackRawImage(parallel, nullptr, nullptr, 8, 8).code(), 1900);
}

}

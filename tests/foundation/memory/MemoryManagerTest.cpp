/*
 * Exercises a pool that keeps released blocks and hands them out again by size, and the way a
 * failed allocation is reported. totalBytes() counts released blocks as well as those in use,
 * until collectGarbage() gives the released ones back.
 */
#include "foundation/memory/MemoryManager.h"

#include "foundation/memory/MemDescriptor.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace Kova::Memory
{
namespace
{

void* request(MemoryManager& pool, std::size_t size)
{
    void* block = nullptr;
    EXPECT_FALSE(pool.requestMemory(block, size).isError());
    return block;
}

class FailingAllocator : public StandardMemAllocator
{
public:
    ErrorValue allocate(void*&, std::size_t) override { return ErrorValue("no %s", "room"); }
    // A holder that clones the allocator it is given must get one that fails as well.
    std::unique_ptr<MemAllocator> clone() const override { return std::make_unique<FailingAllocator>(); }
};

}

TEST(MemoryManager, ReusesBlocksOfExactlyTheirSize)
{
    MemoryManager pool;
    void* const first = request(pool, 1000);
    void* released = first;
    pool.releaseMemory(released, 1000);
    EXPECT_EQ(released, nullptr);
    EXPECT_EQ(request(pool, 1000), first);
    EXPECT_EQ(pool.totalBytes(), 1000u);

    void* other = request(pool, 999);
    EXPECT_EQ(pool.totalBytes(), 1999u);

    void* const second = request(pool, 1000);
    EXPECT_NE(second, first);
    for (void* block : {first, second})
        pool.releaseMemory(block, 1000);
    // With both blocks free, the one at the lower address is chosen.
    EXPECT_EQ(request(pool, 1000), std::min(first, second));

    void* wrong = other;
    pool.releaseMemory(wrong, 1000);
    EXPECT_EQ(wrong, other) << "a block of another size stays in use";
    // Three blocks make 2999 bytes here. The free one of 1000 goes; the two in use leave 1000 +
    // 999 = 1999.
    pool.collectGarbage();
    EXPECT_EQ(pool.totalBytes(), 1999u);
    pool.releaseMemory(other, 999);
    pool.collectGarbage();
    EXPECT_EQ(pool.totalBytes(), 1000u);
}

TEST(MemoryManager, ReportsExhaustedMemory)
{
    MemoryManager pool;
    void* block = nullptr;
    EXPECT_EQ(pool.requestMemory(block, std::size_t{1} << 60).message(), "Could not request memory.");
    EXPECT_EQ(block, nullptr);
    EXPECT_EQ(pool.totalBytes(), 0u);
}

TEST(MemDescriptor, ReportsItsAllocatorsFailure)
{
    // A constructor cannot return its error, so it throws, and asResult turns the exception into a
    // value.
    const ErrorValue result = asResult([] { MemDescriptor(16, FailingAllocator()); });
    EXPECT_EQ(result.message(), "failed to allocate memory: no room");
}

}

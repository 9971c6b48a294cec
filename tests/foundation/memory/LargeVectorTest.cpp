/*
 * Checks that copies of a LargeVector share one block until a holder calls data() for writing,
 * while constData() reads without splitting them. The second test puts two holders on two threads,
 * where the write may go into the shared block only after the other holder has let go of it.
 */
#include "foundation/memory/LargeVector.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace Kova
{

TEST(LargeVector, SharesItsBytesUntilOneCopyWrites)
{
    LargeVector<unsigned char> original(6144);
    unsigned char* const bytes = original.data();
    EXPECT_EQ(original.data(), bytes);
    original.attributes["source"] = 1;

    LargeVector<unsigned char> copy = original;
    EXPECT_EQ(copy.constData(), bytes);
    EXPECT_EQ(copy.attributes.size(), 1u);

    copy.data()[7] = 42;
    EXPECT_EQ(original.constData(), bytes);
    EXPECT_EQ(original.constData()[7], 0);
    EXPECT_NE(copy, original);
    copy.data()[7] = 0;
    EXPECT_EQ(copy, original);

    copy = original;
    // The assignment put copy back on the first block, so once original lets go, copy is its only
    // holder and data() has nothing to duplicate.
    original.clear();
    EXPECT_EQ(original.size(), 0u);
    EXPECT_EQ(original.data(), nullptr);
    EXPECT_EQ(copy.size(), 6144u);
    EXPECT_EQ(copy.data(), bytes) << "the last holder writes in place";
}

/// For the thread sanitizer: the flag orders nothing, so the vector must.
TEST(LargeVector, TheLastHolderWritesAfterTheOthersHaveRead)
{
    LargeVector<unsigned char> original(16);
    std::atomic<bool> isDropped{false};
    std::thread reader([&isDropped, copy = original]() mutable {
        EXPECT_EQ(copy.constData()[0], 0);
        copy.clear();
        isDropped.store(true, std::memory_order_relaxed);
    });
    while (!isDropped.load(std::memory_order_relaxed))
        std::this_thread::yield();
    original.data()[0] = 1;
    reader.join();
}

}

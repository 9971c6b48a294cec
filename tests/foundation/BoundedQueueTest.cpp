/*
 * Checks a queue shared by two threads: messages leave in the order they were posted, a post to a
 * full queue waits, and clearing releases the held messages and wakes waiting threads.
 */
#include "foundation/BoundedQueue.h"

#include <gtest/gtest.h>

#include <future>
#include <memory>

namespace Kova
{
using namespace std::chrono_literals;

TEST(BoundedQueue, KeepsOrderAndLimitBetweenThreads)
{
    BoundedQueue<int> queue(2);
    const auto poster = std::async(std::launch::async, [&] {
        for (int i = 0; i < 2000; ++i)
            queue.post(i);
    });
    for (int i = 0; i < 2000; ++i) {
        EXPECT_LE(queue.size(), 2u);
        EXPECT_EQ(queue.get(), i);
    }
}

TEST(BoundedQueue, ClearingFreesMessagesAndWakesWhoWaits)
{
    BoundedQueue<std::shared_ptr<int>> queue(1);
    const auto dropped = std::make_shared<int>(1);
    queue.post(dropped);
    const auto poster = std::async(std::launch::async, [&] { queue.post(std::make_shared<int>(2)); });
    EXPECT_EQ(poster.wait_for(20ms), std::future_status::timeout);
    queue.clear();
    EXPECT_EQ(dropped.use_count(), 1);
    EXPECT_EQ(*queue.get().value(), 2);

    auto receiver = std::async(std::launch::async, [&] { return queue.get(); });
    // The receiver may not be waiting yet when a clear happens, so clearing is repeated until
    // get() returns without a message.
    while (receiver.wait_for(1ms) == std::future_status::timeout)
        queue.clear();
    EXPECT_FALSE(receiver.get());
}

}

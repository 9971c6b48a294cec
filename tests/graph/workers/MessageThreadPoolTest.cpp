/*
 * Posts frames to a MessageThreadPool and shuts it down while some may still be waiting, checking
 * that consumers finish the queue and that their errors arrive in the shared MeState.
 */
#include "graph/workers/MessageThreadPool.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace Kova
{

TEST(MessageThreadPool, FinishesWhatWaitsBeforeItShutsDown)
{
    MeState errors;
    MessageThreadPool pool(errors, 2);
    std::atomic<int> sum{0};
    const auto consumer = [&](const ImageDefinition& frame) {
        sum += frame.count;
        return frame.count == 7 ? ErrorValue("seven") : ErrorValue();
    };
    // Nobody takes this one.
    pool.post({"", "", 10000});
    // Must return although a frame is waiting and there is no consumer. Its 10000 must not turn up
    // in the sum later.
    pool.shutDown();

    for (int i = 0; i < 3; ++i)
        ASSERT_FALSE(pool.addConsumer(consumer).isError());
    for (int count = 1; count <= 100; ++count)
        pool.post({"", "", count});
    pool.shutDown();
    // 1 + 2 + ... + 100 = 5050, so each frame was consumed once, and the error at 7 stopped
    // nothing.
    EXPECT_EQ(sum, 5050);
    EXPECT_EQ(errors.getLastError().message(), "seven");
}

TEST(MessageThreadPool, ShutsDownAlthoughTheQueueIsClearedMeanwhile)
{
    MeState errors;
    MessageThreadPool pool(errors);
    pool.addConsumer([&](const ImageDefinition&) {
        // Gives shutDown() time to start waiting before the queue is emptied under it.
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        pool.clear();
        return ErrorValue();
    });
    pool.post({});
    pool.shutDown();
}

}

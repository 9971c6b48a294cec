/*
 * Checks SaveThread, which writes images in the background in the order of the save calls. save
 * starts the thread when needed and blocks while the queue is full; wait lets the queue finish,
 * ends the thread and returns a remembered error; clearQueue drops what has not begun.
 * HeldSequence holds an image in the middle of its write, so that a test can act on the queue
 * meanwhile.
 */
#include "io/sequence/output/FileOutputManager.h"
#include "support/LogCapture.h"
#include "support/Progress.h"
#include "support/ScriptedSequence.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include <fnmatch.h>

namespace Kova
{
using namespace test;

namespace
{

using Names = std::vector<std::string>;

/// Saves an image only when the test lets it.
struct HeldSequence : ScriptedSequence
{
    HeldSequence()
    {
        // The nth save goes on only after allowed has been stepped n times, so step(2) frees two
        // images.
        save = [this](int) {
            begun.step();
            EXPECT_TRUE(allowed.reaches(begun.count()));
            return ErrorValue();
        };
    }
    Progress begun;
    Progress allowed;
};

}

TEST(SaveThread, WritesInOrderAndStartsAnewAfterEachWait)
{
    const auto sequence = std::make_shared<ScriptedSequence>();
    Names expected;
    {
        FileOutputManager manager;
        manager.setSaveThread(std::make_unique<SaveThread>());
        SaveThread& thread = *manager.saveThread();
        EXPECT_EQ(thread.wait().message(), "");
        // Three-digit numbers match the padded file names, as in frame001.raw, without padding
        // them here.
        for (int number = 100; number < 300; ++number) {
            EXPECT_EQ(thread.save({}, sequence, frameNumbered(number)).message(), "");
            expected.push_back("frame" + std::to_string(number) + ".raw");
            if (number % 7 == 0) {
                EXPECT_EQ(thread.wait().message(), "");
                EXPECT_EQ(sequence->written, expected);
            }
        }
    }
    // The last wait came at 294, so images 295 to 299 show that the destructors finish the queue.
    EXPECT_EQ(sequence->written, expected);
    EXPECT_EQ(sequence->text, "take");
}

TEST(SaveThread, HoldsBackAThirdImageUntilThereIsRoom)
{
    const auto sequence = std::make_shared<HeldSequence>();
    const auto dropped = std::make_shared<ScriptedSequence>();
    SaveThread thread;
    thread.save({}, sequence, frameNumbered(1));
    thread.save({}, dropped, frameNumbered(2));
    thread.save({}, dropped, frameNumbered(3));
    // Image 1 is held in its write while 2 and 3 fill the queue, so this save blocks and needs a
    // thread of its own.
    auto fourth = std::async(std::launch::async, [&] { thread.save({}, sequence, frameNumbered(4)); });
    EXPECT_EQ(fourth.wait_for(std::chrono::milliseconds(20)), std::future_status::timeout);

    thread.clearQueue();
    fourth.get();
    // A count of one means that the queue has let go of both dropped images.
    EXPECT_EQ(dropped.use_count(), 1);
    sequence->allowed.step(2);
    thread.wait();
    EXPECT_EQ(sequence->written, (Names{"frame001.raw", "frame004.raw"}));
    EXPECT_EQ(dropped->written, Names());
}

TEST(SaveThread, EndsThoughItsQueueIsClearedDuringTheWait)
{
    const LogCapture log;
    const auto sequence = std::make_shared<HeldSequence>();
    SaveThread thread;
    thread.save({}, sequence, frameNumbered(1));
    // Image 1 must have left the queue by now, or clearQueue would drop it.
    ASSERT_TRUE(sequence->begun.reaches(1));
    auto waiting = std::async(std::launch::async, [&] { thread.wait(); });
    EXPECT_TRUE(becomesTrue([&] { return log.contains("wait: Waiting for thread to shutdown."); }));
    thread.clearQueue();
    // One step is for image 1, the other for image 2, which is saved after the thread has ended.
    sequence->allowed.step(2);
    waiting.get();

    thread.save({}, sequence, frameNumbered(2));
    thread.wait();
    EXPECT_EQ(sequence->written, (Names{"frame001.raw", "frame002.raw"}));
}

TEST(SaveThread, GoesOnAfterAFailureAndRemembersIt)
{
    const struct
    {
        std::function<ErrorValue()> fail;
        // A pattern for fnmatch, since some messages contain the id of the thread.
        const char* error;
        const char* line;
    } cases[] = {
        {[] { return ErrorValue("full"); }, "full", "~SaveThread: full"},
        {[]() -> ErrorValue { throw ErrorValue("full"); }, "full", "svc: Error 'full' in thread "},
        {[]() -> ErrorValue { throw std::runtime_error("full"); },
         "std::exception in thread [0-9a-f]*: full (std::runtime_error).", "svc: full. (std::runtime_error)"},
        {[]() -> ErrorValue { throw 1; }, "UNKNOWN ERROR occured in thread [0-9a-f]*", "svc: UNKNOWN ERROR"},
    };
    for (const auto& tested : cases) {
        const LogCapture log;
        const auto sequence = std::make_shared<ScriptedSequence>();
        sequence->save = [&](int number) { return number == 1 ? tested.fail() : ErrorValue(); };
        {
            SaveThread thread;
            thread.save({}, sequence, frameNumbered(1));
            thread.save({}, sequence, frameNumbered(2));
            const std::string error = thread.wait().message();
            EXPECT_EQ(fnmatch(tested.error, error.c_str(), 0), 0) << error;
        }
        EXPECT_EQ(sequence->written, Names{"frame002.raw"});
        // Checked after the scope, because in the first case it is the destructor that writes the
        // line.
        EXPECT_TRUE(log.contains(tested.line)) << log.text();
        EXPECT_TRUE(log.contains("svc: Writing image 2: frame002.raw"));
    }
}

}

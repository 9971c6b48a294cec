/*
 * Checks ReadManager, which reads frames from a provider on its own thread into a buffer, for
 * recording, playback or live view. Rig wires a reader to a scripted provider, a recording buffer,
 * a monitor and an input manager, whose frame signal advances a counter that tests can wait on. A
 * test sets up the reader, starts it with setMode and waits with ends or reaches. The later tests
 * stop, restart and destroy readers while frames are in progress.
 */
#include "io/sequence/input/ReadManager.h"

#include "io/sequence/input/InputManager.h"
#include "io/sequence/input/ScriptedProvider.h"
#include "support/LogCapture.h"
#include "support/Progress.h"

#include <gtest/gtest.h>

#include <optional>
#include <stdexcept>

namespace Kova
{
using namespace test;

namespace
{

/// A reader with all that it needs. It is the last member, so that its thread ends first.
struct Rig
{
    Rig()
    {
        recording.createElements(sizeof(int));
        inputs->addInput(node, "camera", {});
        inputs->frameSignal().connect([this](const InputManager::FrameEvent&) { frames.step(); });
        reader.emplace(setup()).setImageProvider(&provider);
    }
    ReadManager::Setup setup() { return {2, 1, &recording, &monitor, inputs.get(), node, "camera"}; }
    bool ends()
    {
        return becomesTrue([this] { return !reader->isRunning(); });
    }
    std::vector<int> numbers()
    {
        // The lock keeps the reader's thread from changing the buffer during the walk, which ends
        // at the first index without an element.
        const std::lock_guard lock(reader->getFrameLock());
        std::vector<int> held;
        while (const Buffer::Element element = reader->getBuffer()->getElement(int(held.size())))
            held.push_back(ScriptedProvider::numberIn(*element));
        return held;
    }

    const ElementIdHashedString node{"Input", "a"};
    Progress frames;
    PerformanceMonitor monitor;
    // Held by pointer, so that a test can destroy the manager while the reader still lives.
    std::unique_ptr<InputManager> inputs = std::make_unique<InputManager>(monitor);
    Buffer recording;
    ScriptedProvider provider;
    std::optional<ReadManager> reader;
};

}

TEST(ReadManager, RecordsItsRangeOnceAndPlaysItInALoop)
{
    // Declared before the rig, because the provider's function can write to it until the rig is
    // gone.
    std::string calls;
    Rig rig;
    rig.provider.onCall = [&](const std::string& call) { return calls += call + ", ", ErrorValue(); };
    rig.reader->setName("take");
    rig.reader->setRange(2, 4, 3);
    EXPECT_EQ(rig.monitor.sensors().back()->name(), "Scripted");
    EXPECT_TRUE(rig.reader->hasRangeChanged());
    ASSERT_EQ(rig.reader->setMode(ReadManager::Record).message(), "");
    EXPECT_FALSE(rig.reader->hasRangeChanged());
    ASSERT_TRUE(rig.ends());
    // Range 2 to 4 takes frames 1 to 3; elements 0 and 1 lie outside it and still hold 0.
    EXPECT_EQ(rig.numbers(), (std::vector<int>{0, 0, 1, 2, 3}));
    EXPECT_EQ(calls, "start, open take, read, read, read, stop, close, ");
    EXPECT_EQ(rig.frames.count(), 3);

    ASSERT_EQ(rig.reader->setMode(ReadManager::Playback).message(), "");
    // Playback begins at element 4, which holds 3, and then wraps to element 2, the start of the
    // range, which holds 1.
    for (const int expected : {3, 1, 2, 3}) {
        EXPECT_EQ(ScriptedProvider::numberIn(*rig.reader->getBuffer()->nextElement()), expected);
        rig.reader->getBuffer()->advance();
    }

    // With -1 for the limits the whole buffer is recorded. The provider goes on counting, so the
    // five elements get 4 to 8.
    rig.reader->setRange(-1, -1, -1);
    ASSERT_EQ(rig.reader->setMode(ReadManager::Record).message(), "");
    ASSERT_TRUE(rig.ends());
    EXPECT_EQ(rig.numbers(), (std::vector<int>{4, 5, 6, 7, 8}));
}

TEST(ReadManager, ShowsTheLatestFramesUntilAHandlerStopsIt)
{
    for (const bool hasAllocator : {false, true}) {
        Rig rig;
        rig.provider.hasAllocator = hasAllocator;
        // Set again, because the rig's constructor gave the provider to the reader while
        // hasAllocator was still false.
        rig.reader->setImageProvider(&rig.provider);
        rig.inputs->frameSignal().connect([&](const InputManager::FrameEvent& event) {
            if (event.frameNumber == 2) {
                // On a running reader this succeeds without ending the live view: with an
                // allocator the buffer holds three frames at the end, not the five of a recording.
                EXPECT_EQ(rig.reader->setMode(ReadManager::Record).message(), "");
            }
            if (event.frameNumber == 7)
                rig.reader->stop();
        });
        ASSERT_EQ(rig.reader->setMode(ReadManager::LiveView).message(), "");
        ASSERT_TRUE(rig.ends());
        EXPECT_EQ(rig.numbers(), hasAllocator ? (std::vector<int>{5, 6, 7}) : (std::vector<int>{3, 4, 5, 6, 7}));
        rig.reader.reset();
    }
}

TEST(ReadManager, RefusesModesThatItCannotServe)
{
    ReadManager bare({});
    EXPECT_EQ(bare.setMode(0).message(), "internal error: playback buffer is NULL");
    EXPECT_EQ(bare.setMode(2).message(), "internal error: recording buffer is NULL");
    EXPECT_EQ(bare.setMode(7).message(), "Invalid mode 7");
    EXPECT_EQ(bare.getMode(), 7u);

    const LogCapture log;
    Rig rig;
    // Without elements, playback finds nothing and recording finds the wrong size. Further down
    // the size is right, but the elements were created with a null allocator.
    rig.recording.release();
    EXPECT_EQ(rig.reader->setMode(1).message(), "Cannot playback, buffer is empty");
    EXPECT_EQ(rig.reader->setMode(2).message(), "Buffer has wrong size, please adjust");
    rig.recording.createElements(sizeof(int), nullptr);
    EXPECT_EQ(rig.reader->setMode(2).message(), "Cannot record, recording buffer has not been created");

    rig.provider.hasAllocator = true;
    rig.provider.onCall = [](const std::string& call) { return ErrorValue("no %s", call); };
    rig.reader->setImageProvider(&rig.provider);
    EXPECT_TRUE(log.contains("allocateBuffers: no allocator"));
    EXPECT_EQ(rig.reader->setMode(3).message(), "Cannot start live view, buffer has not been created");
    EXPECT_FALSE(rig.reader->isRunning());
}

TEST(ReadManager, KeepsWhatAProviderThrowsAndDoesNotSitOutThePause)
{
    const LogCapture log;
    Rig rig;
    rig.provider.onCall = [](const std::string& call) {
        return call == "read" ? throw std::runtime_error("cable") : ErrorValue();
    };
    // With the whole pause after each of them, these frames would take 10 seconds.
    const auto begin = std::chrono::steady_clock::now();
    for (int frame = 1; frame <= 20; ++frame) {
        ASSERT_EQ(rig.reader->setMode(ReadManager::Record).message(), "");
        ASSERT_TRUE(rig.frames.reaches(frame));
        rig.reader->stop();
    }
    rig.reader.reset();
    // 10 seconds for 20 frames make a pause of half a second each, so staying under 9 shows that
    // stopping cuts pauses short.
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(9));
    EXPECT_EQ(rig.recording.getElement(0)->error.message(), "Scripted failed\n  - cable");
    EXPECT_TRUE(log.contains("run: Scripted failed"));
}

TEST(ReadManager, CountsAsRunningAfterAFailedStartOrStopUntilItIsStopped)
{
    for (const std::string failing : {"start", "stop"}) {
        const LogCapture log;
        bool hasFailed = false;
        Rig rig;
        rig.provider.onCall = [&](const std::string& call) {
            // The exchange is reached for the failing call alone and returns false just the first
            // time, so exactly one call fails.
            return call == failing && !std::exchange(hasFailed, true) ? ErrorValue("no %s", call) : ErrorValue();
        };
        rig.reader->setMode(ReadManager::Record);
        ASSERT_TRUE(becomesTrue([&] { return log.contains("run: no " + failing); }));
        EXPECT_TRUE(rig.reader->isRunning());
        rig.reader->stop();
        rig.reader->setMode(ReadManager::Record);
        ASSERT_TRUE(rig.ends());
        // A run fills five elements. A failed start records nothing, so the second run alone makes
        // 5; a failed stop comes after five frames, which makes 10.
        EXPECT_EQ(rig.frames.count(), failing == "start" ? 5 : 10);
    }
}

TEST(ReadManager, IsWaitedForByItsInputManager)
{
    Progress reading;
    std::atomic<bool> hasStopped{false};
    Rig rig;
    rig.provider.onCall = [&](const std::string& call) {
        if (call == "read") {
            reading.step();
            // This waits on the reader's own thread until the reader no longer counts as running,
            // so the manager is destroyed in the middle of a read.
            EXPECT_TRUE(rig.ends());
        }
        // Each call overwrites the flag, so it is true at the end only if stop was the last one.
        hasStopped = call == "stop";
        return ErrorValue();
    };
    rig.reader->setMode(ReadManager::LiveView);
    ASSERT_TRUE(reading.reaches(1));
    rig.inputs.reset();
    EXPECT_TRUE(hasStopped);
    EXPECT_EQ(rig.reader->getInputManager(), nullptr);
    EXPECT_EQ(rig.reader->getBuffer()->getPosition(), -1);
}

TEST(ReadManager, IsSteeredFromEverywhereInTheMiddleOfFrames)
{
    for (unsigned round = 0; round < 24; ++round) {
        Rig rig;
        ReadManager::Setup otherSetup = rig.setup();
        // Both readers run at once and must not share the recording buffer.
        otherSetup.recordingBuffer = nullptr;
        ReadManager other(otherSetup);
        dynamic_cast<TestPatternProvider&>(*other.getImageProvider()).setFrameRate(500.0);
        ReadManager& reader = *rig.reader;

        // Each reader's thread restarts itself and the other one, and so does whoever activates nodes.
        const auto restart = [&] {
            for (ReadManager* each : {&reader, &other}) {
                each->stop();
                EXPECT_EQ(each->setMode(ReadManager::LiveView).message(), "");
            }
        };
        rig.inputs->frameSignal().connect([&](const InputManager::FrameEvent& event) {
            if (event.frameNumber > round % 2)
                restart();
        });
        rig.inputs->activationSignal().connect([&](const auto&, const auto&, bool) { restart(); });

        ScriptedProvider second;
        for (unsigned step = 0; step < 8; ++step) {
            // Even steps pass one node and odd steps none, so each step changes the activation and
            // raises its signal.
            rig.inputs->activateRootNodes(std::vector<ElementIdHashedString>(1 - step % 2, rig.node));
            EXPECT_TRUE(rig.frames.reaches(rig.frames.count() + 1));
            // The last step, 7, is odd and puts the rig's own provider back, because second is
            // destroyed before the rig.
            reader.setImageProvider(step % 2 ? &rig.provider : &second);
            reader.setName(std::to_string(step));
            reader.setRange(int(step % 3), 3, 0);
            reader.stop();
            EXPECT_EQ(reader.setMode((round + step) % 4).message(), "");
        }
        // The handlers refer to restart and other, which are destroyed before the rig, so the
        // manager and its signals must end here.
        rig.inputs.reset();
        EXPECT_FALSE(reader.isRunning() || other.isRunning());
    }
}

TEST(ReadManager, IsNotRevivedByAHandlerWhileItIsDestroyed)
{
    for (int round = 0; round < 20; ++round) {
        Rig rig;
        // The handler keeps the reader's plain address, since the optional itself changes while
        // reset runs.
        rig.inputs->frameSignal().connect([reader = &*rig.reader](const InputManager::FrameEvent&) {
            reader->stop();
            reader->setMode(ReadManager::LiveView);
        });
        rig.reader->setMode(ReadManager::LiveView);
        ASSERT_TRUE(rig.frames.reaches(round % 4));
        rig.reader.reset();
    }
}

}

/*
 * Checks how InputManager registers inputs, signals their activation and their frames, and keeps
 * frames apart. Nodes become active through activateRootNodes, and notifyFrame then raises an
 * event that says whether the frame ends the sequence. SequenceLocker lets one thread at a time
 * through a frame.
 */
#include "io/sequence/input/InputManager.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace Kova
{

TEST(InputManager, TellsRegisteredInputsAndEndsSequences)
{
    const ElementIdHashedString first("Input", "a");
    const ElementIdHashedString second("Input", "b");
    std::vector<bool> ends;
    std::vector<std::string> activations;
    {
        PerformanceMonitor monitor;
        InputManager manager(monitor);
        EXPECT_FALSE(manager.hasInput(first));
        manager.notifyFrame(first, "file", 1);

        InputManager::InputParameter parameter;
        parameter.value = "out";
        manager.addInput(first, "file", parameter);
        manager.addInput(second, "file", parameter);
        EXPECT_EQ(manager.getInputParameters(first), std::vector<std::string>{"file"});
        EXPECT_EQ(manager.getInputParameter(first, "file"), "out");
        EXPECT_EQ(manager.getInputParameter(first, "other"), "");

        // The handler calls back into the manager, which would deadlock if the signal were raised
        // under a lock that hasInput takes.
        manager.activationSignal().connect([&](const ElementIdHashedString& node, const std::string&, bool isActive) {
            activations.push_back(node.second() + (isActive ? "+" : "-"));
            EXPECT_TRUE(manager.hasInput(node));
        });
        manager.frameSignal().connect(
            [&](const InputManager::FrameEvent& event) { ends.push_back(event.isEndOfSequence); });
        manager.activateRootNodes({first, second});
        manager.notifyFrame(first, "file", 1);
        manager.notifyFrame(second, "file", 1);
        // a stays active and is not announced again, while b gets its minus. With both active it
        // took b's frame to end the sequence; now a's frame ends it alone.
        manager.activateRootNodes({first});
        manager.notifyFrame(first, "file", 2);
    }
    // The manager is destroyed by now, and its end has added no minus for a.
    EXPECT_EQ(activations, (std::vector<std::string>{"a+", "b+", "b-"}));
    EXPECT_EQ(ends, (std::vector<bool>{false, true, true}));
}

TEST(InputManager, LetsOneFrameRunAtATime)
{
    PerformanceMonitor monitor;
    InputManager manager(monitor);
    std::atomic<int> inside{0};
    const auto runFrames = [&] {
        for (int i = 0; i < 200; ++i) {
            const InputManager::SequenceLocker locker(manager);
            EXPECT_EQ(++inside, 1);
            --inside;
        }
    };
    std::thread other(runFrames);
    runFrames();
    other.join();
}

}

/*
 * Runs a loop of two steps and checks when a context is requested, used and released.
 */
#include "ostra/Thread.h"

#include "ostra/Gl.h"
#include "support/EglContextManager.h"

#include <gtest/gtest.h>

namespace ostra
{
namespace
{

struct TwoSteps : ostraCtxThread
{
    using ostraCtxThread::ostraCtxThread;

    void iterate() override
    {
        hadContext.push_back(hasCurrentContext());
        if (hadContext.size() == 2)
            requestStop();
    }

    std::vector<bool> hadContext;
};

TEST(ContextThread, HoldsAContextAroundItsLoopOnlyWhereTheGpuAsks)
{
    for (const bool asks : {false, true}) {
        Kova::test::EglContextManager manager;
        // The second argument decides: with 4 the loop holds a context, with 3 it does without.
        Gpu gpu(&manager, asks ? 4 : 3);
        TwoSteps thread(&gpu);
        thread.prepare();
        thread.run();
        EXPECT_EQ(thread.hadContext, std::vector<bool>(2, asks));
        using Calls = std::vector<std::string>;
        EXPECT_EQ(manager.calls, (asks ? Calls{"request", "use", "release"} : Calls{}));

        // The stop request still holds, so a second run adds no step.
        thread.run();
        EXPECT_EQ(thread.hadContext.size(), 2u);
    }
}

}
}

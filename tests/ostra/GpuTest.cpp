/*
 * Tests who keeps a context manager alive and how memory that can't be freed is reported.
 */
#include "ostra/Gpu.h"

#include "ostra/CudaMemory.h"
#include "support/EglContextManager.h"

#include <gtest/gtest.h>

namespace ostra
{

using Kova::test::EglContextManager;

TEST(Gpu, FallsBackOnAManagerOfItsOwnWhichItsCopiesKeep)
{
    EglContextManager borrowed;
    auto owned = std::make_shared<EglContextManager>();
    const std::weak_ptr<ContextManager> watched = owned;
    Gpu copy(&borrowed);
    copy.setOwnedContextManager(owned);
    EXPECT_EQ(&copy.contextManager(), &borrowed);
    {
        Gpu first;
        first.setOwnedContextManager(std::move(owned));
        // Until here the borrowed manager took precedence over the owned one. The assignment drops
        // it and shares first's manager, which copy alone keeps alive once first is gone.
        copy = Gpu(first);
    }
    EXPECT_EQ(&copy.contextManager(), watched.lock().get());
    copy = Gpu();
    EXPECT_TRUE(watched.expired());
}

TEST(CudaMemory, SaysOnceThatItCannotFreeAnAllocation)
{
    char device = 0;
    testing::internal::CaptureStderr();
    {
        CudaMemory memory(nullptr);
        memory.storage().devicePointer = &device;
        memory.storage().rows = 1;
        EXPECT_EQ(memory.storageOp().message().find("Compiled without CUDA: ostra/CudaMemory.cpp:"), 0u);
        EXPECT_EQ(memory.storage().rows, 0u);
        EXPECT_FALSE(memory.storageOp().isError());
        // This temporary dies at the end of the statement while it holds a pointer. A destructor
        // can't return a result, so the message goes to the error output instead.
        CudaMemory(memory).storage().devicePointer = &device;
    }
    const std::string printed = testing::internal::GetCapturedStderr();
    EXPECT_EQ(printed.find("Compiled without CUDA: "), 0u);
    EXPECT_EQ(printed.find('\n'), printed.size() - 1);
}

}

/*
 * Checks that memory requests go to the host's functions once they are set, and to the internal
 * pool when they are not. A clone carries the host functions along, and host errors come back as
 * internal errors with a code and text.
 */
#include "api/KovaRawExternalMemAllocator.h"

#include <gtest/gtest.h>

#include <string>

namespace KovaRawPrivate
{

using KovaRaw::ErrorValue;

TEST(KovaRawExternalMemAllocator, CallsTheHostOrTakesFromThePool)
{
    // Log of host calls, "a" or "d" plus the size. It is also the user data.
    std::string calls;
    const KovaRaw::KovaRawMemoryAllocator host{[](void*& memory, std::uint64_t size, void* userData) {
                                                   // Returning the user data as the memory lets the
                                                   // test recognise the host's answer without
                                                   // allocating.
                                                   memory = userData;
                                                   *static_cast<std::string*>(userData) += "a" + std::to_string(size);
                                                   return ErrorValue();
                                               },
                                               [](void*&, std::uint64_t size, void* userData) {
                                                   *static_cast<std::string*>(userData) += "d" + std::to_string(size);
                                                   // The text formats to "100%n"; formatting it twice
                                                   // would read %n as a conversion. Size 1 gives no
                                                   // code, so 2500 is filled in.
                                                   return size == 1 ? ErrorValue("100%%n") : ErrorValue(7, "own code");
                                               },
                                               &calls};

    KovaRawExternalMemAllocator allocator;
    ASSERT_FALSE(allocator.set(host).isError());
    // The refused set leaves the earlier host in place, as the clone made next shows.
    EXPECT_EQ(allocator.set({host.allocateFunction, nullptr, nullptr}).getErrorCode(), 2600);

    const auto clone = allocator.clone();
    void* memory = nullptr;
    // Null memory never reaches the host: the log starts with "a5", not "d5".
    EXPECT_FALSE(clone->deallocate(memory, 5).isError());
    EXPECT_FALSE(clone->allocate(memory, 5).isError());
    EXPECT_EQ(memory, &calls);
    const Kova::ErrorValue withoutCode = clone->deallocate(memory, 1);
    EXPECT_EQ(withoutCode.code(), 2500);
    EXPECT_EQ(withoutCode.message(), "100%n");
    EXPECT_EQ(clone->deallocate(memory, 2).code(), 7);
    EXPECT_EQ(calls, "a5d1d2");

    ASSERT_FALSE(allocator.set({}).isError());
    EXPECT_FALSE(allocator.allocate(memory, 5).isError());
    EXPECT_NE(memory, &calls);
    EXPECT_FALSE(allocator.deallocate(memory, 5).isError());
    EXPECT_EQ(memory, nullptr);
    EXPECT_EQ(calls, "a5d1d2");
}

}

// This replaces `new` and `delete` for the whole program, and a sanitizer can no longer check that they are paired. So
// the tests in this folder have a program to themselves.

#include "shortage/MemoryShortage.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <new>

namespace
{

std::atomic<bool> isWatching{false};
std::atomic<bool> isLasting{false};
std::atomic<long> allocationsLeft{0};

void* allocate(std::size_t size)
{
    if (isWatching)
        if (const long left = allocationsLeft--; left == 0 || (left < 0 && isLasting))
            return nullptr;
    return std::malloc(std::max<std::size_t>(size, 1));
}

}

bool Kova::test::runDuring(MemoryShortage shortage, const std::function<void()>& work)
{
    allocationsLeft = shortage.first;
    isLasting = shortage.isLasting;
    isWatching = true;
    try {
        work();
    } catch (...) {
        isWatching = false;
        throw;
    }
    isWatching = false;
    return allocationsLeft < 0;
}

// A sanitizer brings every form of its own, so none can be left to fall back on another.
void* operator new(std::size_t size)
{
    if (void* memory = allocate(size))
        return memory;
    throw std::bad_alloc();
}
void* operator new[](std::size_t size)
{
    return operator new(size);
}
void* operator new(std::size_t size, const std::nothrow_t&) noexcept
{
    return allocate(size);
}
void* operator new[](std::size_t size, const std::nothrow_t&) noexcept
{
    return allocate(size);
}
void operator delete(void* memory) noexcept
{
    std::free(memory);
}
void operator delete[](void* memory) noexcept
{
    std::free(memory);
}
void operator delete(void* memory, std::size_t) noexcept
{
    std::free(memory);
}
void operator delete[](void* memory, std::size_t) noexcept
{
    std::free(memory);
}
void operator delete(void* memory, const std::nothrow_t&) noexcept
{
    std::free(memory);
}
void operator delete[](void* memory, const std::nothrow_t&) noexcept
{
    std::free(memory);
}

/*
 * Allocates file buffers and keeps large freed ones for reuse, since files are often opened one
 * after another. Sizes are rounded to shared steps, and a freed block goes to a process-wide list,
 * guarded by a mutex, where a later request of the same rounded size finds it. Small or very large
 * blocks go straight to the heap.
 */
#include "io/files/FileBufferAllocator.h"

#include <algorithm>
#include <list>
#include <mutex>
#include <new>

namespace Kova
{
namespace
{

/// The heap keeps smaller blocks by itself.
constexpr std::size_t smallestKept = std::size_t{128} << 10;

bool isKept(std::size_t size)
{
    return size >= smallestKept && size <= FileBufferAllocator::maxIdleBytes;
}

/// Rounded up by less than a quarter, so that files of similar sizes share their blocks.
std::size_t blockSize(std::size_t size)
{
    // For 150000 the step becomes 32768 and the result 163840; 160000 gives the same, so either
    // can reuse the other's block.
    std::size_t step = 1;
    while (step * 8 < size)
        step *= 2;
    return (size + step - 1) / step * step;
}

class IdleBlocks
{
public:
    static IdleBlocks& instance()
    {
        // Never destroyed: a host's static reader may give its block back after every other static object has gone.
        static IdleBlocks* const blocks = new IdleBlocks;
        return *blocks;
    }

    void* take(std::size_t size)
    {
        const std::lock_guard<std::mutex> lock(m_mutex);
        const auto block =
            std::find_if(m_blocks.begin(), m_blocks.end(), [&](const Block& b) { return b.size == size; });
        if (block == m_blocks.end())
            return nullptr;
        void* const memory = block->memory;
        m_bytes -= size;
        m_blocks.erase(block);
        return memory;
    }

    void keep(void* memory, std::size_t size)
    {
        const std::lock_guard<std::mutex> lock(m_mutex);
        m_blocks.push_front({memory, size});
        m_bytes += size;
        // The oldest blocks go first. A block that rounding took above the byte limit is itself
        // freed here; the loop ends at the latest with an empty list and 0 bytes.
        while (m_blocks.size() > FileBufferAllocator::maxIdleBlocks || m_bytes > FileBufferAllocator::maxIdleBytes) {
            ::operator delete(m_blocks.back().memory);
            m_bytes -= m_blocks.back().size;
            m_blocks.pop_back();
        }
    }

    std::size_t bytes()
    {
        const std::lock_guard<std::mutex> lock(m_mutex);
        return m_bytes;
    }

private:
    struct Block
    {
        void* memory;
        std::size_t size;
    };

    std::mutex m_mutex;
    /// The newest first.
    std::list<Block> m_blocks;
    std::size_t m_bytes = 0;
};

}

std::size_t FileBufferAllocator::idleBytes()
{
    return IdleBlocks::instance().bytes();
}

ErrorValue FileBufferAllocator::allocate(void*& memory, std::size_t size)
{
    memory = nullptr;
    if (isKept(size)) {
        // The heap must be asked for the rounded size as well, because deallocate files the block
        // under it. Both test the unrounded size, so the caller has to pass the same one to each.
        size = blockSize(size);
        memory = IdleBlocks::instance().take(size);
    }
    if (!memory)
        memory = ::operator new(size, std::nothrow);
    return memory ? ErrorValue() : ErrorValue("Out of memory.");
}

ErrorValue FileBufferAllocator::deallocate(void*& memory, std::size_t size)
{
    if (memory && isKept(size))
        IdleBlocks::instance().keep(memory, blockSize(size));
    else
        ::operator delete(memory);
    memory = nullptr;
    return {};
}

}

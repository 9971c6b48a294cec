/*
 * Hands out heap blocks and keeps them after release, grouped by exact size with a flag for those
 * in use. requestMemory prefers an idle block and goes to the heap only when its size has none;
 * releaseMemory just lowers the flag, and collectGarbage frees the idle blocks. One mutex guards
 * the pool and the byte count.
 */
#include "foundation/memory/MemoryManager.h"

#include <new>

namespace Kova::Memory
{

MemoryManager& MemoryManager::instance()
{
    // Never destroyed: a host's static decoder outlives every other static object and still returns images.
    static MemoryManager* const manager = new MemoryManager;
    return *manager;
}

MemoryManager::~MemoryManager()
{
    // Takes the mutex itself, so it must not be held here. Blocks that remain afterwards are still
    // marked as in use.
    collectGarbage();
    if (m_total > 0)
        logDebug("~MemoryManager: %lld bytes still in use", m_total);
    for (const auto& [size, blocks] : m_pool) {
        logDebug("~MemoryManager: found unreleased memory block");
        for (const auto& [block, inUse] : blocks)
            ::operator delete(block);
    }
}

ErrorValue MemoryManager::requestMemory(void*& memory, std::size_t size)
{
    const std::lock_guard<std::mutex> lock(m_mutex);
    BlocksInUse& blocks = m_pool[size];
    for (auto& [block, inUse] : blocks) {
        if (!inUse) {
            inUse = true;
            memory = block;
            return {};
        }
    }
    // The nothrow form gives null, which is reported as an error value instead of an exception.
    void* const block = ::operator new(size, std::nothrow);
    if (!block) {
        logError("allocMemory: out of memory");
        return ErrorValue("Could not request memory.");
    }
    // Adding the map node may throw as well; the pool does not know the block then, so it has to
    // be freed here.
    try {
        blocks.emplace(block, true);
    } catch (...) {
        ::operator delete(block);
        throw;
    }
    m_total += size;
    memory = block;
    return {};
}

ErrorValue MemoryManager::releaseMemory(void*& memory, std::size_t size)
{
    const std::lock_guard<std::mutex> lock(m_mutex);
    const auto sized = m_pool.find(size);
    if (sized == m_pool.end()) {
        logDebug("releaseMemory: cannot release unmanaged memory %p of size %d on node %d", memory, size, -1);
        return {};
    }
    const auto found = sized->second.find(memory);
    if (found == sized->second.end()) {
        logDebug("releaseMemory: memory block %p of size %d not found", memory, size);
        return {};
    }
    found->second = false;
    memory = nullptr;
    return {};
}

void MemoryManager::collectGarbage()
{
    const std::lock_guard<std::mutex> lock(m_mutex);
    for (auto sized = m_pool.begin(); sized != m_pool.end();) {
        BlocksInUse& blocks = sized->second;
        for (auto block = blocks.begin(); block != blocks.end();) {
            if (block->second) {
                ++block;
                continue;
            }
            ::operator delete(block->first);
            // With two idle blocks of 100 bytes and one in use, the total falls from 300 to 100.
            m_total -= sized->first;
            block = blocks.erase(block);
        }
        sized = blocks.empty() ? m_pool.erase(sized) : std::next(sized);
    }
}

std::uint64_t MemoryManager::totalBytes() const
{
    const std::lock_guard<std::mutex> lock(m_mutex);
    return m_total;
}

}

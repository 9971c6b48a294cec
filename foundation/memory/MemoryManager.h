#pragma once

#include "foundation/ErrorObject.h"
#include "foundation/ErrorValue.h"

#include <cstdint>
#include <map>
#include <mutex>

namespace Kova::Memory
{

/// The process-wide block pool: released blocks stay and serve later requests of exactly their size, so a stream of
/// equal frames takes memory from the system only for its first one.
class MemoryManager : public ErrorObject
{
public:
    static MemoryManager& instance();

    MemoryManager() : ErrorObject("MemoryManager") {}
    MemoryManager(const MemoryManager&) = delete;
    MemoryManager& operator=(const MemoryManager&) = delete;
    ~MemoryManager() override;

    ErrorValue requestMemory(void*& memory, std::size_t size);
    ErrorValue releaseMemory(void*& memory, std::size_t size);
    /// Frees every block that is not in use.
    void collectGarbage();
    /// Bytes taken from the heap, in use or idle.
    std::uint64_t totalBytes() const;

private:
    using BlocksInUse = std::map<void*, bool>;

    mutable std::mutex m_mutex;
    std::map<std::size_t, BlocksInUse> m_pool;
    std::uint64_t m_total = 0;
};

}

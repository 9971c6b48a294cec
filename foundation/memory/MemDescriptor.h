/*
 * Owns one memory block from construction to destruction; copying is barred because two owners
 * would release the same block twice.
 */
#pragma once

#include "foundation/memory/MemAllocator.h"

#include <cstddef>
#include <memory>

namespace Kova::Memory
{

/// One block, given back to the allocator that made it.
class MemDescriptor
{
public:
    MemDescriptor(std::size_t size, const MemAllocator& allocator);
    MemDescriptor(const MemDescriptor&) = delete;
    MemDescriptor& operator=(const MemDescriptor&) = delete;
    ~MemDescriptor();

    void* data() const { return m_data; }
    std::size_t size() const { return m_size; }

private:
    void* m_data = nullptr;
    std::size_t m_size = 0;
    // Kept as long as the block, since the destructor needs it.
    std::unique_ptr<MemAllocator> m_allocator;
};

}

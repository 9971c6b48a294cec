#pragma once

#include "foundation/memory/MemAllocator.h"
#include "foundation/metadata/MetaDataMap.h"

#include <cstdint>
#include <memory>
#include <string>

namespace Kova
{

/// The memory of one frame, and what is known of the frame that was last read into it.
class BufferElement
{
public:
    static long systemPageSize();

    /// Zeros, from the start of a page. Both constructors throw where there is no memory.
    explicit BufferElement(std::uint64_t size, long pageSize = systemPageSize());
    /// Whatever a clone of the allocator gives.
    BufferElement(std::uint64_t size, const Memory::MemAllocator& allocator);
    BufferElement(const BufferElement&) = delete;
    BufferElement& operator=(const BufferElement&) = delete;
    ~BufferElement();

    void* data() const { return m_data; }
    std::uint64_t size() const { return m_size; }

    std::string providerName = "undefined";
    std::string sourceName = "undefined";
    std::string note = "undefined";
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    int planeCount = 1;
    MetaDataMap metaData;
    /// The result of the last read.
    ErrorValue error;

private:
    void* m_data = nullptr;
    const std::uint64_t m_size;
    const std::unique_ptr<Memory::MemAllocator> m_allocator; ///< null for pages
};

}

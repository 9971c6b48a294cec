#pragma once

#include "foundation/memory/MemDescriptor.h"

#include <cstdint>

namespace Tobrik
{

/// A block whose data start on a sector boundary. They are not initialised.
class DirectIoMemDescriptor : public Kova::Memory::MemDescriptor
{
public:
    static constexpr std::size_t alignment = 512;

    DirectIoMemDescriptor(std::size_t bytes, const Kova::Memory::MemAllocator& allocator)
        : MemDescriptor(bytes + 2 * alignment, allocator)
    {}

    unsigned char* alignedData() const
    {
        return static_cast<unsigned char*>(data()) + -reinterpret_cast<std::uintptr_t>(data()) % alignment;
    }
    /// From alignedData on: one sector more than was asked for.
    std::size_t usableSize() const { return size() - alignment; }
};

}

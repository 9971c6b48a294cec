#pragma once

#include "foundation/memory/MemAllocator.h"

namespace Kova
{

/// Memory for whole files. Fresh pages cost more than reading a frame from the page cache, so the last few large blocks
/// are kept, process-wide, for files of about their size. Unlike the block pool this has a bound, as it must: every
/// compressed frame has another size.
class FileBufferAllocator : public Memory::MemAllocator
{
public:
    static constexpr std::size_t maxIdleBlocks = 8;
    static constexpr std::size_t maxIdleBytes = std::size_t{256} << 20;

    static std::size_t idleBytes();

    ErrorValue allocate(void*& memory, std::size_t size) override;
    ErrorValue deallocate(void*& memory, std::size_t size) override;
    std::unique_ptr<MemAllocator> clone() const override { return std::make_unique<FileBufferAllocator>(); }
    const char* name() const override { return "FileBufferAllocator"; }
};

}

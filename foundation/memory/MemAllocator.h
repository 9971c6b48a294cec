#pragma once

#include "foundation/ErrorValue.h"

#include <cstddef>
#include <memory>

namespace Kova::Memory
{

/// Where pixel memory comes from: the heap, the block pool or the host.
class MemAllocator
{
public:
    virtual ~MemAllocator() = default;
    virtual ErrorValue allocate(void*& memory, std::size_t size) = 0;
    /// Takes back a block of the size it was allocated with, and clears the pointer.
    virtual ErrorValue deallocate(void*& memory, std::size_t size) = 0;
    virtual std::unique_ptr<MemAllocator> clone() const = 0;
    virtual const char* name() const = 0;
};

/// The plain heap; it throws std::bad_alloc when that is exhausted.
class StandardMemAllocator : public MemAllocator
{
public:
    ErrorValue allocate(void*& memory, std::size_t size) override;
    ErrorValue deallocate(void*& memory, std::size_t size) override;
    std::unique_ptr<MemAllocator> clone() const override;
    const char* name() const override { return "KovaMem::StandardMemAllocator"; }
};

/// The process-wide pool of reusable blocks, see MemoryManager.
class ManagedMemAllocator : public MemAllocator
{
public:
    ErrorValue allocate(void*& memory, std::size_t size) override;
    ErrorValue deallocate(void*& memory, std::size_t size) override;
    std::unique_ptr<MemAllocator> clone() const override;
    const char* name() const override { return "CordalIP::ManagedMemAllocator"; }
};

}

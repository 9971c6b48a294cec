/*
 * Implements two allocators: one goes straight to operator new and delete, the other forwards to
 * the process-wide MemoryManager, where the size given back must equal the size requested because
 * it selects the group of blocks. Neither holds state, so a clone is simply a new object.
 */
#include "foundation/memory/MemAllocator.h"

#include "foundation/memory/MemoryManager.h"

#include <new>

namespace Kova::Memory
{

ErrorValue StandardMemAllocator::allocate(void*& memory, std::size_t size)
{
    memory = ::operator new(size);
    return {};
}

ErrorValue StandardMemAllocator::deallocate(void*& memory, std::size_t /*size*/)
{
    ::operator delete(memory);
    memory = nullptr;
    return {};
}

std::unique_ptr<MemAllocator> StandardMemAllocator::clone() const
{
    return std::make_unique<StandardMemAllocator>();
}

ErrorValue ManagedMemAllocator::allocate(void*& memory, std::size_t size)
{
    return MemoryManager::instance().requestMemory(memory, size);
}

ErrorValue ManagedMemAllocator::deallocate(void*& memory, std::size_t size)
{
    return MemoryManager::instance().releaseMemory(memory, size);
}

std::unique_ptr<MemAllocator> ManagedMemAllocator::clone() const
{
    return std::make_unique<ManagedMemAllocator>();
}

}

#include "foundation/MemAllocator.h"

#include "foundation/MemoryManager.h"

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

MemDescriptor::MemDescriptor(std::size_t size, const MemAllocator& allocator) : m_allocator(allocator.clone())
{
    if (!m_allocator)
        throw ErrorValue("failed to create allocator");
    const ErrorValue result = m_allocator->allocate(m_data, size);
    if (result.isError() || !m_data)
        throw ErrorValue("failed to allocate memory: %s", result.message());
    m_size = size;
}

MemDescriptor::~MemDescriptor()
{
    // A host's function may throw, which must not leave here.
    asResult([this] { return m_allocator->deallocate(m_data, m_size); });
}

}

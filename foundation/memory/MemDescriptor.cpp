/*
 * Ties a block to a clone of its allocator, so the release does not depend on the allocator passed
 * in.
 */
#include "foundation/memory/MemDescriptor.h"

namespace Kova::Memory
{

MemDescriptor::MemDescriptor(std::size_t size, const MemAllocator& allocator) : m_allocator(allocator.clone())
{
    if (!m_allocator)
        throw ErrorValue("failed to create allocator");
    const ErrorValue result = m_allocator->allocate(m_data, size);
    if (result.isError() || !m_data)
        throw ErrorValue("failed to allocate memory: %s", result.message());
    // A throw above skips the destructor, so nothing is given back after a failed allocation.
    m_size = size;
}

MemDescriptor::~MemDescriptor()
{
    // A host's function may throw, which must not leave here.
    asResult([this] { return m_allocator->deallocate(m_data, m_size); });
}

}

#include "io/sequence/input/BufferElement.h"

#include <cstdlib>
#include <cstring>
#include <new>

#include <unistd.h>

namespace Kova
{
namespace
{

ErrorValue outOfMemory(std::uint64_t size)
{
    return ErrorValue("Failed allocating %llu bytes for buffer element.", size);
}

}

long BufferElement::systemPageSize()
{
    return sysconf(_SC_PAGESIZE);
}

BufferElement::BufferElement(std::uint64_t size, long pageSize)
try : m_size(size) {
    if (pageSize == 0 || pageSize % 2 != 0)
        throw ErrorValue("Failed retrieving of Windows system page size or not even (%d).", pageSize);
    if (posix_memalign(&m_data, static_cast<std::size_t>(pageSize), size) != 0 || !m_data)
        throw ErrorValue("Failed allocating %llu bytes for buffer element (_aligned_malloc)", size);
    std::memset(m_data, 0, size);
} catch (const std::bad_alloc&) {
    throw outOfMemory(size);
}

BufferElement::BufferElement(std::uint64_t size, const Memory::MemAllocator& allocator)
try : m_size(size), m_allocator(allocator.clone()) {
    m_allocator->allocate(m_data, size).throwIfError();
} catch (const std::bad_alloc&) {
    throw outOfMemory(size);
}

BufferElement::~BufferElement()
{
    if (m_allocator)
        asResult([this] { return m_allocator->deallocate(m_data, m_size); });
    else
        std::free(m_data);
}

}

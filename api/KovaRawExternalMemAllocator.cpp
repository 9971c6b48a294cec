/*
 * Passes the engine's memory requests to the host's two callbacks or, without them, to the
 * process-wide pool. Allocating and releasing both choose by the callbacks stored at that moment,
 * so these must not change while blocks are in use: a block from the pool would go to the host's
 * function. Errors of the host are converted, and those without a code get one that tells which
 * callback failed.
 */
#include "api/KovaRawExternalMemAllocator.h"

#include "foundation/memory/MemoryManager.h"

using Kova::Memory::MemoryManager;
using KovaRaw::ErrorCodes;

namespace KovaRawPrivate
{

namespace
{

// The host's text is passed as an argument and not as the format, so a percent sign in it is
// harmless.
Kova::ErrorValue toInternal(const KovaRaw::ErrorValue& result, int defaultCode)
{
    if (!result.isError())
        return {};
    return Kova::ErrorValue(result.getErrorCode() ? result.getErrorCode() : defaultCode, "%s", result.getMsg());
}

}

KovaRaw::ErrorValue KovaRawExternalMemAllocator::set(const KovaRaw::KovaRawMemoryAllocator& callbacks)
{
    // True if exactly one of the two is null. Two nulls pass and bring back the pool. A refused
    // record leaves the earlier callbacks in force.
    if (!callbacks.allocateFunction != !callbacks.deallocateFunction)
        return KovaRaw::ErrorValue(ErrorCodes::IncompleteAllocator,
                                   "refusing to use incompete allocator (only one of the allocate/deallocate "
                                   "functions is non-null)");
    m_callbacks = callbacks;
    return {};
}

Kova::ErrorValue KovaRawExternalMemAllocator::allocate(void*& memory, std::size_t size)
{
    if (m_callbacks.allocateFunction)
        return toInternal(m_callbacks.allocateFunction(memory, size, m_callbacks.userData),
                          ErrorCodes::AllocateCallback);
    if (MemoryManager::instance().requestMemory(memory, size).isError())
        return Kova::ErrorValue(ErrorCodes::Allocation, "Failed to allocate memory of %zu bytes", size);
    return {};
}

Kova::ErrorValue KovaRawExternalMemAllocator::deallocate(void*& memory, std::size_t size)
{
    // Releasing null succeeds without a call to the host.
    if (!memory)
        return {};
    if (m_callbacks.deallocateFunction)
        return toInternal(m_callbacks.deallocateFunction(memory, size, m_callbacks.userData),
                          ErrorCodes::DeallocateCallback);
    return MemoryManager::instance().releaseMemory(memory, size);
}

std::unique_ptr<Kova::Memory::MemAllocator> KovaRawExternalMemAllocator::clone() const
{
    // The copy has the same callbacks and user data, so either object can release what the other
    // allocated.
    return std::make_unique<KovaRawExternalMemAllocator>(*this);
}

}

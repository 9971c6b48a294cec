#pragma once

#include "KovaRaw/KovaRawMemoryAllocator.h"
#include "foundation/memory/MemAllocator.h"

namespace KovaRawPrivate
{

/// The host's callbacks as an allocator of the engine; without them memory comes from the MemoryManager's pool.
class KovaRawExternalMemAllocator : public Kova::Memory::MemAllocator
{
public:
    /// Refuses a record that has only one of the two callbacks.
    KovaRaw::ErrorValue set(const KovaRaw::KovaRawMemoryAllocator& callbacks);

    Kova::ErrorValue allocate(void*& memory, std::size_t size) override;
    Kova::ErrorValue deallocate(void*& memory, std::size_t size) override;
    std::unique_ptr<MemAllocator> clone() const override;
    const char* name() const override { return "KovaRawSdk::ExternalMemAllocator"; }

private:
    KovaRaw::KovaRawMemoryAllocator m_callbacks;
};

}

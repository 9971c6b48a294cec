#pragma once

#include "KovaRaw/ErrorValue.h"

#include <cstdint>

namespace KovaRaw
{

/// Callbacks through which the decoder takes its picture memory from the host. They are called from any thread of the
/// decoder and must stay valid as long as it exists. Both null: the decoder's own memory pool.
struct KovaRawMemoryAllocator
{
    using Function = ErrorValue (*)(void*& memory, std::uint64_t size, void* userData);

    Function allocateFunction = nullptr;   ///< stores the address of a new block
    Function deallocateFunction = nullptr; ///< takes a block back
    void* userData = nullptr;              ///< handed on to both
};

}

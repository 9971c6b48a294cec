/*
 * Advances the block to its next 2 MiB boundary and advises the kernel on the whole pages left.
 */
#include "foundation/memory/HugePages.h"

#include <memory>

#include <sys/mman.h>

namespace Kova::Memory
{

void preferHugePages([[maybe_unused]] void* block, [[maybe_unused]] std::size_t size)
{
#if defined(MADV_HUGEPAGE)
    constexpr std::size_t pageSize = 2 << 20;
    if (std::align(pageSize, pageSize, block, size))
        madvise(block, size / pageSize * pageSize, MADV_HUGEPAGE);
#endif
}

}

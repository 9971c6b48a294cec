#pragma once

#include "foundation/TargetClones.h"

#include <cstddef>
#include <cstdint>

namespace Kova
{

/// Starts to fetch what lies some way behind this place, which need not exist. Images are larger than the caches, and a
/// processor's own guesses begin anew with each row of each plane.
[[gnu::always_inline]] inline void readAhead(const void* place)
{
    constexpr std::uintptr_t distance = 2048;
    __builtin_prefetch(reinterpret_cast<const void*>(reinterpret_cast<std::uintptr_t>(place) + distance));
}

constexpr int cacheLineSize = 64;

template <class Element>
[[gnu::always_inline]] inline void readAhead(const Element* elements, int count)
{
    for (int i = 0; i < count; i += cacheLineSize / int{sizeof(Element)})
        readAhead(elements + i);
}

/// Calls `compute(x)` for each column of a row, and reads ahead in the given row. The calls must not depend on each
/// other; then several are made at once even where the output is the input.
template <class Compute, class Element>
[[gnu::always_inline]] inline void forEachColumn(int width, const Compute& compute, const Element* row)
{
    constexpr int block = 128;
    const auto computeRange = [&](std::ptrdiff_t start, int count) {
        KOVARAW_INDEPENDENT_ITERATIONS
        for (int x = 0; x < count; ++x)
            compute(start + x);
    };
    int start = 0;
    for (; start + block <= width; start += block) {
        readAhead(row + start, block);
        computeRange(start, block);
    }
    computeRange(start, width - start);
}

}

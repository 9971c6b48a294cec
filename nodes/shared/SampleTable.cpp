#include "nodes/shared/SampleTable.h"

#include "foundation/memory/ReadAhead.h"

#include <cstring>

namespace Kova
{

void lookUpSamples(const std::uint16_t* in, std::uint16_t* out, int width, const std::uint16_t* entries)
{
    // Loads and stores are what limits this: samples are read in pairs and written in eights. Gather instructions are
    // slower.
    using Eight = std::uint16_t __attribute__((vector_size(16)));
    static_assert(__BYTE_ORDER__ == __ORDER_LITTLE_ENDIAN__);
    int x = 0;
    for (; x + 8 <= width; x += 8) {
        readAhead(in + x);
        Eight found{};
        for (int k = 0; k < 8; k += 2) {
            std::uint32_t pair;
            std::memcpy(&pair, in + x + k, sizeof pair);
            found[k] = entries[pair & 0xFFFF];
            found[k + 1] = entries[pair >> 16];
        }
        std::memcpy(out + x, &found, sizeof found);
    }
    for (; x < width; ++x)
        out[x] = entries[in[x]];
}

}

#include "foundation/PackedSamples.h"

#include "foundation/TargetClones.h"

#include <cstring>

namespace Kova
{

namespace
{

inline std::uint32_t wordAt(const unsigned char* bytes)
{
    std::uint32_t word;
    std::memcpy(&word, bytes, sizeof word);
    return word;
}

}

KOVARAW_CLONES
void unpackSamples(const void* packed, std::uint16_t* __restrict samples, std::size_t groups)
{
    for (std::size_t group = 0; group < groups; ++group) {
        const unsigned char* const bytes = static_cast<const unsigned char*>(packed) + packedGroupSize * group;
        const std::uint32_t first = wordAt(bytes);
        const std::uint32_t second = wordAt(bytes + 4);
        const std::uint32_t third = wordAt(bytes + 8);
        // The fields run from the highest bit of the first word; the two of each pair are exchanged.
        std::uint16_t* const sample = samples + samplesPerGroup * group;
        sample[0] = first >> 8 & 0xFFF;
        sample[1] = first >> 20;
        sample[2] = second >> 16 & 0xFFF;
        sample[3] = (first << 4 | second >> 28) & 0xFFF;
        sample[4] = (second << 8 | third >> 24) & 0xFFF;
        sample[5] = second >> 4 & 0xFFF;
        sample[6] = third & 0xFFF;
        sample[7] = third >> 12 & 0xFFF;
    }
}

}

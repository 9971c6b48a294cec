/*
 * Spreads the unpacking of a frame over the parts of a parallel processor. Each part gets its own
 * run of whole groups, so no two write the same samples and they need no locking.
 */
#include "api/frame/UnpackRawImage.h"

#include "KovaRaw/ErrorValue.h"
#include "foundation/PackedSamples.h"

#include <algorithm>

namespace KovaRawPrivate
{

Kova::ErrorValue unpackRawImage(const Kova::ParallelProcessor& parallel, const void* packed, std::uint16_t* samples,
                                int width, int height)
{
    if (parallel.numThreads() == 0)
        return Kova::ErrorValue(KovaRaw::ErrorCodes::Internal,
                                "Error initialising internal unpacker: no. of threads is 0!");
    return Kova::asResult([&] {
        const std::size_t groups = std::size_t(width) * std::size_t(height) / Kova::samplesPerGroup;
        const auto parts = static_cast<std::size_t>(parallel.parts());
        // Rounded up, so that the parts cover all groups.
        const std::size_t groupsPerPart = (groups + parts - 1) / parts;
        return parallel.run(static_cast<int>(parts), [&](int part) {
            // The limits keep late parts inside the frame: 5 groups in 4 parts make 2, 2, 1 and 0.
            const std::size_t first = std::min(std::size_t(part) * groupsPerPart, groups);
            const std::size_t count = std::min(groupsPerPart, groups - first);
            Kova::unpackSamples(static_cast<const unsigned char*>(packed) + Kova::packedGroupSize * first,
                                samples + Kova::samplesPerGroup * first, count);
        });
    });
}

}

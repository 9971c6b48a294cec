#pragma once

#include "KovaRaw/ErrorValue.h"
#include "KovaRaw/RawImageMetadata.h"

#include <cstdint>
#include <cstdio>

namespace KovaRawPrivate
{

/// Header and look LUT of a frame in memory.
KovaRaw::ErrorValue readMetadataFromBuffer(KovaRaw::RawImageMetadata& metadata, const void* buffer, std::uint64_t size);

/// Header and look LUT of the frame in a file, which must be positioned at its start.
KovaRaw::ErrorValue readMetadataFromFile(KovaRaw::RawImageMetadata& metadata, std::FILE* file);

}

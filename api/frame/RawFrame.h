#pragma once

#include "KovaRaw/KovaRawDecoderSettings.h"
#include "KovaRaw/RawImageMetadata.h"

#include <cstdint>

namespace KovaRawPrivate
{

/// The samples of a recorded frame, in the memory of the host.
struct RawFrame
{
    const unsigned char* samples;
    int width;
    int height;
    bool isPacked; ///< 12-bit samples, see unpackRawImage; otherwise 16-bit ones
};

/// Finds the samples in the bytes of a frame. Throws where they aren't all there, or are neither packed 12-bit
/// nor plain 16-bit ones.
RawFrame findSamples(const KovaRaw::RawImageMetadata& metadata, const void* data, std::uint64_t size);

/// Throws where the frame's width doesn't fit the downscale mode, or the sample type of the host's image (half or
/// unsigned short) doesn't fit the colour space.
void requireDecodable(const KovaRaw::KovaRawDecoderSettings& settings, const KovaRawMeta::ImageDataInfo& frame,
                      bool toHalf);

}

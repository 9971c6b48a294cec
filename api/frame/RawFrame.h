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

/// Finds the samples in the bytes of a frame. Throws where they aren't all there, or in a form that nobody records.
RawFrame findSamples(const KovaRaw::RawImageMetadata& metadata, const void* data, std::uint64_t size);

/// Throws where these settings can't make a picture of this kind from a frame of this size.
void requireDecodable(const KovaRaw::KovaRawDecoderSettings& settings, const KovaRawMeta::ImageDataInfo& frame,
                      bool toHalf);

}

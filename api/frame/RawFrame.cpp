/*
 * Locates the samples of a frame in a memory buffer and checks that a frame can be decoded with
 * given settings. findSamples() takes the size and data type from the header, has bytesOfSamples()
 * turn them into a byte count, and compares the buffer size with that before it hands out a
 * pointer. The result points into the caller's buffer, which must outlive it. Refusals are thrown,
 * not returned.
 */
#include "api/frame/RawFrame.h"

#include "api/PublicError.h"
#include "api/settings/DownscaleModes.h"

#include <algorithm>
#include <limits>

namespace KovaRawPrivate
{

using namespace KovaRaw;
using KovaRawMeta::ImageDataInfo;
using KovaRawMeta::KovaFileHeaderV3;

namespace
{

std::uint64_t bytesOfSamples(const ImageDataInfo& frame)
{
    constexpr std::uint32_t longest = std::numeric_limits<std::int32_t>::max();
    // Checked before the data type. The huge result makes findSamples() refuse the frame as too
    // small. Sides up to 2^31 - 1 keep samples * 3 below 2^64 and let findSamples() cast them to
    // int without loss.
    if (frame.Width < 1 || frame.Width > longest || frame.Height < 1 || frame.Height > longest)
        return std::numeric_limits<std::int64_t>::max();
    const std::uint64_t samples = std::uint64_t{frame.Width} * frame.Height;
    switch (frame.DataType) {
    case KovaRawMeta::Packed12Bit:
        // 12 bits are one and a half bytes: 8 samples give 8 * 3 / 4 * 2 = 12 bytes.
        return samples * 3 / 4 * 2;
    case KovaRawMeta::Plain16Bit:
        return samples * 2;
    case KovaRawMeta::Bayer16Bit:
        throw publicError(ErrorCodes::OutputNotAvailable, "KOVA_IT_BAYER16BIT not implemented yet !");
    default:
        throw publicError(ErrorCodes::OutputNotAvailable, "Unknown data type %d!", frame.DataType);
    }
}

}

RawFrame findSamples(const RawImageMetadata& metadata, const void* data, std::uint64_t size)
{
    const KovaFileHeaderV3& header = metadata.kovaFileHeader();
    const ImageDataInfo& frame = header.imageDataInfo;
    // Without an offset of their own, the samples follow the header directly.
    const bool hasOffset = frame.DataOffset != 0 && frame.DataOffset != KovaRawMeta::unsetField;
    const std::uint64_t start = hasOffset ? frame.DataOffset : header.HeaderSize;
    const std::uint64_t bytes = bytesOfSamples(frame);
    const KovaRawMeta::LookInfo& look = header.imageContentInfo.Look;
    const std::uint64_t lookLut = look.LutPresent == 1 && metadata.lookLut() ? look.LutSize : 0;
    // The samples must fit where they start, and header, samples and LUT must fit one after the
    // other. With a header of 4096 bytes, no offset, 1200 bytes of samples and a LUT of 500, the
    // second sum decides: 5796.
    const std::uint64_t required = std::max(start + bytes, header.HeaderSize + bytes + lookLut);
    if (size < required)
        throw publicError(ErrorCodes::InputTooSmall,
                          "Input file is too small, expected %d * %d x 16 bpp + %d + %d bytes of header = %d bytes "
                          "instead of %d. Please check your input data!",
                          frame.Width, frame.Height, header.HeaderSize, look.LutSize, required, size);
    return {static_cast<const unsigned char*>(data) + start, static_cast<int>(frame.Width),
            static_cast<int>(frame.Height), frame.DataType == KovaRawMeta::Packed12Bit};
}

void requireDecodable(const KovaRawDecoderSettings& settings, const ImageDataInfo& frame, bool toHalf)
{
    const DownscaleModeRules* rules = downscaleModeRules(settings.getDownscaleMode());
    // A mode without rules takes frames of any width.
    if (rules && frame.Width != (rules->openGate ? 3424u : 2880u))
        throw publicError(ErrorCodes::UnsupportedCombination,
                          "Scaling mode %s not available for input image size %d x %d ", rules->text, frame.Width,
                          frame.Height);
    if (toHalf != (settings.getColorEncoding() == KOVARAW_ENCODING_SCENE_LINEAR))
        throw publicError(ErrorCodes::OutputNotAvailable, "Output type %s not available for current settings.",
                          toHalf ? "half" : "U16");
}

}

/*
 * Fills the metadata of a frame from memory or from a file: the header first, then the look LUT if
 * the header announces one. Both readers hand the header's bytes to takeHeader(), which brings the
 * known versions into the current form, and report failures, exceptions included, as an
 * ErrorValue. The metadata is changed along the way, so a failure while reading the LUT leaves the
 * new header in place without a LUT.
 */
#include "api/frame/MetadataReader.h"

#include "api/PublicError.h"
#include "foundation/lut/LookLutCodec.h"
#include "foundation/metadata/FileHeader.h"

#include <array>
#include <cstring>

using KovaRaw::ErrorCodes;
using KovaRaw::ErrorValue;
using KovaRaw::RawImageMetadata;
using KovaRawMeta::KovaFileHeaderV3;

namespace KovaRawPrivate
{

namespace
{

/// Answers whether this is a known version. Whatever an earlier frame left is replaced.
bool takeHeader(RawImageMetadata& metadata, const Kova::ByteView& bytes)
{
    // Refers into the metadata itself, so each assignment below changes it directly. The bytes
    // must cover a whole KovaFileHeaderV3, as both callers see to.
    KovaFileHeaderV3& header = metadata.kovaFileHeader();
    std::memcpy(&header, bytes.data(), sizeof header);
    metadata.setLookLut(nullptr, 0);
    // The version is read through the current layout, so it has to lie at the same place in all of
    // them. Conversion starts from the original bytes, as the header is being overwritten. An
    // unknown version stays in the metadata, where the caller can read it for its message.
    if (header.Version == 1 || header.Version == 2)
        header = Kova::convertLegacyHeader(bytes.part(0, Kova::legacyHeaderSize));
    else if (header.Version != 3)
        return false;
    else if (header.imageContentInfo.ColorProcessingVersion < 4)
        Kova::clearLook(header);
    return true;
}

bool announcesLookLut(const KovaFileHeaderV3& header)
{
    const KovaRawMeta::LookInfo& look = header.imageContentInfo.Look;
    // The size must match exactly. A LUT of another size is passed over without an error, and the
    // readers can count on packedLookLutSize.
    return look.LutPresent == 1 && look.LutSize == Kova::packedLookLutSize && look.LutOffset != KovaRawMeta::unsetField;
}

}

ErrorValue readMetadataFromBuffer(RawImageMetadata& metadata, const void* buffer, std::uint64_t size)
try {
    const Kova::ByteView frame(buffer, size);
    // Bound before the header is filled, but it refers to the same object and so shows what
    // takeHeader() stores.
    const KovaFileHeaderV3& header = metadata.kovaFileHeader();
    if (!takeHeader(metadata, frame.part(0, sizeof header)))
        return publicError(ErrorCodes::HeaderVersion,
                           "Error reading meta data from buffer. Incorrect version %d of KOVARAW data", header.Version);
    if (!announcesLookLut(header))
        return {};
    const std::uint64_t offset = header.imageContentInfo.Look.LutOffset;
    // The offset comes from the frame, so the range is checked before a pointer is formed from it.
    if (!frame.contains(offset, Kova::packedLookLutSize))
        return publicError(ErrorCodes::BufferSize,
                           "Error reading look LUT data from buffer. Incorrect buffer size: %d. Should be at least: %d",
                           size, offset + Kova::packedLookLutSize);
    metadata.setLookLut(reinterpret_cast<const char*>(frame.data() + offset), Kova::packedLookLutSize);
    return {};
} catch (...) {
    return ErrorValue(ErrorCodes::BufferSize, "Error reading meta data from buffer. Unknown exception.");
}

ErrorValue readMetadataFromFile(RawImageMetadata& metadata, std::FILE* file)
try {
    const KovaFileHeaderV3& header = metadata.kovaFileHeader();
    std::array<char, sizeof header> bytes;
    // Reads one item of the header's full size, so the result is 1 or 0 and a file that is too
    // short gives 0. Reading starts at the file's current position, whereas the LUT's offset below
    // counts from the beginning.
    const std::size_t headersRead = std::fread(bytes.data(), bytes.size(), 1, file);
    if (headersRead != 1)
        return publicError(ErrorCodes::FileAccess, "Error reading meta data from file (result from fread =  %d)",
                           headersRead);
    if (!takeHeader(metadata, {bytes.data(), bytes.size()}))
        return ErrorValue(ErrorCodes::HeaderVersion,
                          "Error reading meta data from file. Incorrect version of KOVARAW data");
    if (!announcesLookLut(header))
        return {};
    if (std::fseek(file, static_cast<long>(header.imageContentInfo.Look.LutOffset), SEEK_SET) != 0)
        return ErrorValue(ErrorCodes::HeaderVersion, "Error reading LUT data from file header, offset not correct.");
    std::array<char, Kova::packedLookLutSize> lookLut;
    // Seeking beyond the end of a file can succeed, so a wrong offset may show up only here.
    if (std::fread(lookLut.data(), lookLut.size(), 1, file) != 1)
        return ErrorValue(ErrorCodes::HeaderVersion, "Error reading LUT data from file header.");
    metadata.setLookLut(lookLut.data(), lookLut.size());
    return {};
} catch (...) {
    return ErrorValue(ErrorCodes::FileAccess, "Error reading meta data from file. Unknown exception.");
}

}

#pragma once

#include "KovaRaw/KovaFileHeaderV3.h"
#include "foundation/ByteView.h"
#include "foundation/metadata/MetaDataMap.h"

#include <cstdint>
#include <memory>

namespace Kova
{

using KovaRawMeta::KovaFileHeaderV3;

/// Makes it a header that names its own format and has every other field unset.
void initFileHeaderV3(KovaFileHeaderV3& header);

/// How the header of a frame travels in the metadata of its image: under this name, as this type.
constexpr const char* fileHeaderEntry = "KovaFileHeaderV3";
using SharedFileHeader = std::shared_ptr<KovaFileHeaderV3>;
/// Null where there is none.
SharedFileHeader findFileHeader(const MetaDataMap& metaData);

void clearLook(KovaFileHeaderV3& header);

/// Of the first two versions.
constexpr std::size_t legacyHeaderSize = 512;
/// The current header for a frame that begins with a legacy one.
KovaFileHeaderV3 convertLegacyHeader(const ByteView& legacyHeader);

/// The value of the lowest two binary-coded decimal digits; digits above 9 are taken as they come.
std::uint32_t bcdToInteger(std::uint32_t digits);
std::uint32_t bcdTimecodeToFrames(std::uint32_t timecode, std::uint32_t framesPerSecond);

/// The nearest of the frame rates that cameras and players know.
double snapToStandardFrameRate(double framesPerSecond);
bool isStandardFrameRate(double framesPerSecond);

}

#pragma once

#include "foundation/metadata/FileHeader.h"
#include "io/readers/dpx/DpxHeader.h"

#include <string>

namespace Kova
{

// These write what a header says into the map's "ImageMetaData" record: in place where it has one, so that all who
// share the record see it. They throw where that entry holds something else. Frame headers go into the map as well.

void fillImageMetaDataFromDpx(const Strak::DpxHeader& header, MetaDataMap& metaData);
void fillImageMetaDataFromHeaderV3(const KovaFileHeaderV3& header, MetaDataMap& metaData, const std::string& fileName);
/// The map's frame header begins with the legacy bytes as they are.
void fillImageMetaDataFromLegacyHeader(const ByteView& header, MetaDataMap& metaData, const std::string& fileName);

/// The text in a field of a frame header. One that nobody has set holds only 0xFF bytes, and is empty.
std::string frameHeaderText(const ByteView& field);

}

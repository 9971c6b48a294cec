/*
 * Declares free functions that each turn one settings enumerator into a C string; they need no
 * decoder or settings object, but the result has to be tested before it is printed or compared.
 */
#pragma once

#include "KovaRaw/Enumerations.h"
#include "KovaRaw/Export.h"

namespace KovaRaw
{
/// Texts for display; null for a value outside the enumeration.
namespace KovaRawUtils
{

KOVARAW_API const char* getCameraTypeAsText(CameraType type);
KOVARAW_API const char* getColorSpaceAsText(ColorSpace space);
KOVARAW_API const char* getColorEncodingAsText(ColorEncoding encoding);
KOVARAW_API const char* getColorEncodingRangeAsText(ColorEncodingRange range);
KOVARAW_API const char* getIlluminationAsText(Illumination illumination);
KOVARAW_API const char* getDeBayeringModeAsText(DeBayeringMode mode);
KOVARAW_API const char* getDownscaleModeAsText(DownscaleMode mode);

}
}

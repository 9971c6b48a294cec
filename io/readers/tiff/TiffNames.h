#pragma once

namespace Kova::Strak
{

// The names of libtiff's constants for the values of a tag; "INVALID_VALUE" for any other.

const char* tiffCompressionName(int value);
const char* tiffPhotometricName(int value);
const char* tiffOrientationName(int value);
const char* tiffSampleFormatName(int value);
const char* tiffPlanarConfigName(int value);

}

/*
 * Turns the number in a TIFF tag into the name of libtiff's constant for it. Each public function
 * holds a table for one tag and hands it with the value to a shared lookup, which also supplies
 * the answer for numbers that the table lacks. Nothing is read from a file and no state is kept,
 * so the calls can come in any order.
 */
#include "io/readers/tiff/TiffNames.h"

#include "io/readers/header/ImageInfo.h"

namespace Kova::Strak
{
namespace
{

// The fallback stands here once, so the tables can't differ in it. The names are string literals
// and outlive the table that is built for a call.
const char* constantName(int value, ValueNames names)
{
    return nameOf(value, names, "INVALID_VALUE");
}

}

const char* tiffCompressionName(int value)
{
    // Pairs rather than an array indexed by the value, since the numbers leap from 7 to 32766.
    return constantName(value, {{1, "COMPRESSION_NONE"},
                                {2, "COMPRESSION_CCITTRLE"},
                                {3, "COMPRESSION_CCITTFAX3"},
                                {4, "COMPRESSION_CCITTFAX4"},
                                {5, "COMPRESSION_LZW"},
                                {6, "COMPRESSION_OJPEG"},
                                {7, "COMPRESSION_JPEG"},
                                {32766, "COMPRESSION_NEXT"},
                                {32771, "COMPRESSION_CCITTRLEW"},
                                {32773, "COMPRESSION_PACKBITS"},
                                {32809, "COMPRESSION_THUNDERSCAN"},
                                {32895, "COMPRESSION_IT8CTPAD"},
                                {32896, "COMPRESSION_IT8LW"},
                                {32897, "COMPRESSION_IT8MP"},
                                {32898, "COMPRESSION_IT8BL"},
                                {32908, "COMPRESSION_PIXARFILM"},
                                {32909, "COMPRESSION_PIXARLOG"},
                                {32946, "COMPRESSION_DEFLATE"},
                                {32947, "COMPRESSION_DCS"},
                                {34661, "COMPRESSION_JBIG"},
                                {34676, "COMPRESSION_SGILOG"},
                                {34677, "COMPRESSION_SGILOG24"}});
}

const char* tiffPhotometricName(int value)
{
    // Zero is a real value here, so a field left at 0 reads as PHOTOMETRIC_MINISWHITE; the other
    // tables start at 1 and give "INVALID_VALUE" for it.
    return constantName(value, {{0, "PHOTOMETRIC_MINISWHITE"},
                                {1, "PHOTOMETRIC_MINISBLACK"},
                                {2, "PHOTOMETRIC_RGB"},
                                {3, "PHOTOMETRIC_PALETTE"},
                                {4, "PHOTOMETRIC_MASK"},
                                {5, "PHOTOMETRIC_SEPARATED"},
                                {6, "PHOTOMETRIC_YCBCR"},
                                {8, "PHOTOMETRIC_CIELAB"},
                                {32844, "PHOTOMETRIC_LOGL"},
                                {32845, "PHOTOMETRIC_LOGLUV"}});
}

const char* tiffOrientationName(int value)
{
    // From 5 on, the stored rows are columns of the upright picture, so its width and height
    // change places.
    return constantName(value, {{1, "ORIENTATION_TOPLEFT"},
                                {2, "ORIENTATION_TOPRIGHT"},
                                {3, "ORIENTATION_BOTRIGHT"},
                                {4, "ORIENTATION_BOTLEFT"},
                                {5, "ORIENTATION_LEFTTOP"},
                                {6, "ORIENTATION_RIGHTTOP"},
                                {7, "ORIENTATION_RIGHTBOT"},
                                {8, "ORIENTATION_LEFTBOT"}});
}

const char* tiffSampleFormatName(int value)
{
    return constantName(
        value,
        {{1, "SAMPLEFORMAT_UINT"}, {2, "SAMPLEFORMAT_INT"}, {3, "SAMPLEFORMAT_IEEEFP"}, {4, "SAMPLEFORMAT_VOID"}});
}

const char* tiffPlanarConfigName(int value)
{
    return constantName(value, {{1, "PLANARCONFIG_CONTIG"}, {2, "PLANARCONFIG_SEPARATE"}});
}

}

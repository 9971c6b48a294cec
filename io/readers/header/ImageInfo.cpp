/*
 * Turns numbers from file headers into readable text. Values with names and byte orders go through
 * nameOf into addLine and so into the lines of an ImageInfo, while floatText and bitPattern only
 * return their text and leave it to the caller.
 */
#include "io/readers/header/ImageInfo.h"

#include <limits>

namespace Kova::Strak
{

const char* nameOf(int value, ValueNames names, const char* otherwise)
{
    for (const auto& [named, name] : names)
        if (named == value)
            return name;
    return otherwise;
}

void ImageInfo::addNamedValue(std::string label, int value, ValueNames names)
{
    addLine(std::move(label), "%s (%d)", nameOf(value, names), value);
}

void ImageInfo::addByteOrder(std::string label, bool isByteSwapped)
{
    addNamedValue(std::move(label), isByteSwapped, {{0, "Intel"}, {1, "Motorola"}});
}

float undefinedFloat()
{
    return std::numeric_limits<float>::infinity();
}

std::string floatText(float value)
{
    constexpr std::uint32_t undefinedBits = 0x7F800000;
    return value == undefinedFloat() ? formatString("UNDEF (%u)", undefinedBits) : formatString("%f", value);
}

std::string bitPattern(std::uint32_t value, int bits, int group, char separator)
{
    // With bits 2, the value 5 leaves 5 >> 2 = 1, so all 32 bits are shown. The shift is defined
    // only below 32, and that condition also ends the recursion.
    if (bits >= 0 && bits < 32 && value >> bits != 0)
        return formatString("<%s>", bitPattern(value, 32, group, separator));
    std::string pattern;
    for (int bit = bits - 1; bit >= 0; --bit) {
        pattern += bit < 32 && (value >> bit & 1) ? '1' : '.';
        // Counts from the highest bit: 8 bits in groups of 4 get a separator after the fourth and
        // one at the very end.
        if (group > 0 && (bits - bit) % group == 0)
            pattern += separator;
    }
    return pattern;
}

}

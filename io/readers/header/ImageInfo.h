#pragma once

#include "foundation/Text.h"
#include "io/readers/header/ImageSourceType.h"

#include <cstdint>
#include <initializer_list>
#include <string>
#include <utility>
#include <vector>

namespace Kova::Strak
{

using ValueNames = std::initializer_list<std::pair<int, const char*>>;
const char* nameOf(int value, ValueNames names, const char* otherwise = "Unknown");

/// What a reader tells about its file.
struct ImageInfo
{
    static constexpr std::size_t maxValueLength = 4095;

    template <class... Arguments>
    bool addLine(std::string label, const char* format, const Arguments&... arguments)
    {
        lines.emplace_back(std::move(label), formatString(format, arguments...).substr(0, maxValueLength));
        return true;
    }
    /// The name of the value, then its number.
    void addNamedValue(std::string label, int value, ValueNames names);
    void addByteOrder(std::string label, bool isByteSwapped);

    ImageSourceType sourceType = ImageSourceType::None;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint32_t bitsPerComponent = 0;
    /// Label and value. The labels of one format are padded so that the values line up.
    std::vector<std::pair<std::string, std::string>> lines;
};

/// What film headers hold in a float that nobody has set.
float undefinedFloat();
std::string floatText(float value);

/// The low bits as '1' and '.', the highest first, with the separator after each group. A value that has more bits is
/// shown whole, in angle brackets.
std::string bitPattern(std::uint32_t value, int bits, int group = 0, char separator = ' ');

}

namespace Kova
{
using Strak::ImageInfo;
}

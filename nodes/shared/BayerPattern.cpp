/*
 * Parses the four letters of a mosaic, trimmed and in upper case, by looking them up in a table,
 * and derives type, colours and the place of red from the match. Validating and setting both go
 * through the constructor, so they accept the same texts.
 */
#include "nodes/shared/BayerPattern.h"

#include <algorithm>

namespace Kova
{
namespace
{

// The order has to be that of BayerPattern::Type, as the index found becomes the type.
constexpr const char* patterns[] = {"GRBG", "GBRG", "RGGB", "BGGR"};
constexpr std::string_view colorLetters = "RGB";

/// What is wrong with a text that is none of the patterns.
std::string faultOf(const std::string& text)
{
    if (text.size() != 4)
        return formatString("has %d components", text.size());
    const std::size_t foreign = text.find_first_not_of(colorLetters);
    if (foreign != std::string::npos)
        return formatString("has invalid color %c", text[foreign]);
    const auto count = [&](char color) { return std::count(text.begin(), text.end(), color); };
    // With one R and one B the rest is green, so only its places can be wrong, as in RGBG.
    return count('R') == 1 && count('B') == 1 ? "green pixels are not diagonal" : "has incorrect color counts";
}

}

BayerPattern::BayerPattern(std::string_view letters) : m_text(upperCase(std::string(trimmed(letters))))
{
    const auto* const found = std::find(std::begin(patterns), std::end(patterns), m_text);
    if (found == std::end(patterns))
        throw ErrorValue("Invalid pattern '%s'. Pattern must have four components of type R, G and B (but %s)", m_text,
                         faultOf(m_text));
    m_type = static_cast<Type>(found - patterns);
    for (std::size_t site = 0; site < 4; ++site)
        m_colors[site] = static_cast<int>(colorLetters.find(m_text[site]));
    // In GBRG red has index 2, hence column 0 and row 1.
    const int red = static_cast<int>(m_text.find('R'));
    m_red = {red % 2, red / 2};
}

ErrorValue BayerPattern::validate(std::string_view letters)
{
    return asResult([&] { BayerPattern{letters}; });
}

ErrorValue BayerPattern::set(std::string_view letters)
{
    // The constructor throws before the assignment begins, so the old pattern stays whole.
    return asResult([&] { *this = BayerPattern(letters); });
}

}

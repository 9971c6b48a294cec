#include "ostra/Matrix.h"

#include "ostra/Gl.h"
#include "ostra/GlslText.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ostra
{
namespace
{

/// Takes what stands before the position out of the text, and the delimiter that stands there.
std::string_view takeUpTo(std::string_view& text, std::size_t end)
{
    const std::string_view piece = text.substr(0, end);
    text.remove_prefix(std::min(piece.size() + 1, text.size()));
    return piece;
}

std::string_view takeRow(std::string_view& text)
{
    const std::size_t lineBreak = text.find('\n', 1);
    std::string_view row = takeUpTo(text, lineBreak != std::string_view::npos ? lineBreak : text.find('|', 1));
    row.remove_prefix(std::min(row.find_first_not_of(' '), row.size()));
    return row;
}

}

ErrorValue ostraMatrix::create()
{
    return glErrorStatus().addContext("Error creating matrix.");
}

ErrorValue ostraMatrix::set(std::string_view text)
{
    std::array<double, 9> values{};
    std::string_view row;
    for (std::size_t i = 0; i < values.size(); ++i) {
        if (i % 3 == 0)
            row = takeRow(text);
        values[i] = Kova::leadingDouble(takeUpTo(row, row.find(' ')));
    }
    setFromMatrix(values);
    return {};
}

void ostraMatrix::setFromMatrix(const std::array<double, 9>& values)
{
    // GLSL has no literal for NaN.
    std::transform(values.begin(), values.end(), m_values.begin(), [](double value) {
        return std::isnan(value) ? std::numeric_limits<float>::max() : static_cast<float>(value);
    });
}

std::string ostraMatrix::glslText(const std::string& operand, const std::string& target) const
{
    // GLSL fills a mat3 column by column; the vector on the left makes up for that.
    std::string list;
    for (const float value : m_values)
        list += (list.empty() ? "" : ",") + glslNumber(value);
    return Kova::formatString("%s = (%s * mat3(%s));", target, operand, list);
}

}

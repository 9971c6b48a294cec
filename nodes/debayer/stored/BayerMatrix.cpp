#include "nodes/debayer/stored/BayerMatrix.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <tuple>

#include <locale.h>
#include <stdlib.h>

namespace Kova
{
namespace
{

/// Unlike `leadingDouble`, this takes all that atof takes, and a number that is too large stays large.
double numberAt(const char* text)
{
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    return strtod_l(text, nullptr, plain);
}

std::int32_t toFixed(double value)
{
    using Limits = std::numeric_limits<std::int32_t>;
    if (std::isnan(value))
        return 0;
    return static_cast<std::int32_t>(std::clamp<double>(value * 4096, Limits::min(), Limits::max()));
}

}

ErrorValue BayerMatrix::SetMatrix(std::string definition)
{
    reset();
    m_definition = std::move(definition);
    if (m_definition.empty())
        return {};

    // The letter of an exponent is none of these, so the exponent counts once more as a number of its own.
    constexpr const char* numberCharacters = "+-.0123456789";
    std::size_t count = 0;
    std::size_t position = m_definition.find_first_of(numberCharacters);
    while (position != std::string::npos && count < m_values.size()) {
        m_values[count++] = numberAt(&m_definition[position]);
        const std::size_t behind = m_definition.find_first_not_of(numberCharacters, position);
        position = m_definition.find_first_of(numberCharacters, behind);
    }
    if (count != 9 && count != 12)
        return ErrorValue("Invalid Matrix definition '%s'.", m_definition).addContext("SetMatrix failed.");
    return {};
}

BayerMatrix::Fixed BayerMatrix::fixed() const
{
    Fixed result;
    std::transform(m_values.begin(), m_values.end(), result.begin(), toFixed);
    return result;
}

std::string BayerMatrix::toString() const
{
    const auto format = [](auto... values) {
        return formatString("\n%03f\t%03f\t%03f\n%03f\t%03f\t%03f\n%03f\t%03f\t%03f\n%03f\t%03f\t%03f\n", values...);
    };
    return std::apply(format, m_values);
}

}

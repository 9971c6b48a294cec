#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

namespace Kova
{

/// One argument of formatString. It remembers its own type, so a conversion in the format can't misread it.
class FormatArgument
{
public:
    template <class T, std::enable_if_t<std::is_integral_v<T> || std::is_enum_v<T>, int> = 0>
    FormatArgument(T value) : m_isWide(sizeof(T) > sizeof(int))
    {
        if constexpr (std::is_enum_v<T>)
            m_value = static_cast<std::int64_t>(value);
        else if constexpr (std::is_signed_v<T>)
            m_value = static_cast<std::int64_t>(value);
        else
            m_value = static_cast<std::uint64_t>(value);
    }
    FormatArgument(double value) : m_value(value) {}
    FormatArgument(const char* value) : m_value(value ? std::string_view(value) : std::string_view("(null)")) {}
    FormatArgument(const std::string& value) : m_value(std::string_view(value)) {}
    FormatArgument(std::string_view value) : m_value(value) {}
    FormatArgument(const void* value) : m_value(value) {}

    using Value = std::variant<std::int64_t, std::uint64_t, double, std::string_view, const void*>;
    const Value& value() const { return m_value; }
    /// Whether an integer has more bits than an int.
    bool isWide() const { return m_isWide; }

private:
    Value m_value;
    bool m_isWide = false;
};

std::string formatArguments(const char* format, const FormatArgument* arguments, std::size_t count);

/// printf-style formatting of any length, the same under every locale. Length modifiers ("%ld", "%zd") are accepted and
/// have no meaning; a conversion without an argument stays in the text as written.
template <class... Arguments>
std::string formatString(const char* format, const Arguments&... arguments)
{
    const FormatArgument list[] = {FormatArgument(arguments)..., FormatArgument(0)};
    return formatArguments(format, list, sizeof...(Arguments));
}

/// The whole text as a number; nothing where anything else stands in it. Surrounding white space is allowed.
std::optional<double> parseDouble(std::string_view text);
std::optional<std::int64_t> parseInteger(std::string_view text);

/// The number at the start of the text, 0 where there is none.
double leadingDouble(std::string_view text);
int leadingInteger(std::string_view text);

/// Takes the number at the start of the text out of it, with the white space in front. Where none stands there, the
/// text stays as it is.
std::optional<double> takeDouble(std::string_view& text);
std::optional<std::int64_t> takeInteger(std::string_view& text);

/// The same for a finite number that fits into T.
template <class T>
std::optional<T> takeNumber(std::string_view& text)
{
    std::string_view rest = text;
    const auto number = [&] {
        if constexpr (std::is_floating_point_v<T>)
            return takeDouble(rest);
        else
            return takeInteger(rest);
    }();
    if (!number || !(*number >= std::numeric_limits<T>::lowest() && *number <= std::numeric_limits<T>::max()))
        return std::nullopt;
    text = rest;
    return static_cast<T>(*number);
}

/// The shortest text that reads back as exactly this number.
std::string shortestText(double number);

std::string_view trimmed(std::string_view text);
/// Of the ASCII letters, whatever the locale.
std::string lowerCase(std::string text);
std::string upperCase(std::string text);

/// The pieces between the dots, empty ones too; a dot at the end starts no further piece.
std::vector<std::string> splitString(std::string_view text);
/// Empty where there is no such piece.
std::string getSplitPart(const std::vector<std::string>& pieces, int index);

/// The calling thread's last error of the system: "Failed with error 2: No such file or directory".
std::string lastWindowsErrorText();

}

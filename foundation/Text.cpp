#include "foundation/Text.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <system_error>

namespace Kova
{
namespace
{

struct Conversion
{
    bool leftAligned = false;
    bool zeroPadded = false;
    char plus = 0;
    bool alternative = false;
    std::size_t width = 0;
    int precision = -1;
    char letter = 0;
};

/// Reads what follows a '%'. Answers the position behind the conversion, or null where none stands.
const char* readConversion(const char* text, Conversion& conversion)
{
    for (;; ++text) {
        if (*text == '-')
            conversion.leftAligned = true;
        else if (*text == '0')
            conversion.zeroPadded = true;
        else if (*text == '+' || *text == ' ')
            conversion.plus = *text;
        else if (*text == '#')
            conversion.alternative = true;
        else
            break;
    }
    while (*text >= '0' && *text <= '9' && conversion.width < 100000)
        conversion.width = conversion.width * 10 + static_cast<std::size_t>(*text++ - '0');
    if (*text == '.') {
        conversion.precision = 0;
        for (++text; *text >= '0' && *text <= '9' && conversion.precision < 10000; ++text)
            conversion.precision = conversion.precision * 10 + (*text - '0');
    }
    while (*text && std::strchr("hlLzjtq", *text))
        ++text;
    if (!*text || !std::strchr("diuxXofFeEgGcsp", *text))
        return nullptr;
    conversion.letter = *text;
    return text + 1;
}

std::string digits(std::uint64_t value, int base)
{
    char buffer[64];
    return {buffer, std::to_chars(buffer, buffer + sizeof buffer, value, base).ptr};
}

std::string floatingText(double value, const Conversion& conversion)
{
    const char letter = conversion.letter;
    const std::chars_format format = letter == 'e' || letter == 'E'   ? std::chars_format::scientific
                                     : letter == 'g' || letter == 'G' ? std::chars_format::general
                                                                      : std::chars_format::fixed;
    const int precision = conversion.precision < 0 ? 6 : conversion.precision;
    std::string text(static_cast<std::size_t>(precision) + 400, '\0');
    text.resize(static_cast<std::size_t>(
        std::to_chars(text.data(), text.data() + text.size(), std::fabs(value), format, precision).ptr - text.data()));
    return std::strchr("FEG", letter) ? upperCase(text) : text;
}

struct Piece
{
    std::string sign;
    std::string body;
    bool isNumber = true;
};

Piece bitsPiece(std::uint64_t bits, const Conversion& conversion)
{
    if (conversion.letter == 'o')
        return {{}, digits(bits, 8)};
    const std::string body = digits(bits, 16);
    return {conversion.alternative && bits ? std::string("0") + conversion.letter : std::string(),
            conversion.letter == 'X' ? upperCase(body) : body};
}

Piece integerPiece(std::uint64_t magnitude, bool negative, const Conversion& conversion)
{
    std::string body = digits(magnitude, 10);
    if (conversion.precision > static_cast<int>(body.size()))
        body.insert(0, static_cast<std::size_t>(conversion.precision) - body.size(), '0');
    return {negative ? "-" : conversion.plus ? std::string(1, conversion.plus) : std::string(), body};
}

Piece numberPiece(const FormatArgument::Value& value, const Conversion& conversion)
{
    if (std::strchr("fFeEgG", conversion.letter) || std::holds_alternative<double>(value)) {
        const double number = std::visit(
            [](auto held) -> double {
                if constexpr (std::is_arithmetic_v<decltype(held)>)
                    return static_cast<double>(held);
                else
                    return 0.0;
            },
            value);
        return {std::signbit(number) ? "-"
                : conversion.plus    ? std::string(1, conversion.plus)
                                     : std::string(),
                floatingText(number, conversion), std::isfinite(number)};
    }
    if (const auto* integer = std::get_if<std::int64_t>(&value))
        return integerPiece(*integer < 0 ? 0 - static_cast<std::uint64_t>(*integer)
                                         : static_cast<std::uint64_t>(*integer),
                            *integer < 0, conversion);
    return integerPiece(std::get<std::uint64_t>(value), false, conversion);
}

Piece pieceFor(const FormatArgument& argument, const Conversion& conversion)
{
    const FormatArgument::Value& value = argument.value();
    if (const auto* text = std::get_if<std::string_view>(&value))
        return {{}, std::string(conversion.precision < 0 ? *text : text->substr(0, conversion.precision)), false};
    if (const auto* pointer = std::get_if<const void*>(&value))
        return {{}, *pointer ? "0x" + digits(reinterpret_cast<std::uintptr_t>(*pointer), 16) : "(nil)", false};
    if (std::holds_alternative<double>(value) || !std::strchr("cxXo", conversion.letter))
        return numberPiece(value, conversion);
    const auto* integer = std::get_if<std::int64_t>(&value);
    const std::uint64_t bits = integer ? static_cast<std::uint64_t>(*integer) : std::get<std::uint64_t>(value);
    if (conversion.letter == 'c')
        return {{}, std::string(1, static_cast<char>(bits)), false};
    return bitsPiece(argument.isWide() ? bits : static_cast<std::uint32_t>(bits), conversion);
}

void append(std::string& result, const Piece& piece, const Conversion& conversion)
{
    const std::size_t length = piece.sign.size() + piece.body.size();
    const std::size_t fill = conversion.width > length ? conversion.width - length : 0;
    const bool zeros = conversion.zeroPadded && piece.isNumber && !conversion.leftAligned;
    if (!conversion.leftAligned && !zeros)
        result.append(fill, ' ');
    result += piece.sign;
    if (zeros)
        result.append(fill, '0');
    result += piece.body;
    if (conversion.leftAligned)
        result.append(fill, ' ');
}

template <class Number>
std::optional<Number> take(std::string_view& text)
{
    const char* begin = text.data();
    const char* const last = begin + text.size();
    while (begin != last && std::strchr(" \t\r\n\v\f", *begin) && *begin)
        ++begin;
    if (begin != last && *begin == '+' && begin + 1 != last && begin[1] != '-')
        ++begin;
    Number number{};
    const auto [end, error] = std::from_chars(begin, last, number);
    if (error != std::errc())
        return std::nullopt;
    text.remove_prefix(static_cast<std::size_t>(end - text.data()));
    return number;
}

template <class Number>
std::optional<Number> parseWhole(std::string_view text)
{
    const auto number = take<Number>(text);
    return trimmed(text).empty() ? number : std::nullopt;
}

}

std::string formatArguments(const char* format, const FormatArgument* arguments, std::size_t count)
{
    std::string result;
    if (!format)
        return result;
    std::size_t used = 0;
    while (const char* percent = std::strchr(format, '%')) {
        result.append(format, percent);
        if (percent[1] == '%') {
            result += '%';
            format = percent + 2;
            continue;
        }
        Conversion conversion;
        const char* behind = readConversion(percent + 1, conversion);
        if (!behind || used == count) {
            result += '%';
            format = percent + 1;
            continue;
        }
        append(result, pieceFor(arguments[used++], conversion), conversion);
        format = behind;
    }
    return result += format;
}

std::optional<double> parseDouble(std::string_view text)
{
    return parseWhole<double>(text);
}
std::optional<std::int64_t> parseInteger(std::string_view text)
{
    return parseWhole<std::int64_t>(text);
}

std::optional<double> takeDouble(std::string_view& text)
{
    return take<double>(text);
}
std::optional<std::int64_t> takeInteger(std::string_view& text)
{
    return take<std::int64_t>(text);
}

double leadingDouble(std::string_view text)
{
    return takeDouble(text).value_or(0.0);
}

int leadingInteger(std::string_view text)
{
    const std::int64_t number = takeInteger(text).value_or(0);
    return static_cast<int>(
        std::clamp<std::int64_t>(number, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

std::string shortestText(double number)
{
    char buffer[64];
    return {buffer, std::to_chars(buffer, buffer + sizeof buffer, number).ptr};
}

std::string_view trimmed(std::string_view text)
{
    constexpr std::string_view blanks = " \t\r\n\v\f";
    const std::size_t first = text.find_first_not_of(blanks);
    return first == std::string_view::npos ? std::string_view()
                                           : text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

std::string lowerCase(std::string text)
{
    for (char& c : text)
        c = c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
    return text;
}

std::string upperCase(std::string text)
{
    for (char& c : text)
        c = c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
    return text;
}

std::vector<std::string> splitString(std::string_view text)
{
    std::vector<std::string> pieces;
    while (!text.empty()) {
        const std::size_t dot = text.find('.');
        pieces.emplace_back(text.substr(0, dot));
        text.remove_prefix(dot == std::string_view::npos ? text.size() : dot + 1);
    }
    return pieces;
}

std::string getSplitPart(const std::vector<std::string>& pieces, int index)
{
    return index >= 0 && index < static_cast<int>(pieces.size()) ? pieces[static_cast<std::size_t>(index)]
                                                                 : std::string();
}

std::string lastWindowsErrorText()
{
    const int code = errno;
    return formatString("Failed with error %d: %s", code, std::generic_category().message(code));
}

}

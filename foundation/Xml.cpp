#include "foundation/Xml.h"

#include "foundation/ErrorValue.h"
#include "foundation/File.h"

#include <algorithm>
#include <regex>
#include <string_view>

namespace Kova
{
namespace
{

constexpr std::size_t maxSize = 64u << 20;
constexpr int maxDepth = 200;
/// The parser takes a few hundred bytes for each tag, and compares each attribute with those before it.
constexpr int maxTags = 100000;
constexpr int maxAttributes = 100;

/// The position behind `end`, or the end of the text.
std::size_t behind(std::string_view text, std::string_view end, std::size_t position)
{
    const std::size_t found = text.find(end, position);
    return found == std::string_view::npos ? text.size() : found + end.size();
}

/// The position behind a tag that begins at `position`, quoted attribute values skipped. Nothing where it has too many.
std::optional<std::size_t> behindTag(std::string_view text, std::size_t position)
{
    int attributes = 0;
    char quote = 0;
    for (; position < text.size(); ++position) {
        const char c = text[position];
        if (quote)
            quote = c == quote ? '\0' : quote;
        else if (c == '"' || c == '\'')
            quote = c;
        else if (c == '=' && ++attributes > maxAttributes)
            return std::nullopt;
        else if (c == '>')
            return position + 1;
    }
    return text.size();
}

/// Whether the parser takes a '<' before this character for the start of an element.
bool startsName(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || (c & 0x80) || c == 0x7f;
}

/// Whether "<?...?>" is sure to end for the parser at its first '>': it reads some quoted values and skips others.
bool isPlainInstruction(std::string_view tag)
{
    static const std::regex plain(R"re(<\?[\w-]+(\s+[\w-]+\s*=\s*("[^"<>=]*"|'[^'<>=]*'))*\s*\?>)re");
    return tag.size() < 500 && std::regex_match(tag.begin(), tag.end(), plain);
}

/// The position of the first tag that is too much for the parser. Finds the ends of tags as the parser does: where the
/// two disagreed, a text could hide its depth.
std::optional<std::size_t> excessiveTag(std::string_view text)
{
    int depth = 0;
    int tags = 0;
    for (std::size_t position = text.find('<'); position < text.size(); position = text.find('<', position)) {
        if (++tags > maxTags)
            return position;
        const std::string_view rest = text.substr(position);
        if (rest.substr(0, 4) == "<!--") {
            position = behind(text, "-->", position + 4);
        } else if (rest.substr(0, 9) == "<![CDATA[") {
            position = behind(text, "]]>", position + 9);
        } else if (rest.size() > 1 && startsName(rest[1])) {
            const std::optional<std::size_t> end = behindTag(text, position);
            if (!end || (text[*end - 1] == '>' && text[*end - 2] != '/' && ++depth > maxDepth))
                return position;
            position = *end;
        } else {
            const std::size_t end = behind(text, ">", position);
            if (rest.substr(0, 2) == "<?" && !isPlainInstruction(text.substr(position, end - position)))
                return position;
            if (rest.substr(0, 2) == "</")
                depth = std::max(depth - 1, 0);
            position = end;
        }
    }
    return std::nullopt;
}

}

std::optional<XmlFault> parseXml(TiXmlDocument& document, const std::string& text)
{
    document.Clear();
    document.ClearError();
    if (text.size() > maxSize)
        return XmlFault{"document is too large"};
    if (const auto position = excessiveTag(text)) {
        const auto tag = text.begin() + static_cast<std::ptrdiff_t>(*position);
        return XmlFault{"document is too complex or malformed",
                        static_cast<int>(std::count(text.begin(), tag, '\n')) + 1};
    }
    document.Parse(text.c_str());
    if (document.Error())
        return XmlFault{document.ErrorDesc(), document.ErrorRow(), document.ErrorCol()};
    return std::nullopt;
}

std::optional<XmlFault> readXmlFile(TiXmlDocument& document, const std::string& path)
{
    std::string text;
    const ErrorValue result = asResult([&] { text = readFile(path, maxSize); });
    return result.isError() ? XmlFault{result.message()} : parseXml(document, text);
}

std::optional<std::string> xmlAttribute(const TiXmlElement& element, const char* name)
{
    const char* value = element.Attribute(name);
    return value ? std::optional<std::string>(value) : std::nullopt;
}

}

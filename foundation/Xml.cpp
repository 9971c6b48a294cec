#include "foundation/Xml.h"

#include "foundation/ErrorValue.h"
#include "foundation/File.h"

#include <algorithm>
#include <string_view>

namespace Kova
{
namespace
{

// TinyXML recurses for each level, takes a few hundred bytes for each tag and attribute, and compares each attribute
// with those before it. So the Guard counts all three first. That is sound only if both find the same tags: a '<', a
// '>' or a quote that one of them sees and the other doesn't lets a text hide its depth.
//
// The parser goes byte by byte, stops at its first error, and ends each thing where the Guard does: a comment at "-->",
// CDATA at "]]>", a start tag at the first '>' outside of quotes (a quote that opens no value is an error), any other
// tag at its first '>', text at the next '<'. It leaves that way in three places, and its copy of the text closes each:
// - In "<?xml" it honours some quotes and not others. All between "<?" and "?>" is blanked, which leaves a tag that it
//   doesn't know and ends at its only '>'.
// - In text and in values it jumps from "&#" to the next ';'. Only 'x' and hex digits may stand in between.
// - In UTF-8 it jumps over as many bytes as a lead byte announces, even over the final zero. It is told to read UTF-8
//   only where all those bytes are continuation bytes; an encoding that it is told, it never changes.
// The copy ends at the first zero byte, as the parser does.

constexpr std::size_t maxSize = 64u << 20;
constexpr int maxTags = 100000;
constexpr int maxAttributesOfTag = 100;
constexpr int maxAttributes = 1000000;
constexpr std::size_t none = std::string::npos;

/// Whether the parser takes a '<' before this character for the start of an element.
bool startsName(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || (c & 0x80) || c == 0x7f;
}

/// Whether each byte above 127 is part of a lead byte with its continuation bytes.
bool hasUtf8Structure(std::string_view text)
{
    int missing = 0;
    for (const char c : text) {
        const auto byte = static_cast<unsigned char>(c);
        const bool continues = (byte & 0xC0) == 0x80;
        if (continues != (missing > 0) || byte == 0xC0 || byte == 0xC1 || byte > 0xF4)
            return false;
        missing = continues ? missing - 1 : (byte >= 0xC0) + (byte >= 0xE0) + (byte >= 0xF0);
    }
    return missing == 0;
}

/// Walks through the parser's copy of a text. Each step answers the position behind what it has passed, or `none` to
/// refuse it.
class Guard
{
public:
    explicit Guard(std::string& text) : m_text(text) {}

    /// The position of the first tag or reference that is refused; `none` where the text is fit for the parser.
    std::size_t findRefused()
    {
        for (std::size_t position = 0; position < m_text.size();) {
            const std::size_t next = m_text[position] == '<' ? passTag(position) : passCharacter(position);
            if (next == none)
                return position;
            position = next;
        }
        return none;
    }

private:
    bool has(std::string_view start, std::size_t position) const
    {
        return m_text.compare(position, start.size(), start) == 0;
    }

    /// What has no end takes the rest of the text.
    std::size_t behind(std::string_view end, std::size_t position) const
    {
        const std::size_t found = m_text.find(end, position);
        return found == none ? m_text.size() : found + end.size();
    }

    std::size_t passCharacter(std::size_t position) const
    {
        if (m_text[position] != '&' || m_text[position + 1] != '#')
            return position + 1;
        const std::size_t end = m_text.find_first_not_of("x0123456789abcdefABCDEF", position + 2);
        return end != none && m_text[end] == ';' ? end + 1 : none;
    }

    std::size_t passTag(std::size_t position)
    {
        if (++m_tags > maxTags)
            return none;
        if (has("<!--", position))
            return behind("-->", position + 4);
        if (has("<![CDATA[", position))
            return behind("]]>", position + 9);
        if (has("<?", position))
            return blankInstruction(position + 2);
        if (startsName(m_text[position + 1]))
            return passStartTag(position);
        if (has("</", position))
            m_depth = std::max(m_depth - 1, 0);
        return behind(">", position);
    }

    /// Line breaks stay for the line numbers in messages.
    std::size_t blankInstruction(std::size_t position)
    {
        const std::size_t end = m_text.find("?>", position);
        if (end == none)
            return none;
        std::replace_if(
            &m_text[position], &m_text[end], [](char c) { return c != '\n' && c != '\r'; }, ' ');
        return end + 2;
    }

    std::size_t passStartTag(std::size_t position)
    {
        int attributes = 0;
        char quote = 0;
        for (; position < m_text.size(); position = passCharacter(position)) {
            const char c = m_text[position];
            if (quote)
                quote = c == quote ? '\0' : quote;
            else if (c == '"' || c == '\'')
                quote = c;
            else if (c == '=' && (++attributes > maxAttributesOfTag || ++m_attributes > maxAttributes))
                return none;
            else if (c == '>')
                return m_text[position - 1] != '/' && ++m_depth > maxXmlDepth ? none : position + 1;
        }
        return position;
    }

    std::string& m_text;
    int m_depth = 0;
    int m_tags = 0;
    int m_attributes = 0;
};

}

std::optional<XmlFault> parseXml(TiXmlDocument& document, const std::string& text)
{
    document.Clear();
    document.ClearError();
    if (text.size() > maxSize)
        return XmlFault{"document is too large"};
    const bool hasByteOrderMark = text.compare(0, 3, "\xEF\xBB\xBF") == 0;
    std::string copy(text.c_str() + (hasByteOrderMark ? 3 : 0));
    if (const std::size_t refused = Guard(copy).findRefused(); refused != none)
        return XmlFault{"document is too complex or malformed",
                        static_cast<int>(std::count(copy.data(), copy.data() + refused, '\n')) + 1};
    document.Parse(copy.c_str(), nullptr, hasUtf8Structure(copy) ? TIXML_ENCODING_UTF8 : TIXML_ENCODING_LEGACY);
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

#pragma once

#include <optional>
#include <string>

#include <tinyxml.h>

namespace Kova
{

/// Where and why a document could not be read; line and column count from 1, 0 where unknown.
struct XmlFault
{
    std::string description;
    int line = 0;
    int column = 0;
};

/// How many elements may be open at a time; one of the form <a/> doesn't count.
constexpr int maxXmlDepth = 200;

/// The one way into the XML parser. What would cost it too much stack, memory or time is refused before parsing:
/// documents above 64 MiB, deeper than maxXmlDepth, with more than 100000 tags, 100 attributes in one of them or a
/// million in all. Whatever encoding is declared, a text is read as UTF-8 where it can be that, else byte by byte. The
/// content of "<?...?>" is dropped. Answers nothing on success.
std::optional<XmlFault> parseXml(TiXmlDocument& document, const std::string& text);
std::optional<XmlFault> readXmlFile(TiXmlDocument& document, const std::string& path);

/// An attribute as text, nothing where the element lacks it. Take numbers out with parseDouble and its siblings: the
/// parser's own conversions follow the host's locale.
std::optional<std::string> xmlAttribute(const TiXmlElement& element, const char* name);

}

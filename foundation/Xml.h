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

/// The one way into the XML parser. It recurses, so documents above 64 MiB or nested deeper than 200 levels are refused
/// before parsing. Answers nothing on success.
std::optional<XmlFault> parseXml(TiXmlDocument& document, const std::string& text);
std::optional<XmlFault> readXmlFile(TiXmlDocument& document, const std::string& path);

/// An attribute as text, nothing where the element lacks it. Take numbers out with parseDouble and its siblings: the
/// parser's own conversions follow the host's locale.
std::optional<std::string> xmlAttribute(const TiXmlElement& element, const char* name);

}

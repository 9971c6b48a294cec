/*
 * Reads a look from XML into the members of OrvelLookFile. load finds the "kovacam" element and
 * setXML hands its children to helpers, which turn element text into numbers. The helpers skip a
 * missing element, so the members keep what they held, but throw on a malformed one. load and
 * setXML report faults as a returned ErrorValue.
 */
#include "nodes/looks/OrvelLookFile.h"

#include "foundation/Xml.h"

#include <cmath>
#include <string_view>

namespace Kova
{
namespace
{

// Puts a space before each piece of text, so that numbers on both sides of a comment do not run
// together: "1", a comment and "2" give " 1 2". Comments are skipped, and a nested element is an
// error.
std::string textOf(const TiXmlElement& element)
{
    std::string text;
    for (const TiXmlNode* child = element.FirstChild(); child; child = child->NextSibling()) {
        if (child->ToText())
            text += std::string(" ") + child->Value();
        else if (!child->ToComment())
            throw ErrorValue("OrvelLookFile::setXML: Could not parse look data");
    }
    return text;
}

std::int64_t integerAttribute(const TiXmlElement& element, const char* name)
{
    constexpr const char* message = "Could not read attribute %s of ToneMapLut element in Look XML: %s.";
    const auto text = xmlAttribute(element, name);
    if (!text)
        throw ErrorValue(message, name, "attribute is missing");
    std::string_view rest = *text;
    const auto number = takeInteger(rest);
    if (!number)
        throw ErrorValue(message, name, "value is not an integer");
    return *number;
}

/// Reads as many numbers as there are values; the element may hold more. The detail may show the index and the text.
template <std::size_t count>
void readNumbers(const TiXmlElement* element, const char* what, std::array<double, count>& values,
                 const char* detail = "")
{
    if (!element)
        return;
    const std::string text = textOf(*element);
    std::string_view rest = text;
    for (std::size_t i = 0; i < count; ++i) {
        // The first number is exempt from this check, so an element without text is reported as an
        // invalid value, not as an unexpected end.
        if (i > 0 && rest.empty())
            throw ErrorValue("unexpected end of stream while trying to read value for %s%s", what,
                             formatString(detail, i, text));
        const auto number = takeDouble(rest);
        if (!number || !std::isfinite(*number))
            throw ErrorValue("invalid value for %s", what);
        // Values are stored one by one: if the third is invalid, the first two have already
        // replaced the old ones.
        values[i] = *number;
    }
}

void readToneMap(const TiXmlElement* element, SKlut<std::uint16_t>& lut)
{
    if (!element)
        return;
    // Both attributes are required, and are checked as 64 bit numbers before the casts below: as
    // an unsigned 32 bit number, -1 rows would turn into 4294967295. Zero rows are accepted, zero
    // columns are not.
    const std::int64_t rows = integerAttribute(*element, "rows");
    const std::int64_t columns = integerAttribute(*element, "cols");
    const std::string text = textOf(*element);
    if (columns < 1 || columns > 3)
        throw ErrorValue("Value %d of attribut col of ToneMapLut element is out of range (1,2,3)", columns);
    if (rows < 0 || rows > 65535)
        throw ErrorValue("Value %d of attribut rows of ToneMapLut element is out of range", rows);
    lut.resize(static_cast<std::uint32_t>(columns), static_cast<std::uint32_t>(rows)).throwIfError();
    lut.parseText(text).throwIfError();
}

}

ErrorValue OrvelLookFile::load(const std::string& fileName)
{
    TiXmlDocument document;
    if (const auto fault = readXmlFile(document, fileName))
        return ErrorValue("Error reading XML file: %s", fault->description);
    const TiXmlElement* look = document.RootElement();
    if (!look)
        return ErrorValue("Malformed XML: No root element found");
    // The element may be the root or a direct child of it; deeper ones are not found.
    if (look->ValueStr() != "kovacam")
        look = look->FirstChildElement("kovacam");
    return look ? setXML(*look) : ErrorValue("Malformed XML: No <kovacam> element found");
}

ErrorValue OrvelLookFile::setXML(const TiXmlElement& look)
{
    return asResult([&] {
        readToneMap(look.FirstChildElement("ToneMapLut"), m_toneMapLut);
        // readNumbers works on arrays, so the single value takes a detour. Starting from the
        // member makes a missing element write back the same value.
        std::array<double, 1> saturation{m_saturation};
        readNumbers(look.FirstChildElement("Saturation"), "saturation", saturation);
        m_saturation = saturation[0];
        readNumbers(look.FirstChildElement("PrinterLight"), "printer lights", m_printerLight,
                    " in loop index %d. Text: '%s'");
        if (const TiXmlElement* sop = look.FirstChildElement("SOPNode")) {
            readNumbers(sop->FirstChildElement("Slope"), "slope", m_slope);
            readNumbers(sop->FirstChildElement("Offset"), "offset", m_offset);
            readNumbers(sop->FirstChildElement("Power"), "power", m_power);
        }
    });
}

}

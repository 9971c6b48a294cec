/*
 * Turns an XML document into a list of sensor sites and works out where an image lies on the
 * sensor. The file reader fetches the text and hands it to the XML reader, which finds the mask
 * element, takes an optional serial and splits the coordinate text into sites. Failures are thrown
 * as an ErrorValue whose code tells a bad file, bad XML, another document and bad numbers apart.
 */
#include "nodes/bayer/deadpixel/UserPixelMask.h"

#include "foundation/ErrorValue.h"
#include "foundation/File.h"
#include "foundation/Xml.h"

#include <limits>

namespace Kova
{
namespace
{

enum ErrorCode
{
    FileError = 23497,
    XmlError = 23498,
    OtherDocument = 23499,
    DataError = 23500
};

constexpr std::uint64_t maxFileSize = 64u << 20;
constexpr int sensorCols = 3424;
constexpr int sensorRows = 2202;

int toInteger(std::string_view text)
{
    const std::optional<std::int64_t> number = parseInteger(text);
    if (!number || *number < std::numeric_limits<int>::min() || *number > std::numeric_limits<int>::max())
        throw ErrorValue(DataError, "Failed to parse pixel data. Error: %s",
                         "bad lexical cast: source type value could not be interpreted as target");
    return static_cast<int>(*number);
}

/// Reads "x,y" pairs with white space between them.
std::vector<UserPixelMask::Site> readSites(std::string_view text)
{
    std::vector<UserPixelMask::Site> sites;
    // For "12,34 56,78" the first turn takes the text up to the white space and adds {12, 34}. A
    // pair with no comma or with a second one, such as "5,6,7", throws, while blank text gives no
    // sites.
    while (!(text = trimmed(text)).empty()) {
        const std::string_view pair = text.substr(0, text.find_first_of(" \t\r\n"));
        const std::size_t comma = pair.find(',');
        if (comma == std::string_view::npos || pair.find(',', comma + 1) != std::string_view::npos)
            throw ErrorValue(DataError, "Failed to parse pixel data. Expecting 2 coordinates per line.");
        sites.push_back({toInteger(pair.substr(0, comma)), toInteger(pair.substr(comma + 1))});
        text.remove_prefix(pair.size());
    }
    return sites;
}

const char* textOf(const TiXmlElement& element)
{
    const char* text = element.GetText();
    return text ? text : "";
}

}

UserPixelMask UserPixelMask::readFromXml(const std::string& text)
{
    TiXmlDocument document;
    if (const std::optional<XmlFault> fault = parseXml(document, text))
        throw ErrorValue(XmlError, "Failed to parse XML. Error in row %d: %s", fault->line, fault->description);
    const TiXmlElement* root = document.RootElement();
    const TiXmlElement* element = root ? root->FirstChildElement("UserPixelMask") : nullptr;
    if (!element)
        throw ErrorValue(OtherDocument, "Not a User Pixel Mask: no UserPixelMask element");

    UserPixelMask mask;
    if (const TiXmlElement* serial = element->FirstChildElement("Serial"))
        mask.serial = toInteger(textOf(*serial));
    const TiXmlElement* coordinates = element->FirstChildElement("PixelCoordinates");
    // Without both attributes the coordinates are passed over and the mask has no sites; the
    // values of the attributes are not read.
    if (coordinates && coordinates->Attribute("cols") && coordinates->Attribute("rows"))
        mask.sites = readSites(textOf(*coordinates));
    return mask;
}

UserPixelMask UserPixelMask::readFromFile(const std::string& path)
{
    std::string text;
    // Parsing stays outside this guard, so only a failed read becomes FileError and the XML errors
    // keep their own codes.
    if (asResult([&] { text = readFile(path, maxFileSize); }).isError())
        throw ErrorValue(FileError, "Failed to open file.");
    return readFromXml(text);
}

UserPixelMask::Site UserPixelMask::sensorOffset(int cols, int rows)
{
    if (cols == sensorCols)
        return {0, 0};
    if (cols == 2880)
        return {272, rows == 2160 ? 22 : 290};
    // Clearing the lowest bit makes the offset even: 3200 x 1800 gives 112 and, from 201, 200.
    return {(sensorCols - cols) / 2 & ~1, (sensorRows - rows) / 2 & ~1};
}

}

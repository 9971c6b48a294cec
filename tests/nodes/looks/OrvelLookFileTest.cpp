/*
 * Feeds small XML snippets to OrvelLookFile and checks the values it then holds and the exact text
 * of its errors. read() wraps a snippet in a root element, parses it and hands the root to setXML,
 * whose message is empty on success. The first test reads twice into one object, first for the
 * defaults and then for a full file, while each faulty snippet of the second test gets an object
 * of its own.
 */
#include "nodes/looks/OrvelLookFile.h"

#include "foundation/Xml.h"

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

/// The failure's text, or nothing.
std::string read(OrvelLookFile& look, const std::string& content)
{
    TiXmlDocument document;
    EXPECT_FALSE(parseXml(document, "<kovacam>" + content + "</kovacam>"));
    return look.setXML(*document.RootElement()).message();
}

}

TEST(OrvelLookFile, ReadsWhatTheFileHolds)
{
    OrvelLookFile look;
    EXPECT_EQ(read(look, ""), "");
    EXPECT_EQ(look.getSlope(), (RgbTriplet{1, 1, 1}));
    EXPECT_TRUE(look.getToneMapLut().isEmpty());

    // What follows a usable value is ignored: ' 3x' counts as 3 rows, and the 9 after the
    // saturation, the x after the offset and the seventh table number are dropped.
    EXPECT_EQ(read(look, "<ToneMapLut rows=' 3x' cols='2'>1 2 3 4 5 6 7</ToneMapLut><Saturation>0.5 9</Saturation>"
                         "<PrinterLight>0.1 -0.2 +3e-1</PrinterLight>"
                         "<SOPNode><Offset>0.1 0.2<!-- blue: -->0.3 x</Offset><Power>1 2 3</Power></SOPNode>"),
              "");
    EXPECT_EQ(look.getSaturation(), 0.5);
    EXPECT_EQ(look.getPrinterLight(), (RgbTriplet{0.1, -0.2, 0.3}));
    EXPECT_EQ(look.getOffset(), (RgbTriplet{0.1, 0.2, 0.3}));
    EXPECT_EQ(look.getPower(), (RgbTriplet{1, 2, 3}));
    const auto& lut = look.getToneMapLut();
    ASSERT_EQ(lut.depth(), 3u);
    // The file lists the table row by row, but it is stored by channel. The range ends where
    // channel 2 would start, so it reads both channels as one block.
    EXPECT_EQ(std::vector<std::uint16_t>(lut.channel(0), lut.channel(2)),
              (std::vector<std::uint16_t>{1, 3, 5, 2, 4, 6}));
}

TEST(OrvelLookFile, SaysWhatIsWrong)
{
    // The row count 4294967297 is 2^32 + 1 and would pass as 1 if it were cut to 32 bits.
    const struct
    {
        const char* content;
        const char* message;
    } cases[] = {
        {"<ToneMapLut cols='1'/>",
         "Could not read attribute rows of ToneMapLut element in Look XML: attribute is missing."},
        {"<ToneMapLut rows='1' cols='a'/>",
         "Could not read attribute cols of ToneMapLut element in Look XML: value is not an integer."},
        {"<ToneMapLut rows='1' cols='4'/>", "Value 4 of attribut col of ToneMapLut element is out of range (1,2,3)"},
        {"<ToneMapLut rows='4294967297' cols='1'/>",
         "Value 4294967297 of attribut rows of ToneMapLut element is out of range"},
        {"<Saturation/>", "invalid value for saturation"},
        {"<Saturation><b>1</b></Saturation>", "OrvelLookFile::setXML: Could not parse look data"},
        {"<PrinterLight>0.1 0.2</PrinterLight>",
         "unexpected end of stream while trying to read value for printer lights in loop index 2. Text: ' 0.1 0.2'"},
        {"<SOPNode><Slope>1 2</Slope></SOPNode>", "unexpected end of stream while trying to read value for slope"},
        {"<SOPNode><Power>1 nan 2</Power></SOPNode>", "invalid value for power"},
    };
    for (const auto& c : cases) {
        OrvelLookFile look;
        EXPECT_EQ(read(look, c.content), c.message);
    }
}

}

/*
 * Checks that parseXml refuses texts with too much nesting, too many tags or too many attributes,
 * and that it reads the accepted ones correctly. It returns a fault with line and description, or
 * nothing when the document was read. The limits must count what the parser would really see, so
 * many cases hide tags in comments, quotes, instructions and references.
 */
#include "foundation/Xml.h"

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

std::string repeated(const std::string& text, int count)
{
    std::string result;
    for (int i = 0; i < count; ++i)
        result += text;
    return result;
}

}

TEST(Xml, RefusesTextsThatAreTooMuchForTheParser)
{
    // 150 levels are within the limit, 300 are not. The cases below put closing tags that do not
    // count between two such runs: a check that took them for real would fall back to 0 and see
    // only 150, while the parser would go 300 deep.
    const std::string down = repeated("<a>", 150);
    const std::string up = repeated("</a>", 150);
    // Has 100 attributes, which one tag may carry. Repeated 10000 times that makes a million, and
    // the one more in "many attributes in all" is refused.
    std::string fullTag = "<a";
    for (int i = 0; i < 100; ++i)
        fullTag += " b" + std::to_string(i) + "=1";
    fullTag += "/>";
    struct Case
    {
        const char* what;
        std::string text;
        bool accepted;
    };
    for (const Case& c : {
             Case{"deep enough",
                  "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n" + repeated("<a>", 200) + repeated("</a>", 200), true},
             Case{"too deep", repeated("<a>", 201) + repeated("</a>", 201), false},
             Case{"wide", "<r>" + repeated("<a b='>'/><!-- <c> --><![CDATA[<c>]]>", 1000) + "</r>", true},
             Case{"many attributes", "<a b='" + repeated("=", 200) + "'" + repeated(" c='' d=\"\"", 60) + "/>", false},
             Case{"many tags", "<r>" + repeated("<a/>", 100000) + "</r>", false},
             Case{"attributes enough", fullTag, true},
             Case{"many attributes in all", "<r>" + repeated(fullTag, 10000) + "<a b=1/></r>", false},
             Case{"open instruction", "<r><?note ></r>", false},
             // Closing tags that only look like some.
             Case{"comment", down + "<!--> " + up + " -->" + down + up + up, false},
             Case{"quoted", down + "<b c='" + up + "'>" + down + up + "</b>" + up, false},
             Case{"unknown tag", down + "<1 ' >" + down + "<c d=' '/>" + up + up, false},
             Case{"declaration", down + "<?xml version='" + up + "'?>" + down + up + up, false},
             Case{"reference", down + "&#x" + up + "x41;" + down + up + up, false},
             Case{"reference in a value", down + "<b c='&#'>" + up + "#65;'>" + down + up + "</b>" + up, false},
         })
    {
        TiXmlDocument document;
        // An empty result means that the text was accepted.
        const auto fault = parseXml(document, c.text);
        EXPECT_EQ(!fault, c.accepted) << c.what << ": " << (fault ? fault->description : "");
    }
}

TEST(Xml, ReadsWhatEditorsWrite)
{
    const std::string bom = "\xEF\xBB\xBF";
    const std::string utf8 = "<?xml version='1.0' encoding='UTF-8'?>";
    const std::string latin1 = "<?xml version='1.0' encoding='ISO-8859-1'?>";
    // Three characters, of two, three and four bytes in UTF-8.
    const std::string wide = "\xC3\xA4\xE2\x82\xAC\xF0\x9F\x8E\xAC";
    // References follow the encoding: &#228; becomes two bytes in UTF-8 or without a declaration,
    // and the single byte \xE4 under ISO-8859-1. A lone \xE4 that is not valid UTF-8 is passed
    // through. The last text needs its length of 11 because of the zero inside; what follows the
    // zero is ignored.
    const std::pair<std::string, std::string> cases[] = {
        {bom + utf8 + "<a>" + wide + "&#xE4;</a>", wide + "\xC3\xA4"},
        {"<a>" + wide + "</a>", wide},
        {"<a>&#228;&amp;</a>", "\xC3\xA4&"},
        {latin1 + "<a>\xE4&#228;</a>", "\xE4\xE4"},
        {"<a>\xE4</a>", "\xE4"},
        {bom + utf8 + "<a>\xE4</a>", "\xE4"},
        {"<!-- &# <? --><a><![CDATA[&# <? b ?>]]></a>", "&# <? b ?>"},
        {"<?note made by hand?><?xml-stylesheet href='a.xsl?b=c'?><a>b<?c > </a> ?></a>", "b"},
        {std::string("<a>b</a>\0<?", 11), "b"},
    };
    for (const auto& [text, content] : cases) {
        TiXmlDocument document;
        const auto fault = parseXml(document, text);
        // A fault's description takes the place of the content, so that a failing comparison shows
        // the reason.
        EXPECT_EQ(fault ? fault->description : document.RootElement()->GetText(), content) << text;
    }
}

TEST(Xml, ALeadByteHidesNothing)
{
    const std::string start = "<?xml version='1.0'?><a>";
    TiXmlDocument document;
    // \xF0 announces a character of four bytes. A parser that skipped the next three unseen would
    // miss "<!-" and find the element b from the comment.
    ASSERT_FALSE(parseXml(document, start + "\xF0<!--<b/>--></a>"));
    EXPECT_FALSE(document.RootElement()->FirstChildElement());
    // Nor the end of the text.
    EXPECT_TRUE(parseXml(document, start + std::string("\xE2\0\0</a>", 7)));
}

TEST(Xml, TellsWhereAFaultLies)
{
    TiXmlDocument document;
    // Each fault lies in the third line; line breaks inside an instruction count as well.
    for (const char* text : {"<a>\n\n<b c=1 c=2/>\n</a>", "<?a\n?><a>\n<b c/></a>", "<?a\n?><a>\n&#z;\n</a>"}) {
        const auto fault = parseXml(document, text);
        ASSERT_TRUE(fault) << text;
        EXPECT_EQ(fault->line, 3) << text;
        EXPECT_FALSE(fault->description.empty());
    }
    EXPECT_NE(readXmlFile(document, "/no/file.xml")->description.find("No such file"), std::string::npos);

    ASSERT_FALSE(parseXml(document, "<a b='1.5'/>"));
    EXPECT_EQ(xmlAttribute(*document.RootElement(), "b"), "1.5");
    // A missing attribute gives no value.
    EXPECT_FALSE(xmlAttribute(*document.RootElement(), "c"));
}

}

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
    const std::string down = repeated("<a>", 150);
    const std::string up = repeated("</a>", 150);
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
             // Closing tags that only look like some.
             Case{"comment", down + "<!--> " + up + " -->" + down + up + up, false},
             Case{"quoted", down + "<b c='" + up + "'>" + down + "</b>" + up + up, false},
             Case{"unknown tag", down + "<1 ' >" + down + "<c d=' '/>" + up + up, false},
             Case{"declaration", down + "<?xml version='" + up + "'?>" + down + up + up, false},
         })
    {
        TiXmlDocument document;
        const auto fault = parseXml(document, c.text);
        EXPECT_EQ(!fault, c.accepted) << c.what << ": " << (fault ? fault->description : "");
    }
}

TEST(Xml, TellsWhereAFaultLies)
{
    TiXmlDocument document;
    const auto fault = parseXml(document, "<a>\n<b c=1 c=2/>\n</a>");
    ASSERT_TRUE(fault);
    EXPECT_EQ(fault->line, 2);
    EXPECT_FALSE(fault->description.empty());
    EXPECT_NE(readXmlFile(document, "/no/file.xml")->description.find("No such file"), std::string::npos);

    ASSERT_FALSE(parseXml(document, "<a b='1.5'/>"));
    EXPECT_EQ(xmlAttribute(*document.RootElement(), "b"), "1.5");
    EXPECT_FALSE(xmlAttribute(*document.RootElement(), "c"));
}

}

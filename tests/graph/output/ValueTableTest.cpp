/*
 * Fills a VariantValueTableData column by column and checks its text and HTML forms, its bounds
 * and what clear() leaves.
 */
#include "graph/output/ValueTable.h"

#include <gtest/gtest.h>

namespace Kova
{

TEST(ValueTable, WritesTextAndEscapedHtml)
{
    VariantValueTableData table;
    EXPECT_EQ(table.toHtml(), "");
    // A column named red is coloured in HTML. The other name has its bracket escaped there but not
    // in plain text.
    table.columnNames = {"red", "a<b"};
    table.rowNames = {"r"};
    // One decoration for two columns leaves the second plain.
    table.columnDecorations = {{"<b>", "</b>"}};
    table.columns = {std::vector<int>{1}, std::vector<double>{2.5}};
    EXPECT_EQ(table.toText(";"), ";red;a<b\nr;1;2.5\n");
    EXPECT_EQ(table.toHtml(),
              "<html>\n<table border='0' width='100%'><tr><th></th><th><font color=\"#C80014\">red</font>"
              "</th><th>a&lt;b</th></tr>\n<tr><td>r</td><td><b>1</b></td><td>2.5</td></tr>\n"
              "</table>\n</html>\n");
    // With one row and two columns, each call is one step too far and throws, whereas a missing
    // column name is just empty.
    EXPECT_THROW(table.getCell(1, 0), ErrorValue);
    EXPECT_THROW(table.getCell(0, 2), ErrorValue);
    EXPECT_EQ(table.getColumnName(5), "");

    table.title = "t";
    table.error.setError("e");
    table.clear();
    const ValueDataBase& value = table;
    EXPECT_EQ(value.toHtml() + value.toText(";"), ";\n");
}

}

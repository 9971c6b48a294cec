/*
 * Checks how a string of four letters becomes the positions of the colors in a 2 by 2 cell, and
 * how a malformed string is reported. One test constructs patterns from valid letters, the other
 * passes bad ones to the static validation and searches its message.
 */
#include "nodes/shared/BayerPattern.h"

#include "foundation/ErrorValue.h"

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

TEST(BayerPatternTest, findsColors)
{
    using Position = BayerPattern::Position;
    struct Case
    {
        const char* letters;
        BayerPattern::Type type;
        // Braces give the column first, then the row: in GRBG red is {1, 0}, second column of the
        // first row. In these cases green1 is the green of the first row.
        Position green1, green2, red, blue, greenInRedRow, greenInBlueRow;
    };
    for (const Case& c : {
             Case{"GRBG", BayerPattern::Type::GRBG, {0, 0}, {1, 1}, {1, 0}, {0, 1}, {0, 0}, {1, 1}},
             Case{"gbrg", BayerPattern::Type::GBRG, {0, 0}, {1, 1}, {0, 1}, {1, 0}, {1, 1}, {0, 0}},
             Case{" Rggb\t", BayerPattern::Type::RGGB, {1, 0}, {0, 1}, {0, 0}, {1, 1}, {1, 0}, {0, 1}},
             Case{"BGGR", BayerPattern::Type::BGGR, {1, 0}, {0, 1}, {1, 1}, {0, 0}, {0, 1}, {1, 0}},
         })
    {
        const BayerPattern pattern(c.letters);
        EXPECT_EQ(pattern.type(), c.type) << c.letters;
        EXPECT_TRUE(pattern.green1() == c.green1 && pattern.green2() == c.green2) << c.letters;
        EXPECT_TRUE(pattern.red() == c.red && pattern.blue() == c.blue) << c.letters;
        EXPECT_TRUE(pattern.greenInRedRow() == c.greenInRedRow && pattern.greenInBlueRow() == c.greenInBlueRow)
            << c.letters;
        // Even offsets land on the same color in a later cell, so colorAt must repeat with period
        // 2.
        EXPECT_EQ(pattern.colorAt(c.red.column + 2, c.red.row + 4), 0) << c.letters;
        EXPECT_EQ(pattern.colorAt(c.green1.column + 2, c.green1.row + 4), 1) << c.letters;
        EXPECT_EQ(pattern.colorAt(c.blue.column + 2, c.blue.row + 4), 2) << c.letters;
    }
}

TEST(BayerPatternTest, saysWhatIsWrong)
{
    // Surrounding blanks are dropped before counting, hence 3 for " rgb ".
    for (const auto& [letters, fault] : {std::pair("", "has 0 components"),
                                         {" rgb ", "has 3 components"},
                                         {"RXBY", "has invalid color X"},
                                         {"ggrb", "green pixels are not diagonal"},
                                         {"RRGB", "has incorrect color counts"}})
    {
        const ErrorValue error = BayerPattern::validate(letters);
        EXPECT_NE(error.message().find(std::string("(but ") + fault + ")"), std::string::npos) << error.message();
    }
}

}
}

/*
 * Reads the default of a NodeMessageDefinition through getters for several types, where the
 * declared type alone decides whether a getter answers or returns an error.
 */
#include "graph/node/NodeMessageDefinition.h"

#include <gtest/gtest.h>

namespace Kova
{

TEST(NodeMessageDefinition, HandsOutItsDefaultOnlyAsItsOwnType)
{
    int integer = 0;
    double number = 0.0;
    const auto width = NodeMessageDefinition::fromInt("width", -12, 3);
    const auto gain = NodeMessageDefinition::fromDouble("gain", 0.5);
    EXPECT_EQ(gain.defaultText, "0.500000");
    EXPECT_FALSE(width.getIntValue(&integer).isError());
    EXPECT_FALSE(gain.getDoubleValue(&number).isError());
    // Null is allowed as the target and leaves just the check of the type.
    EXPECT_FALSE(gain.getDoubleValue(nullptr).isError());
    EXPECT_EQ(gain.getIntValue(&integer).message(), "Message type declared as INT, but used as 'double'");
    EXPECT_EQ(width.getDoubleValue(&number).message(), "Message type declared as DOUBLE, but used as 'int'");
    // The refused calls must not have written to their targets.
    EXPECT_EQ(std::pair(integer, number), std::pair(-12, 0.5));

    NodeMessageDefinition other{"a", "a", ValueType::Bool, "1", 1, {}, {}};
    // Starts as true so that the false expected at the end proves that getBoolValue() wrote to it.
    bool truth = true;
    std::string text;
    EXPECT_FALSE(other.getBoolValue(&truth).isError());
    EXPECT_EQ(other.getStringValue(&text).message(), "Message type declared as STRING, but used as 'bool'");
    // Changing the type swaps which getter is refused, with the text still "1".
    other.type = ValueType::String;
    EXPECT_FALSE(other.getStringValue(&text).isError());
    EXPECT_EQ(other.getBoolValue(nullptr).message(), "Message type declared as BOOL, but used as 'string'");
    EXPECT_EQ(std::pair(truth, text), std::pair(false, std::string("1")));
}

}

/*
 * Sets the mode of a RootNode by name and checks that hasModeChanged() reports a change once.
 */
#include "graph/node/RootNode.h"

#include <gtest/gtest.h>

namespace Kova
{

TEST(RootNode, TakesItsModeAsText)
{
    struct Root : RootNode
    {
        using RootNode::parseInputMode;
    } root;
    EXPECT_TRUE(root.hasModeChanged());
    EXPECT_FALSE(root.parseInputMode("None").stateChanged);
    EXPECT_FALSE(root.hasModeChanged());
    EXPECT_TRUE(root.parseInputMode("Playback").stateChanged);
    EXPECT_TRUE(root.hasModeChanged());
    EXPECT_FALSE(root.parseInputMode("Stop").stateChanged);
    EXPECT_FALSE(root.hasModeChanged());
    // Names are case-sensitive. Neither this one nor "Stop" moves the mode away from Playback.
    EXPECT_EQ(root.parseInputMode("playback").returnType, MsgReturnType::MsgInvalid);
    EXPECT_EQ(root.inputMode(), InputMode::Playback);
}

}

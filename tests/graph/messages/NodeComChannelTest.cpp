/*
 * Posts messages to a NodeComChannel between open() and close() and collects what its NodeComHub
 * passes on, which is one list of messages for each interested subscriber.
 */
#include "graph/messages/NodeComHub.h"

#include <gtest/gtest.h>

namespace Kova
{

TEST(NodeComChannel, DeliversToTheSubscribersOfANode)
{
    NodeComHub hub;
    NodeComChannel channel(&hub);
    const ElementIdHashedString sender("Look", "a");
    const ElementIdHashedString other("Look", "b");
    std::string received;
    // Subscriber 1 asks for one name, while the star of subscriber 2 matches all names.
    hub.subscribe(sender, "lut", 1);
    hub.subscribe(sender, "*", 2);
    hub.notification().connect([&](const auto& node, int subscriber, const std::vector<NodeMessage>& messages) {
        received += node.second() + std::to_string(subscriber);
        for (const NodeMessage& message : messages)
            received += " " + message.name;
        received += ";";
        // Subscribing from within the handler must not upset the delivery in progress.
        hub.subscribe(node, "later", subscriber);
    });

    EXPECT_EQ(channel.post({"lut", 1}).message(), "Channel is not open");
    for (const ElementIdHashedString& node : {sender, other}) {
        EXPECT_FALSE(channel.open(node).isError());
        // A channel serves one node at a time, and the refusal names the node that holds it.
        EXPECT_EQ(channel.open(other).message(), "Channel is still opened by node '" + node.toString() + "'");
        channel.post({"lut", 1});
        channel.post({"name", 2});
        EXPECT_FALSE(channel.close().isError());
    }
    // Nobody subscribed to b, so its messages leave no trace.
    EXPECT_EQ(received, "a1 lut;a2 lut name;");
    EXPECT_EQ(NodeComChannel().open(sender).message(), "internal error: no message hub");
}

}

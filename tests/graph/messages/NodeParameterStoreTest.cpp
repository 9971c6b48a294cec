/*
 * Follows parameter values through a NodeParameterStore to its clients, each of which takes the
 * changes made since it was created or last asked. The second test puts a NodeStorageDispatcher
 * behind a hub and uses such a client to see which posted messages reach the store.
 */
#include "graph/messages/NodeParameterStore.h"

#include "graph/messages/NodeStorageDispatcher.h"

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

std::string textOf(const std::vector<NodeMessage>& values)
{
    std::string text;
    for (const NodeMessage& value : values)
        text += formatString("%s%d", value.name, boost::any_cast<int>(value.value));
    return text;
}

}

TEST(NodeParameterStore, ShowsEachClientEveryChangeOfItsTime)
{
    const ElementIdHashedString node("Look", "n");
    NodeParameterStore store;
    NodeParameterStoreClient first(store);
    store.set(node, {"early", 0});
    {
        NodeParameterStoreClient second(store);
        store.set(node, {"b", 1});
        store.set(node, {"a", 2});
        store.set(node, {"b", 3});
        // b was set twice but comes once, with its last value 3 and at its first place. The second
        // client began after "early" and does not see it.
        EXPECT_EQ(textOf(first.take(node)), "early0b3a2");
        EXPECT_EQ(textOf(first.take(node)), "");
        EXPECT_EQ(textOf(second.take(node)), "b3a2");
    }
    store.set(node, {"a", 1});
    store.set(node, {"b", 2});
    const auto seen = first.lastSerial();
    store.set(node, {"a", 3});
    // Drops the changes up to the serial seen, here b2. The later a3 has a higher serial and
    // remains.
    first.forget(node, seen);
    EXPECT_EQ(textOf(first.take(node)), "a3");

    store.set(node, {"a", 4});
    // Clearing a client discards its pending changes, while the store keeps the value 4.
    first.clear();
    EXPECT_EQ(textOf(first.take(node)), "");
    EXPECT_EQ(boost::any_cast<int>(store.get(node, "a")), 4);
    EXPECT_TRUE(store.get(node, "c").empty());
}

TEST(NodeStorageDispatcher, SavesKnownParametersOfSendersWithSubscribers)
{
    const ElementIdHashedString node("Look", "n");
    NodeParameterStore store;
    store.set(node, {"saved", 1});
    store.set(node, {"forwarded", 1});
    NodeParameterStoreClient client(store);
    NodeStorageDispatcher dispatcher(store);
    NodeComHub hub(&dispatcher);
    const auto changesAfterPosts = [&] {
        NodeComChannel channel(&hub);
        channel.open(node);
        channel.post({"saved", 2}, PostKind::Store);
        channel.post({"forwarded", 2}, PostKind::Forward);
        channel.post({"new", 2}, PostKind::Store);
        EXPECT_FALSE(channel.close().isError());
        return textOf(client.take(node));
    };
    // Without a subscriber to the node nothing is saved, although close() succeeds.
    EXPECT_EQ(changesAfterPosts(), "");
    hub.subscribe(node, "other", 1);
    // A subscriber to any name is enough. "forwarded" was not posted for storing, and "new" is
    // unknown to the store, so one change remains.
    EXPECT_EQ(changesAfterPosts(), "saved2");
    EXPECT_EQ(textOf(store.getValues(node)), "saved2forwarded1");
}

}

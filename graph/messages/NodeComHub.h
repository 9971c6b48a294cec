#pragma once

#include "graph/messages/NodeComChannel.h"

#include <map>
#include <mutex>
#include <string>
#include <vector>

#include <boost/signals2/signal.hpp>

namespace Kova
{

/// Where the hub saves posts of the kind Store.
class NodeComStorage
{
public:
    virtual ~NodeComStorage() = default;
    virtual ErrorValue save(const ElementIdHashedString& node, const NodeMessage& value) = 0;
};

/// Forwards what nodes post to whoever subscribed to the sending node. The posts of a node without subscribers are
/// dropped, even those of the kind Store.
class NodeComHub
{
public:
    using Notification =
        boost::signals2::signal<void(const ElementIdHashedString&, int subscriber, const std::vector<NodeMessage>&)>;

    explicit NodeComHub(NodeComStorage* storage = nullptr) : m_storage(storage) {}

    /// The subscriber is a number of the caller's choice, which the notification hands back. The message name "*"
    /// stands for all messages of the node.
    void subscribe(const ElementIdHashedString& sender, const std::string& messageName, int subscriber);
    Notification& notification() { return m_notification; }

    /// Saves the posts of the kind Store and notifies each subscriber once. It goes on after a save that fails, and
    /// returns the result of the last save.
    ErrorValue deliver(const ElementIdHashedString& sender, const std::vector<NodeComMessage>& posts);

private:
    using Subscribers = std::map<std::string, std::vector<int>>;

    NodeComStorage* m_storage;
    std::mutex m_lock;
    std::map<ElementIdHashedString, Subscribers> m_subscriptions;
    Notification m_notification;
};

}

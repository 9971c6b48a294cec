#pragma once

#include "graph/messages/NodeComChannel.h"

#include <map>
#include <mutex>
#include <string>
#include <vector>

#include <boost/signals2/signal.hpp>

namespace Kova
{

/// Forwards what nodes post to whoever subscribed to the sending node. Nothing is written back to the parameter store:
/// the node would not know the names of the values that it publishes.
class NodeComHub
{
public:
    using Notification =
        boost::signals2::signal<void(const ElementIdHashedString&, int subscriber, const std::vector<NodeMessage>&)>;

    /// The message name "*" stands for all messages of the node.
    void subscribe(const ElementIdHashedString& sender, const std::string& messageName, int subscriber);
    Notification& notification() { return m_notification; }

    ErrorValue deliver(const ElementIdHashedString& sender, const std::vector<NodeMessage>& messages);

private:
    using Subscribers = std::map<std::string, std::vector<int>>;

    /// The messages for each subscriber.
    std::map<int, std::vector<NodeMessage>> collect(const ElementIdHashedString& sender,
                                                    const std::vector<NodeMessage>& messages);

    std::mutex m_lock;
    std::map<ElementIdHashedString, Subscribers> m_subscriptions;
    Notification m_notification;
};

}

#include "graph/messages/NodeComHub.h"

namespace Kova
{

void NodeComHub::subscribe(const ElementIdHashedString& sender, const std::string& messageName, int subscriber)
{
    const std::lock_guard<std::mutex> lock(m_lock);
    m_subscriptions[sender][messageName].push_back(subscriber);
}

ErrorValue NodeComHub::deliver(const ElementIdHashedString& sender, const std::vector<NodeMessage>& messages)
{
    return asResult([&] {
        // A subscriber may subscribe to more, so the lock is free by then.
        for (const auto& [subscriber, received] : collect(sender, messages))
            m_notification(sender, subscriber, received);
    });
}

std::map<int, std::vector<NodeMessage>> NodeComHub::collect(const ElementIdHashedString& sender,
                                                            const std::vector<NodeMessage>& messages)
{
    const std::lock_guard<std::mutex> lock(m_lock);
    std::map<int, std::vector<NodeMessage>> collected;
    const auto subscribed = m_subscriptions.find(sender);
    if (subscribed == m_subscriptions.end())
        return collected;
    for (const NodeMessage& posted : messages)
        for (const std::string& name : {posted.name, std::string("*")})
            if (const auto found = subscribed->second.find(name); found != subscribed->second.end())
                for (const int subscriber : found->second)
                    collected[subscriber].push_back(posted);
    return collected;
}

}

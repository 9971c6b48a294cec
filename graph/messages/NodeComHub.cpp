/*
 * Sorts the posts of a node by subscriber under the lock, then sends each subscriber its batch
 * without the lock, in ascending order of their numbers.
 */
#include "graph/messages/NodeComHub.h"

namespace Kova
{

void NodeComHub::subscribe(const ElementIdHashedString& sender, const std::string& messageName, int subscriber)
{
    const std::lock_guard<std::mutex> lock(m_lock);
    m_subscriptions[sender][messageName].push_back(subscriber);
}

ErrorValue NodeComHub::deliver(const ElementIdHashedString& sender, const std::vector<NodeComMessage>& posts)
{
    return asResult([&] {
        std::unique_lock<std::mutex> lock(m_lock);
        ErrorValue saved;
        const auto subscribed = m_subscriptions.find(sender);
        if (subscribed == m_subscriptions.end())
            return saved;
        std::map<int, std::vector<NodeMessage>> collected;
        for (const auto& [message, kind] : posts) {
            // A subscriber to both the name and the wildcard gets the message twice in its batch.
            for (const std::string& name : {message.name, std::string("*")})
                if (const auto found = subscribed->second.find(name); found != subscribed->second.end())
                    for (const int subscriber : found->second)
                        collected[subscriber].push_back(message);
            // Saving happens under the lock, which isn't recursive, so a storage must not call
            // subscribe or deliver from save.
            if (kind == PostKind::Store && m_storage)
                saved = m_storage->save(sender, message);
        }
        // A subscriber may subscribe to more.
        lock.unlock();
        for (const auto& [subscriber, received] : collected)
            m_notification(sender, subscriber, received);
        return saved;
    });
}

}

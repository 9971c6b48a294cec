#pragma once

#include <condition_variable>
#include <cstdint>
#include <list>
#include <mutex>
#include <optional>

namespace Kova
{

/// Hands messages from thread to thread, first in, first out.
template <class Message>
class BoundedQueue
{
public:
    /// With a limit below 1 the queue is never full.
    explicit BoundedQueue(int limit = 0) : m_limit(limit) {}

    /// Waits while the queue is full.
    void post(Message message)
    {
        std::unique_lock<std::mutex> lock(m_lock);
        m_hasRoom.wait(lock, [&] { return m_limit < 1 || m_messages.size() < static_cast<std::size_t>(m_limit); });
        m_messages.push_back(std::move(message));
        m_hasNews.notify_one();
    }

    /// Waits for a message. Nothing where `clear` ends the wait.
    std::optional<Message> get()
    {
        std::unique_lock<std::mutex> lock(m_lock);
        const std::uint64_t clearCount = m_clearCount;
        m_hasNews.wait(lock, [&] { return !m_messages.empty() || m_clearCount != clearCount; });
        if (m_messages.empty())
            return std::nullopt;
        std::optional<Message> message(std::move(m_messages.front()));
        m_messages.pop_front();
        m_hasRoom.notify_one();
        return message;
    }

    /// Destroys the messages and wakes all who wait.
    void clear()
    {
        // Ahead of the lock, so that the messages' destructors run without it.
        std::list<Message> dropped;
        const std::lock_guard<std::mutex> lock(m_lock);
        dropped.swap(m_messages);
        ++m_clearCount;
        m_hasRoom.notify_all();
        m_hasNews.notify_all();
    }

    std::size_t size() const
    {
        const std::lock_guard<std::mutex> lock(m_lock);
        return m_messages.size();
    }

private:
    const int m_limit;
    mutable std::mutex m_lock;
    std::condition_variable m_hasRoom;
    std::condition_variable m_hasNews;
    /// An empty deque would take memory, which `clear` must not need: destructors call it.
    std::list<Message> m_messages;
    std::uint64_t m_clearCount = 0;
};

}

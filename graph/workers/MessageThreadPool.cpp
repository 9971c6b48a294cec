#include "graph/workers/MessageThreadPool.h"

#include <chrono>
#include <system_error>

namespace Kova
{

ErrorValue MessageThreadPool::addConsumer(Consumer consumer)
{
    m_threads.reserve(m_threads.size() + 1);
    try {
        m_threads.push_back(std::async(std::launch::async, &MessageThreadPool::consume, this, std::move(consumer)));
    } catch (const std::system_error&) {
        return ErrorValue("Error creating thread, out of resources");
    }
    return {};
}

void MessageThreadPool::consume(const Consumer& consumer)
{
    for (auto message = m_queue.get(); !message || !message->quit; message = m_queue.get())
        if (message)
            m_errorState.setError(asResult([&] { return consumer(message->definition); }));
}

void MessageThreadPool::shutDown()
{
    for (std::size_t i = 0; i < m_threads.size(); ++i)
        m_queue.post({{}, true});
    while (!m_threads.empty()) {
        logMessage("shutDown: Waiting for %d thread(s) to shutdown.", m_threads.size());
        if (m_threads.back().wait_for(std::chrono::milliseconds(250)) == std::future_status::ready)
            m_threads.pop_back();
        else if (m_queue.size() == 0)
            m_queue.post({{}, true}); // somebody may have cleared the queue
    }
    clear();
}

}

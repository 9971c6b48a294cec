#pragma once

#include "foundation/BoundedQueue.h"
#include "foundation/MeState.h"
#include "io/sequence/ImageDefinition.h"

#include <functional>
#include <future>
#include <vector>

namespace Kova
{

/// A queue of frames to be rendered, and the threads that take them from it. A decoder starts none.
class MessageThreadPool : public ErrorObject
{
public:
    using Consumer = std::function<ErrorValue(const ImageDefinition&)>;

    /// The errors of consumers go to the error state. With a limit below 1 the queue is never full.
    explicit MessageThreadPool(MeState& errorState, int limit = 0)
        : ErrorObject("ThreadPool"), m_errorState(errorState), m_queue(limit)
    {}
    ~MessageThreadPool() override { shutDown(); }

    /// Starts a thread that hands frames from the queue to the consumer. Must not be called during `shutDown`.
    ErrorValue addConsumer(Consumer consumer);
    /// Waits while the queue is full.
    void post(ImageDefinition definition) { m_queue.post({std::move(definition), false}); }
    /// Drops the frames that wait.
    void clear() { m_queue.clear(); }
    /// The threads finish the frames that wait, and end. Without threads those frames are dropped.
    void shutDown();

private:
    struct Message
    {
        ImageDefinition definition;
        bool quit;
    };

    void consume(const Consumer& consumer);

    MeState& m_errorState;
    BoundedQueue<Message> m_queue;
    std::vector<std::future<void>> m_threads;
};

}

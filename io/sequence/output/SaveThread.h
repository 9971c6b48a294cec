#pragma once

#include "foundation/BoundedQueue.h"
#include "foundation/ErrorObject.h"
#include "io/sequence/ImageDefinition.h"
#include "io/sequence/output/OutImageSequence.h"

#include <future>
#include <memory>
#include <mutex>

namespace Kova
{

/// Writes images in the order in which they come, on a thread that exists from a `save` to the next `wait`. Neither is
/// for the sequences or their handlers to call: the thread would wait for itself.
class SaveThread : public ErrorObject
{
public:
    /// Nobody may write into the pixels any more.
    struct Item
    {
        OutImageSequence::ImageVariant image;
        MetaDataMap metaData;
    };

    SaveThread() : ErrorObject("SaveThread") {}
    /// Writes what still waits.
    ~SaveThread() override;

    /// Waits while two images are ahead in the queue. Whether the image could be written, only `wait` tells.
    ErrorValue save(Item item, std::shared_ptr<OutImageSequence> sequence, const ImageDefinition& definition);
    /// Returns when all is written, with the last error that there has ever been.
    ErrorValue wait();
    /// Drops the images that wait; one that is being written is finished.
    void clearQueue() { m_queue.clear(); }
    void setLastError(const ErrorValue& error);

private:
    /// One without a sequence ends the thread.
    struct Message
    {
        Item item;
        std::shared_ptr<OutImageSequence> sequence;
        ImageDefinition definition;
    };
    using MessageQueue = BoundedQueue<Message>;

    void svc();
    ErrorValue write(const Message& message) const;
    /// Logs the exception that is being handled.
    ErrorValue reportException() const;

    MessageQueue m_queue{2};
    /// Keeps an image from getting behind the message that ends the thread.
    std::mutex m_threadLock;
    std::future<void> m_thread;
    std::mutex m_errorLock;
    ErrorValue m_lastError;
};

}

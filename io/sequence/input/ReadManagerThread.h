#pragma once

#include "foundation/ErrorObject.h"
#include "foundation/ErrorValue.h"

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <string>
#include <thread>

namespace Kova
{

class BufferElement;
class ImageProvider;
class ReadManager;

/// Reads frames from a provider into its owner's current buffer until it is stopped or the buffer has no next element.
class ReadManagerThread : public ErrorObject
{
public:
    using FrameLock = std::recursive_mutex;

    explicit ReadManagerThread(ReadManager& owner) : ErrorObject("ReadManagerThread"), m_owner(owner) {}
    ~ReadManagerThread() override { stopAndJoin(); }

    /// Nothing happens while it runs, or without a provider. Throws where the system has no thread to give.
    void start(const std::string& sourceName, ImageProvider* provider, std::uint32_t width, std::uint32_t height);
    /// These two don't wait.
    void requestStop();
    void stop();
    /// On the reader thread itself it can only ask.
    void stopAndJoin();
    bool isStopRequested() const;
    /// After the provider has failed to start or to stop, this holds until a stop is requested.
    bool isRunning() const;

    void setSize(std::uint32_t width, std::uint32_t height);
    void setSource(const std::string& sourceName, ImageProvider* provider);
    /// Held while the provider is called and the buffer moves on, but not while a frame is announced: its handlers run
    /// under the input manager's lock, and may want the frame lock of any reader.
    FrameLock& getFrameLock() { return m_frameLock; }

private:
    void serve();
    void run();
    /// Whether the frame is good.
    bool readInto(BufferElement& element);
    void announce(std::uint32_t framesRead);
    void pause(std::chrono::milliseconds time);
    bool isRunOver() const;
    /// Logs an error.
    bool succeeds(const ErrorValue& result) const;

    ReadManager& m_owner;

    FrameLock m_frameLock;
    std::string m_sourceName;
    ImageProvider* m_provider = nullptr;
    std::uint32_t m_width = 0;
    std::uint32_t m_height = 0;

    /// Taken last, and nothing outside is called under it.
    mutable std::mutex m_stateLock;
    std::condition_variable m_stateChanged;
    std::thread m_thread;
    bool m_isServing = false;
    bool m_isStopRequested = false;
    /// A run is to begin; the one that may still be under way ends first.
    bool m_isRunDue = false;
    int m_joiners = 0;
};

}

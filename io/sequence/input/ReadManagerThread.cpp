/*
 * Runs a reader thread that fills its owner's current buffer frame by frame and can serve several
 * runs in turn. Requests to start or stop set flags under the state lock and wake the thread;
 * serve turns a due run into a call of run, which starts the provider, reads, announces and pauses
 * in a loop, and stops the provider at the end. The frame lock covers the provider and the buffer,
 * the state lock covers the flags, and where both are needed the frame lock is taken first.
 */
#include "io/sequence/input/ReadManagerThread.h"

#include "io/sequence/input/InputManager.h"
#include "io/sequence/input/ReadManager.h"

namespace Kova
{
namespace
{

constexpr std::chrono::milliseconds pauseAfterFrame(1);
constexpr std::chrono::milliseconds pauseAfterFailure(500);

}

void ReadManagerThread::start(const std::string& sourceName, ImageProvider* provider, std::uint32_t width,
                              std::uint32_t height)
{
    const std::lock_guard frameLock(m_frameLock);
    if (!provider || isRunning())
        return;
    setSource(sourceName, provider);
    setSize(width, height);

    const std::lock_guard lock(m_stateLock);
    // A handler must not revive the thread that somebody waits for.
    if (m_joiners > 0)
        return;
    // A thread that has not ended yet takes on the new run. To wait for it could be to wait for ever: it may be the
    // caller, or need a lock that the caller holds.
    if (!m_isServing) {
        // A thread that is no longer serving has no more need of the state lock, so this join
        // under it is short.
        if (m_thread.joinable())
            m_thread.join();
        m_thread = std::thread(&ReadManagerThread::serve, this);
        m_isServing = true;
    }
    m_isStopRequested = false;
    m_isRunDue = true;
    m_stateChanged.notify_all();
}

void ReadManagerThread::requestStop()
{
    const std::lock_guard lock(m_stateLock);
    m_isStopRequested = true;
    m_isRunDue = false;
    m_stateChanged.notify_all();
}

void ReadManagerThread::stop()
{
    if (isRunning())
        requestStop();
}

void ReadManagerThread::stopAndJoin()
{
    std::unique_lock lock(m_stateLock);
    if (!m_thread.joinable())
        return;
    m_isStopRequested = true;
    m_isRunDue = false;
    m_stateChanged.notify_all();
    if (m_thread.get_id() == std::this_thread::get_id())
        return;
    ++m_joiners;
    m_stateChanged.wait(lock, [this] { return !m_isServing; });
    --m_joiners;
    // Of several callers that waited, the first joins and the others find nothing left to join.
    if (m_thread.joinable())
        m_thread.join();
}

bool ReadManagerThread::isStopRequested() const
{
    const std::lock_guard lock(m_stateLock);
    return m_isStopRequested;
}

bool ReadManagerThread::isRunning() const
{
    const std::lock_guard lock(m_stateLock);
    return m_thread.joinable() && !m_isStopRequested;
}

void ReadManagerThread::setSize(std::uint32_t width, std::uint32_t height)
{
    const std::lock_guard lock(m_frameLock);
    m_width = width;
    m_height = height;
}

void ReadManagerThread::setSource(const std::string& sourceName, ImageProvider* provider)
{
    const std::lock_guard lock(m_frameLock);
    m_sourceName = sourceName;
    m_provider = provider;
}

void ReadManagerThread::serve()
{
    std::unique_lock lock(m_stateLock);
    // This flag is tested and m_isServing cleared under one hold of the lock. A start that comes
    // earlier is seen here; one that comes later finds no serving thread and makes a new one.
    while (m_isRunDue) {
        m_isRunDue = false;
        lock.unlock();
        run();
        lock.lock();
    }
    m_isServing = false;
    m_stateChanged.notify_all();
}

void ReadManagerThread::run()
{
    logDebug("run: Started");
    // Held from the decision to end until the end is known, so that no change of mode counts on a run that is over.
    std::unique_lock frameLock(m_frameLock);
    if (!succeeds(asResult([this] { return m_provider->start(); })))
        return;

    std::uint32_t framesRead = 0;
    while (!isRunOver()) {
        // Asked for anew each time, since the owner may switch buffers while the frame lock is
        // free.
        Buffer& buffer = *m_owner.getBuffer();
        const Buffer::Element element = buffer.nextElement();
        if (!element)
            break;
        const bool isGood = readInto(*element);
        framesRead += isGood;
        if (!isRunOver())
            buffer.advance();

        frameLock.unlock();
        announce(framesRead);
        pause(isGood ? pauseAfterFrame : pauseAfterFailure);
        frameLock.lock();
    }

    if (!succeeds(asResult([this] { return m_provider->stop(); })))
        return;
    logDebug("run: Terminated");
    const std::lock_guard lock(m_stateLock);
    // A run that ended because the buffer had no next element counts as stopped from here on. If a
    // new run is due, the flag stays false, so isRunning holds across the change.
    m_isStopRequested = !m_isRunDue;
}

bool ReadManagerThread::readInto(BufferElement& element)
{
    element.width = m_width;
    element.height = m_height;
    element.error = asResult([&] { return m_provider->read(m_sourceName, element); });
    return succeeds(element.error);
}

void ReadManagerThread::announce(std::uint32_t framesRead)
{
    if (InputManager* inputManager = m_owner.getInputManager())
        succeeds(
            asResult([&] { inputManager->notifyFrame(m_owner.getNodeId(), m_owner.getParameterName(), framesRead); }));
}

void ReadManagerThread::pause(std::chrono::milliseconds time)
{
    std::unique_lock lock(m_stateLock);
    // The condition is tested before the wait, so a request made since the last frame isn't slept
    // through, and a stop cuts the half second after a failure short.
    m_stateChanged.wait_for(lock, time, [this] { return m_isStopRequested || m_isRunDue; });
}

bool ReadManagerThread::isRunOver() const
{
    const std::lock_guard lock(m_stateLock);
    return m_isStopRequested || m_isRunDue;
}

bool ReadManagerThread::succeeds(const ErrorValue& result) const
{
    if (result.isError())
        logError("run: %s", result.message());
    return !result.isError();
}

}

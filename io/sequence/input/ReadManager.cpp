#include "io/sequence/input/ReadManager.h"

#include "io/sequence/input/InputManager.h"

#include <algorithm>

namespace Kova
{

ReadManager::ReadManager(Setup setup)
    : ErrorObject("ReadManager"), m_setup(std::move(setup)), m_inputManager(m_setup.inputManager)
{
    allocateBuffers();
    if (m_setup.inputManager)
        m_setup.inputManager->addReader(*this);
}

ReadManager::~ReadManager()
{
    InputManager* inputManager = m_inputManager;
    leaveInputManager();
    if (inputManager)
        inputManager->removeReader(*this);
}

void ReadManager::leaveInputManager()
{
    m_inputManager = nullptr;
    m_thread.stopAndJoin();
}

ErrorValue ReadManager::setRange(int start, int end, int position)
{
    const std::lock_guard frameLock(getFrameLock());
    {
        const std::lock_guard lock(m_stateLock);
        m_hasRangeChanged = true;
        m_start = start;
        m_end = end;
        m_position = position;
    }
    ImageProvider& provider = *m_provider;
    if (provider.getPerformanceMonitor() == m_setup.monitor)
        return {};
    provider.setPerformanceMonitor(m_setup.monitor);
    return asResult([&] { provider.createSensor(); });
}

ErrorValue ReadManager::setPosition(int position)
{
    const std::lock_guard lock(m_stateLock);
    m_position = position;
    return {};
}

bool ReadManager::hasRangeChanged() const
{
    const std::lock_guard lock(m_stateLock);
    return m_hasRangeChanged;
}

std::uint32_t ReadManager::getMode() const
{
    const std::lock_guard lock(m_stateLock);
    return m_mode;
}

ErrorValue ReadManager::stop()
{
    const std::lock_guard lock(m_stateLock);
    m_thread.stop();
    return {};
}

void ReadManager::setImageProvider(ImageProvider* provider)
{
    const std::lock_guard lock(getFrameLock());
    m_provider = provider ? provider : &m_testPattern;
    m_thread.setSource(m_sourceName, m_provider);
    allocateBuffers();
}

void ReadManager::setName(const std::string& sourceName)
{
    const std::lock_guard lock(getFrameLock());
    m_sourceName = sourceName;
    m_thread.setSource(m_sourceName, m_provider);
}

std::uint64_t ReadManager::frameSize() const
{
    return getImageProvider()->getFrameSize(m_sourceName, m_setup.width, m_setup.height);
}

void ReadManager::allocateBuffers()
{
    const std::lock_guard lock(getFrameLock());
    // Whatever fails, the provider gets no element that was made for another.
    m_liveRing.release();
    const ErrorValue result = asResult([this] {
        ImageProvider& provider = *m_provider;
        const std::uint64_t size = frameSize();
        if (provider.usesAllocator()) {
            m_liveRing.createElements(size, provider.createAllocator());
        } else {
            m_liveRing.createElements(size);
            m_thread.setSize(m_setup.width, m_setup.height);
        }
        return m_liveRing.creationError();
    });
    if (result.isError())
        logError("allocateBuffers: %s", result.message());
}

ErrorValue ReadManager::setMode(std::uint32_t mode)
{
    const std::lock_guard frameLock(getFrameLock());
    const std::lock_guard lock(m_stateLock);
    m_mode = mode;
    return asResult([&] {
        if (mode == Idle || mode == Playback)
            beginPlayback();
        else if (mode == Record)
            beginRecording();
        else if (mode == LiveView)
            beginLiveView();
        else
            throw ErrorValue("Invalid mode %d", mode);
        m_hasRangeChanged = false;
    });
}

void ReadManager::selectBuffer(Buffer& buffer, int start, int end, int position)
{
    buffer.setStart(start);
    buffer.setEnd(end);
    buffer.setPosition(position);
    m_currentBuffer = &buffer;
}

void ReadManager::beginPlayback()
{
    Buffer* buffer = m_setup.recordingBuffer;
    if (!buffer)
        throw ErrorValue("internal error: playback buffer is NULL");
    buffer->setMode(Buffer::Mode::Loop);
    selectBuffer(*buffer, m_start, m_end, m_position);
    if (buffer->getCount() == 0)
        throw ErrorValue("Cannot playback, buffer is empty");
    m_thread.stop();
}

void ReadManager::beginRecording()
{
    Buffer* buffer = m_setup.recordingBuffer;
    if (!buffer)
        throw ErrorValue("internal error: recording buffer is NULL");
    if (m_thread.isRunning())
        return;
    if (buffer->getElementSize() != frameSize())
        throw ErrorValue("Buffer has wrong size, please adjust");
    // The buffer ignores positions below -1, and would stay at the end of the last recording.
    const int position = std::max(m_start, 0) - 1;
    buffer->setMode(Buffer::Mode::OnePass);
    selectBuffer(*buffer, m_start, m_end, position);
    logDebug("setMode: record start %d, end %d, pos %d\n", m_start, m_end, position);
    if (buffer->getCount() == 0)
        throw ErrorValue("Cannot record, recording buffer has not been created");
    m_thread.start(m_sourceName, m_provider, m_setup.width, m_setup.height);
}

void ReadManager::beginLiveView()
{
    if (m_liveRing.getCount() == 0)
        throw ErrorValue("Cannot start live view, buffer has not been created");
    selectBuffer(m_liveRing, -1, -1, -1);
    m_thread.start(m_sourceName, m_provider, m_setup.width, m_setup.height);
}

}

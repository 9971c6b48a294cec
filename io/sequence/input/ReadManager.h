#pragma once

#include "foundation/ElementIdHashedString.h"
#include "io/sequence/input/Buffer.h"
#include "io/sequence/input/ReadManagerThread.h"
#include "io/sequence/input/TestPatternProvider.h"

#include <atomic>

namespace Kova
{

class InputManager;

/// Feeds one input of a root node: a thread of its own reads frames from a provider into a ring and announces each to
/// the input manager. Its operations may be called from any thread, and from handlers of the input manager's signals;
/// but no such handler may destroy it. A monitor has no lock: readers that share one are not to be steered from two
/// threads at once.
class ReadManager : public ErrorObject
{
public:
    enum Mode : std::uint32_t
    {
        Idle,     ///< does what Playback does
        Playback, ///< nothing is read; the range of the recording buffer is a loop for its consumer
        Record,   ///< the range of the recording buffer is filled once
        LiveView  ///< the live ring holds the latest frames
    };

    /// Nothing here is owned.
    struct Setup
    {
        std::uint32_t width = 0;
        std::uint32_t height = 0;
        Buffer* recordingBuffer = nullptr;
        PerformanceMonitor* monitor = nullptr;
        /// Either may go before the other.
        InputManager* inputManager = nullptr;
        ElementIdHashedString nodeId;
        std::string parameterName;
    };

    /// It begins with the test pattern, and reads nothing until it is given a mode.
    explicit ReadManager(Setup setup);
    ~ReadManager() override;

    /// For the next change to Record or Playback; see Buffer for the numbers. The provider joins the monitor here.
    ErrorValue setRange(int start, int end, int position);
    ErrorValue setPosition(int position);
    /// Whether the range has been set since the last change of mode.
    bool hasRangeChanged() const;

    /// Waits for the frame that is being read. Record does nothing while the thread runs: stop first.
    ErrorValue setMode(std::uint32_t mode);
    /// The last one that was asked for, even if it was refused.
    std::uint32_t getMode() const;
    /// Doesn't wait. A frame that is being read still fills its element, but the ring doesn't move on: a full live ring
    /// is then out of order, with the newest frame in the place of the oldest.
    ErrorValue stop();
    bool isRunning() const { return m_thread.isRunning(); }

    /// Null for the test pattern. The former provider is not called again, and the live ring is made anew. A thread
    /// that runs just reads on: it neither stops the former nor starts the new one.
    void setImageProvider(ImageProvider* provider);
    ImageProvider* getImageProvider() const { return m_provider; }
    /// The source that the provider is to read.
    void setName(const std::string& sourceName);
    /// Makes the live ring anew, for the provider's frames.
    void allocateBuffers();

    /// The live ring or the recording buffer.
    Buffer* getBuffer() const { return m_currentBuffer; }
    /// No element is written while this is held. Don't call the input manager with it: a handler of its signals that
    /// sets a mode takes the two locks the other way round. Providers run under it, and so do the handlers of their
    /// sensors and those that the monitor calls when such a sensor is made: the same rule holds for them.
    ReadManagerThread::FrameLock& getFrameLock() { return m_thread.getFrameLock(); }

    const ElementIdHashedString& getNodeId() const { return m_setup.nodeId; }
    const std::string& getParameterName() const { return m_setup.parameterName; }
    InputManager* getInputManager() const { return m_inputManager; }

private:
    friend class InputManager;

    /// Returns when the thread has ended; no later one knows the input manager.
    void leaveInputManager();
    std::uint64_t frameSize() const;
    void beginPlayback();
    void beginRecording();
    void beginLiveView();
    void selectBuffer(Buffer& buffer, int start, int end, int position);

    const Setup m_setup;
    std::atomic<InputManager*> m_inputManager;
    Buffer m_liveRing{Buffer::Mode::Rolling};
    TestPatternProvider m_testPattern;

    // These change under the frame lock.
    std::atomic<Buffer*> m_currentBuffer{&m_liveRing};
    std::atomic<ImageProvider*> m_provider{&m_testPattern};
    std::string m_sourceName;

    /// Taken after the frame lock.
    mutable std::mutex m_stateLock;
    std::uint32_t m_mode = Idle;
    int m_start = -1;
    int m_end = -1;
    int m_position = -1;
    bool m_hasRangeChanged = false;

    ReadManagerThread m_thread{*this};
};

}

#pragma once

#include "foundation/ElementIdHashedString.h"
#include "foundation/ErrorObject.h"
#include "io/sequence/monitor/PerformanceSensor.h"

#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include <boost/signals2/signal.hpp>

namespace Kova
{

class ReadManager;

/// Knows which parameters of which root nodes are fed by frame readers, and lets one frame run at a time. In a decoder
/// nothing is registered, so only the gate works.
class InputManager : public ErrorObject
{
public:
    /// States of a source in which it delivers no frames.
    enum class SourceState
    {
        Idle = 0,
        Playing = 1,
        Stopped = 3
    };

    struct InputParameter
    {
        std::string value; ///< the out port that gets the frames
        std::shared_ptr<void> source;
        SourceState state = SourceState::Idle;
        int firstValue = 0;
        int secondValue = 0;
        std::uint32_t frameNumber = 0;
        bool isActive = false;
    };

    struct FrameEvent
    {
        ElementIdHashedString node;
        std::string parameter;
        std::uint32_t frameNumber;
        int firstValue;
        int secondValue;
        bool isEndOfSequence;
    };
    using FrameSignal = boost::signals2::signal<void(const FrameEvent&)>;
    using ActivationSignal =
        boost::signals2::signal<void(const ElementIdHashedString&, const std::string& parameter, bool isActive)>;

    explicit InputManager(PerformanceMonitor& monitor);
    ~InputManager() override;

    void addInput(const ElementIdHashedString& node, const std::string& parameter, InputParameter input);
    bool hasInput(const ElementIdHashedString& node) const;
    std::vector<std::string> getInputParameters(const ElementIdHashedString& node) const;
    /// Empty where nothing is registered.
    std::string getInputParameter(const ElementIdHashedString& node, const std::string& parameter) const;

    /// A reader that is given this manager enters itself, for as long as it lives.
    void addReader(ReadManager& reader);
    void removeReader(ReadManager& reader);
    /// Stops all readers and waits for their threads; they announce no frame here again. Not for a signal's handler.
    void dismissReaders();

    /// A reader tells that it has delivered a frame.
    void notifyFrame(const ElementIdHashedString& node, const std::string& parameter, std::uint32_t frameNumber);
    /// Makes the parameters of these root nodes active and all others inactive.
    void activateRootNodes(const std::vector<ElementIdHashedString>& roots);

    FrameSignal& frameSignal() { return m_frameSignal; }
    ActivationSignal& activationSignal() { return m_activationSignal; }

    /// Closes the gate for as long as a frame runs.
    class SequenceLocker
    {
    public:
        explicit SequenceLocker(InputManager& manager);
        SequenceLocker(const SequenceLocker&) = delete;
        SequenceLocker& operator=(const SequenceLocker&) = delete;
        ~SequenceLocker();

    private:
        InputManager& m_manager;
    };

private:
    void openGate();

    mutable std::recursive_mutex m_lock;
    std::map<ElementIdHashedString, std::map<std::string, InputParameter>> m_inputs;
    std::vector<ReadManager*> m_readers;
    std::uint32_t m_sequenceCount = 0;
    std::uint32_t m_activeInputs = 0;
    PerformanceSensor m_frameRate;
    FrameSignal m_frameSignal;
    ActivationSignal m_activationSignal;

    std::mutex m_gateLock;
    std::condition_variable m_gateOpened;
    bool m_isGateOpen = true;
};

}

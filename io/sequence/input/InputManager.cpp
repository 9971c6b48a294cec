#include "io/sequence/input/InputManager.h"

#include "io/sequence/input/ReadManager.h"

#include <algorithm>
#include <utility>

namespace Kova
{

InputManager::InputManager(PerformanceMonitor& monitor)
    : ErrorObject("InputManager"), m_frameRate("Image processing fps", &monitor)
{}

InputManager::~InputManager()
{
    dismissReaders();
}

void InputManager::addReader(ReadManager& reader)
{
    const std::lock_guard<std::recursive_mutex> lock(m_lock);
    m_readers.push_back(&reader);
}

void InputManager::removeReader(ReadManager& reader)
{
    const std::lock_guard<std::recursive_mutex> lock(m_lock);
    m_readers.erase(std::remove(m_readers.begin(), m_readers.end(), &reader), m_readers.end());
}

void InputManager::dismissReaders()
{
    std::unique_lock<std::recursive_mutex> lock(m_lock);
    const std::vector<ReadManager*> readers = std::exchange(m_readers, {});
    // A reader in the middle of a frame needs the lock to finish.
    lock.unlock();
    // Twice: a handler of one reader's last frame may have started another one again.
    for (int pass = 0; pass < 2; ++pass)
        for (ReadManager* reader : readers)
            reader->leaveInputManager();
}

void InputManager::addInput(const ElementIdHashedString& node, const std::string& parameter, InputParameter input)
{
    const std::lock_guard<std::recursive_mutex> lock(m_lock);
    // A former source goes after the lock: it may own a reader, and wait for it.
    std::swap(m_inputs[node][parameter], input);
}

bool InputManager::hasInput(const ElementIdHashedString& node) const
{
    const std::lock_guard<std::recursive_mutex> lock(m_lock);
    return m_inputs.count(node) != 0;
}

std::vector<std::string> InputManager::getInputParameters(const ElementIdHashedString& node) const
{
    const std::lock_guard<std::recursive_mutex> lock(m_lock);
    std::vector<std::string> names;
    if (const auto found = m_inputs.find(node); found != m_inputs.end())
        for (const auto& [name, parameter] : found->second)
            names.push_back(name);
    return names;
}

std::string InputManager::getInputParameter(const ElementIdHashedString& node, const std::string& parameter) const
{
    const std::lock_guard<std::recursive_mutex> lock(m_lock);
    const auto found = m_inputs.find(node);
    if (found == m_inputs.end())
        return {};
    const auto named = found->second.find(parameter);
    return named == found->second.end() ? std::string() : named->second.value;
}

void InputManager::notifyFrame(const ElementIdHashedString& node, const std::string& parameter,
                               std::uint32_t frameNumber)
{
    const std::lock_guard<std::recursive_mutex> lock(m_lock);
    const auto found = m_inputs.find(node);
    if (found == m_inputs.end())
        return;
    const auto named = found->second.find(parameter);
    if (named == found->second.end())
        return;
    InputParameter& input = named->second;
    input.frameNumber = frameNumber;
    if (input.state == SourceState::Idle || input.state == SourceState::Stopped)
        m_frameRate.update(0.0);
    const bool isEndOfSequence = ++m_sequenceCount >= m_activeInputs;
    if (isEndOfSequence) {
        m_sequenceCount = 0;
        openGate();
    }
    m_frameSignal({node, parameter, frameNumber, input.firstValue, input.secondValue, isEndOfSequence});
}

void InputManager::activateRootNodes(const std::vector<ElementIdHashedString>& roots)
{
    const std::lock_guard<std::recursive_mutex> lock(m_lock);
    m_sequenceCount = 0;
    m_activeInputs = 0;
    for (auto& [node, parameters] : m_inputs) {
        const bool isActive = std::find(roots.begin(), roots.end(), node) != roots.end();
        m_activeInputs += isActive;
        for (auto& [name, parameter] : parameters) {
            if (parameter.isActive == isActive)
                continue;
            parameter.isActive = isActive;
            m_activationSignal(node, name, isActive);
        }
    }
}

void InputManager::openGate()
{
    {
        const std::lock_guard<std::mutex> lock(m_gateLock);
        m_isGateOpen = true;
    }
    m_gateOpened.notify_one();
}

InputManager::SequenceLocker::SequenceLocker(InputManager& manager) : m_manager(manager)
{
    std::unique_lock<std::mutex> lock(manager.m_gateLock);
    manager.m_gateOpened.wait(lock, [&] { return manager.m_isGateOpen; });
    manager.m_isGateOpen = false;
}

InputManager::SequenceLocker::~SequenceLocker()
{
    m_manager.openGate();
}

}

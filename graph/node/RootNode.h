#pragma once

#include "foundation/NodeMessage.h"

namespace Kova
{

class InputManager;

enum class InputMode
{
    None,
    Playback,
    Record,
    LiveView
};

/// What a source of frames has beside its node base: its input mode, and the manager of its inputs.
class RootNode
{
public:
    virtual ~RootNode() = default;

    void setInputManager(InputManager* manager)
    {
        m_inputManager = manager;
        onInputManagerSet();
    }
    /// Whether the source itself has something new, without any message.
    virtual bool hasNewInput() const { return false; }

    InputMode inputMode() const { return m_mode; }
    /// Whether the last valid "mode" brought another one; true before the first.
    bool hasModeChanged() const { return m_hasModeChanged; }

protected:
    /// Where a source registers its inputs.
    virtual void onInputManagerSet() {}
    InputManager* inputManager() const { return m_inputManager; }

    /// Handles the message "mode". "Stop" keeps the mode.
    MessageResult parseInputMode(const std::string& text);

private:
    InputManager* m_inputManager = nullptr;
    InputMode m_mode = InputMode::None;
    bool m_hasModeChanged = true;
};

}

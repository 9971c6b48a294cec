#include "graph/node/RootNode.h"

#include <utility>

namespace Kova
{

MessageResult RootNode::parseInputMode(const std::string& text)
{
    const std::pair<const char*, InputMode> modes[] = {{"None", InputMode::None},
                                                       {"Playback", InputMode::Playback},
                                                       {"Record", InputMode::Record},
                                                       {"LiveView", InputMode::LiveView},
                                                       {"Stop", m_mode}};
    MessageResult result;
    for (const auto& [name, mode] : modes) {
        if (text != name)
            continue;
        m_hasModeChanged = std::exchange(m_mode, mode) != mode;
        result.stateChanged = m_hasModeChanged;
        return result;
    }
    result.returnType = MsgReturnType::MsgInvalid;
    result.error.setError("Invalid mode '%s'", text);
    return result;
}

}

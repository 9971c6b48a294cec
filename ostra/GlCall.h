#pragma once

#include "ostra/Gl.h"

#include <utility>

namespace ostra
{

/// Runs OpenGL calls and returns what they throw. Without a context they don't run, since the loader ends the process
/// over a function that it can't find. A failure leaves no error pending for the next operation to trip over.
template <class Work>
ErrorValue glResult(Work&& work)
{
    if (!hasCurrentContext())
        return ErrorValue("No OpenGL context is current.");
    ErrorValue result = Kova::asResult(std::forward<Work>(work));
    if (result.isError())
        glErrorStatus();
    return result;
}

/// Undoes a change of OpenGL state, however the scope is left.
template <class Undo>
class AtScopeEnd
{
public:
    explicit AtScopeEnd(Undo undo) : m_undo(std::move(undo)) {}
    AtScopeEnd(const AtScopeEnd&) = delete;
    AtScopeEnd& operator=(const AtScopeEnd&) = delete;
    ~AtScopeEnd() { m_undo(); }

private:
    Undo m_undo;
};

}

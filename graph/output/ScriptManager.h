#pragma once

#include "foundation/ErrorObject.h"

#include <memory>
#include <string>
#include <vector>

namespace Kova
{

/// The script that belongs to a render job, for the handler of its outputs. The library itself starts none.
class JobScriptRunner : public ErrorObject
{
public:
    JobScriptRunner() : ErrorObject("JobScriptRunner") {}

    std::string script;
    std::shared_ptr<void> job; ///< while one runs
    std::vector<std::string> arguments;
    std::vector<std::string> environment;
};

class ScriptManager : public ErrorObject
{
public:
    ScriptManager() : ErrorObject("ScriptManager") {}

    JobScriptRunner& getJobScriptRunner() { return m_jobScriptRunner; }

private:
    JobScriptRunner m_jobScriptRunner;
};

}

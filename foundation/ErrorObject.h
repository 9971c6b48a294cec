#pragma once

#include "foundation/BasicLogger.h"

#include <string>

namespace Kova
{

/// Base of everything that logs under a name of its own.
class ErrorObject
{
public:
    enum class Origin
    {
        None,
        Device,
        Unknown
    };

    explicit ErrorObject(std::string name, Origin origin = Origin::None);
    virtual ~ErrorObject() = default;

    const std::string& objectName() const { return m_name; }

    template <class... Arguments>
    void logError(const char* format, const Arguments&... arguments) const
    {
        log(LogLevel::Error, format, arguments...);
    }
    template <class... Arguments>
    void logWarning(const char* format, const Arguments&... arguments) const
    {
        log(LogLevel::Warning, format, arguments...);
    }
    template <class... Arguments>
    void logMessage(const char* format, const Arguments&... arguments) const
    {
        log(LogLevel::Message, format, arguments...);
    }
    template <class... Arguments>
    void logDebug(const char* format, const Arguments&... arguments) const
    {
        log(LogLevel::Debug, format, arguments...);
    }

private:
    template <class... Arguments>
    void log(LogLevel level, const char* format, const Arguments&... arguments) const
    {
        if (BasicLogger::instance().isEnabled(level))
            BasicLogger::instance().write(level, prefix() + formatString(format, arguments...));
    }
    std::string prefix() const;

    std::string m_name;
    Origin m_origin;
};

}

#pragma once

#include "foundation/Text.h"

#include <array>
#include <atomic>
#include <ctime>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace Kova
{

enum class LogLevel
{
    Error,
    Warning,
    Message,
    Debug
};
constexpr int logLevelCount = 4;

/// Where log lines go. `write` gets a line in pieces: time, level, text, line end.
class BasicLoggerOutput
{
public:
    explicit BasicLoggerOutput(std::string name);
    virtual ~BasicLoggerOutput() = default;

    virtual void write(const char* text) = 0;
    /// Called before each line with its text.
    virtual void beginLine(const std::string& /*message*/) {}

    const std::string& name() const { return m_name; }
    bool isEnabled(LogLevel level) const { return m_enabled[static_cast<std::size_t>(level)]; }
    void setEnabled(LogLevel level, bool enabled) { m_enabled[static_cast<std::size_t>(level)] = enabled; }

private:
    std::array<std::atomic<bool>, logLevelCount> m_enabled;
    std::string m_name;
};

/// The process-wide logger. Test isEnabled before building any text.
class BasicLogger
{
public:
    /// Created on first use, with an output to the console.
    static BasicLogger& instance();

    bool isEnabled(LogLevel level) const
    {
        return m_enabled[static_cast<std::size_t>(level)].load(std::memory_order_relaxed);
    }
    /// Switches a level on or off for the logger and all its outputs.
    void setEnabled(LogLevel level, bool enabled);
    void disableAll();

    void addOutput(std::shared_ptr<BasicLoggerOutput> output);
    void removeOutput(const std::shared_ptr<BasicLoggerOutput>& output);

    void write(LogLevel level, const std::string& message);
    template <class... Arguments>
    void print(LogLevel level, const char* format, const Arguments&... arguments)
    {
        if (isEnabled(level))
            write(level, formatString(format, arguments...));
    }
    template <class... Arguments>
    void error(const char* format, const Arguments&... arguments)
    {
        print(LogLevel::Error, format, arguments...);
    }
    template <class... Arguments>
    void warning(const char* format, const Arguments&... arguments)
    {
        print(LogLevel::Warning, format, arguments...);
    }
    template <class... Arguments>
    void message(const char* format, const Arguments&... arguments)
    {
        print(LogLevel::Message, format, arguments...);
    }
    template <class... Arguments>
    void debug(const char* format, const Arguments&... arguments)
    {
        print(LogLevel::Debug, format, arguments...);
    }

private:
    BasicLogger();

    std::array<std::atomic<bool>, logLevelCount> m_enabled;
    std::size_t m_lineLength;
    std::mutex m_writing;
    std::vector<std::shared_ptr<BasicLoggerOutput>> m_outputs;
};

/// "2020.01.02 03:04:05", local time.
std::string formatTimestamp(std::time_t time);

void writeNumbered(LogLevel level, const char* tag, const std::string& text);

/// Free functions log through these; their lines are numbered over the whole process.
template <class... Arguments>
bool logErr(const char* format, const Arguments&... arguments)
{
    if (BasicLogger::instance().isEnabled(LogLevel::Error))
        writeNumbered(LogLevel::Error, "ERR", formatString(format, arguments...));
    return false;
}
template <class... Arguments>
bool logWar(const char* format, const Arguments&... arguments)
{
    if (BasicLogger::instance().isEnabled(LogLevel::Warning))
        writeNumbered(LogLevel::Warning, "WAR", formatString(format, arguments...));
    return false;
}
template <class... Arguments>
bool logMsg(const char* format, const Arguments&... arguments)
{
    if (BasicLogger::instance().isEnabled(LogLevel::Message))
        writeNumbered(LogLevel::Message, "MSG", formatString(format, arguments...));
    return false;
}
template <class... Arguments>
bool logDbg(const char* format, const Arguments&... arguments)
{
    if (BasicLogger::instance().isEnabled(LogLevel::Debug))
        writeNumbered(LogLevel::Debug, "DBG", formatString(format, arguments...));
    return false;
}

/// Logs a text as it is at level ERR.
void logErrorString(const std::string& text);

}

#include "foundation/BasicLogger.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <iostream>
#include <new>

namespace Kova
{
namespace
{

constexpr std::size_t defaultLineLength = 512;
constexpr std::size_t maxLineLength = 1 << 20;
constexpr std::size_t maxNumberedLength = 2047;

class BasicLoggerConsole : public BasicLoggerOutput
{
public:
    BasicLoggerConsole() : BasicLoggerOutput("console") {}
    void write(const char* text) override
    {
        std::cout << text;
        if (std::strchr(text, '\n'))
            std::cout.flush();
    }
};

std::size_t lineLengthFromEnvironment()
{
    const char* value = std::getenv("KOVA_LOGGER_LINELEN");
    const int length = value ? leadingInteger(value) : 0;
    return length < 1 ? defaultLineLength : std::min<std::size_t>(static_cast<std::size_t>(length), maxLineLength);
}

}

BasicLoggerOutput::BasicLoggerOutput(std::string name) : m_name(std::move(name))
{
    for (auto& enabled : m_enabled)
        enabled = true;
}

BasicLogger::BasicLogger() : m_lineLength(lineLengthFromEnvironment())
{
    try {
        m_outputs.push_back(std::make_shared<BasicLoggerConsole>());
    } catch (const std::bad_alloc&) {
        std::cerr << "ERROR: Could not initialise error logging system.\n";
    }
    for (auto& enabled : m_enabled)
        enabled = !m_outputs.empty();
}

BasicLogger& BasicLogger::instance()
{
    // Never destroyed: a host's static objects may still log at exit.
    alignas(BasicLogger) static std::byte storage[sizeof(BasicLogger)];
    static BasicLogger* const logger = new (storage) BasicLogger;
    return *logger;
}

void BasicLogger::setEnabled(LogLevel level, bool enabled)
{
    const std::lock_guard<std::mutex> lock(m_writing);
    m_enabled[static_cast<std::size_t>(level)] = enabled;
    for (const auto& output : m_outputs)
        output->setEnabled(level, enabled);
}

void BasicLogger::disableAll()
{
    for (int level = 0; level < logLevelCount; ++level)
        setEnabled(static_cast<LogLevel>(level), false);
}

void BasicLogger::addOutput(std::shared_ptr<BasicLoggerOutput> output)
{
    const std::lock_guard<std::mutex> lock(m_writing);
    m_outputs.push_back(std::move(output));
}

void BasicLogger::removeOutput(const std::shared_ptr<BasicLoggerOutput>& output)
{
    const std::lock_guard<std::mutex> lock(m_writing);
    m_outputs.erase(std::remove(m_outputs.begin(), m_outputs.end(), output), m_outputs.end());
}

void BasicLogger::write(LogLevel level, const std::string& message)
{
    static constexpr const char* tags[] = {" ERR: ", " WAR: ", " MSG: ", " DBG: "};
    if (!isEnabled(level))
        return;
    const std::lock_guard<std::mutex> lock(m_writing);
    const std::string line = message.substr(0, m_lineLength - 1);
    const std::string timestamp = formatTimestamp(std::time(nullptr));
    for (const auto& output : m_outputs) {
        if (!output->isEnabled(level))
            continue;
        output->beginLine(line);
        for (const char* piece : {timestamp.c_str(), tags[static_cast<int>(level)], line.c_str(), "\n"})
            output->write(piece);
    }
}

std::string formatTimestamp(std::time_t time)
{
    std::tm local{};
    localtime_r(&time, &local);
    return formatString("%04d.%02d.%02d %02d:%02d:%02d", local.tm_year + 1900, local.tm_mon + 1, local.tm_mday,
                        local.tm_hour, local.tm_min, local.tm_sec);
}

void writeNumbered(LogLevel level, const char* tag, const std::string& text)
{
    static std::atomic<std::uint32_t> sequence{0};
    BasicLogger::instance().write(level,
                                  formatString("[%ld] %s: %s", sequence++, tag, text.substr(0, maxNumberedLength)));
}

void logErrorString(const std::string& text)
{
    BasicLogger::instance().error("::%s", text);
}

}

/*
 * Gathers what the log writes into one string. The constructor adds an Output to the logger that
 * the whole process shares, and the destructor takes it out. Output::write() appends and text()
 * copies under the same mutex, so a test may read while other threads log.
 */
#pragma once

#include "foundation/BasicLogger.h"

#include <mutex>

namespace Kova::test
{

/// Switches all levels of the log on while it lives, and keeps the lines.
class LogCapture
{
public:
    LogCapture()
    {
        BasicLogger::instance().addOutput(m_output);
        for (int level = 0; level < logLevelCount; ++level)
            BasicLogger::instance().setEnabled(static_cast<LogLevel>(level), true);
    }
    LogCapture(const LogCapture&) = delete;
    LogCapture& operator=(const LogCapture&) = delete;
    ~LogCapture()
    {
        // Leaves all levels off, even those that were on before the capture began.
        BasicLogger::instance().disableAll();
        BasicLogger::instance().removeOutput(m_output);
    }

    std::string text() const
    {
        const std::lock_guard<std::mutex> lock(m_output->mutex);
        return m_output->text;
    }
    bool contains(const std::string& wanted) const { return text().find(wanted) != std::string::npos; }

private:
    struct Output : BasicLoggerOutput
    {
        Output() : BasicLoggerOutput("capture") {}
        void write(const char* piece) override
        {
            const std::lock_guard<std::mutex> lock(mutex);
            text += piece;
        }

        std::mutex mutex;
        std::string text;
    };

    std::shared_ptr<Output> m_output = std::make_shared<Output>();
};

}

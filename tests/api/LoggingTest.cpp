/*
 * Writes each log level as a plus or minus, to check that creating a decoder turns none on and
 * that the host can switch them.
 */
#include "KovaRaw/KovaRaw.h"

#include "foundation/BasicLogger.h"

#include <gtest/gtest.h>

namespace KovaRaw
{

TEST(Logging, IsOffUntilTheHostAsksForIt)
{
    const auto levels = [] {
        std::string text;
        for (int level = 0; level < Kova::logLevelCount; ++level)
            text += Kova::BasicLogger::instance().isEnabled(static_cast<Kova::LogLevel>(level)) ? '+' : '-';
        return text;
    };
    const KovaRawImageDecoder decoder;
    EXPECT_EQ(levels(), "----");
    setLogLevel(LogLevel::Warnings);
    // Warnings turns on the first two levels.
    EXPECT_EQ(levels(), "++--");
    setLogLevel(LogLevel::None);
    EXPECT_EQ(levels(), "----");
}

}

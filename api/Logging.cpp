/*
 * Turns on the engine's log levels below the given number and turns off the rest: 2 leaves 0 and 1
 * on.
 */
#include "KovaRaw/Logging.h"

#include "foundation/BasicLogger.h"

namespace KovaRaw
{

void setLogLevel(LogLevel level)
{
    for (int i = 0; i < Kova::logLevelCount; ++i)
        Kova::BasicLogger::instance().setEnabled(static_cast<Kova::LogLevel>(i), i < static_cast<int>(level));
}

}

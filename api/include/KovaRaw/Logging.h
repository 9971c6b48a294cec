#pragma once

#include "KovaRaw/Export.h"

namespace KovaRaw
{

enum class LogLevel
{
    None,
    Errors,
    Warnings,
    Messages,
    Debug ///< what each step of a decode was told, and how long it took
};

/// Makes the library write lines of this level, and of all before it, to the standard output. It counts for the whole
/// process, until the next decoder is created: that one switches the log off.
KOVARAW_API void setLogLevel(LogLevel level);

}

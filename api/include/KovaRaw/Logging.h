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
    Debug ///< the parameters of each step of a decode, and how long the step took
};

/// Makes the library write lines of this level, and of all before it, to the standard output. The level holds for the
/// whole process. Creating, copying or assigning an image decoder or reader switches the log off again, so call this
/// after the last of them is made.
KOVARAW_API void setLogLevel(LogLevel level);

}

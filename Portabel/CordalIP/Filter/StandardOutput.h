#pragma once

#include "foundation/Text.h"

#include <cstdio>

namespace Cordal
{

/// The filter routines have no log: their messages and their debug output go to the standard output.
template <class... Arguments>
void print(const char* format, const Arguments&... arguments)
{
    std::fputs(Kova::formatString(format, arguments...).c_str(), stdout);
}

template <class... Arguments>
void printIf(bool condition, const char* format, const Arguments&... arguments)
{
    if (condition)
        print(format, arguments...);
}

}

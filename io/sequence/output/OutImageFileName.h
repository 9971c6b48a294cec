#pragma once

#include "foundation/Text.h"

#include <string>

namespace Kova
{

/// What the names of a sequence's files are made of.
struct OutImageFileName
{
    std::string location; ///< a directory or a URL
    std::string prefix;
    std::string suffix; ///< with the extension
    int digits = 7;     ///< of the image number, at least

    /// Without the location.
    std::string nameOf(int imageNumber) const
    {
        return prefix + formatString(formatString("%%0%dd", digits).c_str(), imageNumber) + suffix;
    }
};

}

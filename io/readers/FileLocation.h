#pragma once

#include "foundation/Path.h"

#include <string>

namespace Kova
{

/// A path or URL as a file system wants it: the place to open, and the file in it.
struct FileLocation
{
    explicit FileLocation(const std::string& path) : directory(directoryOfPath(path)), name(fileNameOfPath(path))
    {
        if (directory.empty())
            directory = path.empty() ? "." : "/";
    }

    std::string directory;
    std::string name;
};

}

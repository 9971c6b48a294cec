#pragma once

#include "foundation/ErrorValue.h"
#include "foundation/Path.h"
#include "io/files/FtpUrl.h"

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
        if (isAbsolutePath(name))
            name = "./" + name; // A file named "A:" is no drive.
        // In a URL without a path, the last slash stands before or in the password. It names no file, and stays whole.
        const bool mayHoldPassword = name.find('@') != std::string::npos && withoutUserInformation(path) != path;
        if (mayHoldPassword && asResult([this] { parseFtpUrl(directory); }).isError()) {
            directory = path;
            name.clear();
        }
    }

    std::string directory;
    std::string name;
};

}

#pragma once

#include <string>

namespace Kova
{

// Paths as texts. Either slash separates; results have '/' only.

std::string withSlashes(std::string path);
/// "a/b/c.txt" gives "a/b", "file" gives ".", "/file" an empty text.
std::string directoryOfPath(std::string path);
std::string fileNameOfPath(const std::string& path);
/// Without its dot; empty where the last component has none.
std::string fileExtension(const std::string& path);
/// Answers the file name and leaves the directory, "." where there is none. A path of one character is left as it is.
std::string splitPath(std::string& path);
std::string removeExtension(std::string path);
/// Drive letters count.
bool isAbsolutePath(const std::string& path);
/// "/cygdrive/d/x" gives "d:/x"; any other path stays.
std::string convertCygdrivePath(const std::string& path);

}

#include "foundation/Path.h"

#include <algorithm>

namespace Kova
{
namespace
{

bool isLetter(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

}

std::string withSlashes(std::string path)
{
    std::replace(path.begin(), path.end(), '\\', '/');
    return path;
}

std::string directoryOfPath(std::string path)
{
    if (path.empty())
        return path;
    path = withSlashes(std::move(path));
    const std::size_t slash = path.rfind('/');
    if (slash == std::string::npos)
        return ".";
    return path.substr(0, path.find_last_not_of('/', slash) + 1);
}

std::string fileNameOfPath(const std::string& path)
{
    return path.substr(path.find_last_of("/\\") + 1);
}

std::string fileExtension(const std::string& path)
{
    const std::string name = fileNameOfPath(path);
    const std::size_t dot = name.rfind('.');
    return dot == std::string::npos ? std::string() : name.substr(dot + 1);
}

std::string splitPath(std::string& path)
{
    if (path.size() < 2)
        return {};
    path = withSlashes(std::move(path));
    std::string name = fileNameOfPath(path);
    path = name.size() == path.size() ? "." : path.substr(0, path.size() - name.size() - 1);
    return name;
}

std::string removeExtension(std::string path)
{
    if (path.size() < 2)
        return {};
    const std::string extension = fileExtension(path);
    if (!extension.empty())
        path.resize(path.size() - extension.size() - 1);
    return withSlashes(std::move(path));
}

bool isAbsolutePath(const std::string& path)
{
    if (path.empty() || path[0] == '/')
        return !path.empty();
    return path.size() > 1 && isLetter(path[0]) && path[1] == ':' &&
           (path.size() == 2 || path[2] == '/' || path[2] == '\\');
}

std::string convertCygdrivePath(const std::string& path)
{
    static const std::string prefix = "/cygdrive/";
    const std::size_t drive = prefix.size();
    if (path.size() < drive + 2 || path.compare(0, drive, prefix) != 0 || !isLetter(path[drive]) ||
        path[drive + 1] != '/')
        return path;
    return path[drive] + (":" + path.substr(drive + 1));
}

}

/*
 * Behaviour that the concrete file systems share. The main piece is createDirPath, which drives
 * the derived class's makeDir and changeDir one level at a time, so that it works on a disk as on
 * an FTP server, and leaves the object inside the last level. The rest is stored settings and a
 * size query that fails unless it is overridden.
 */
#include "io/files/FileSystem.h"

#include "foundation/Path.h"
#include "io/files/FtpUrl.h"

#include <algorithm>

namespace Kova
{

ErrorValue FileSystem::fileGetFileSize(const std::string& /*name*/, std::uint32_t* size)
{
    if (size)
        *size = 0;
    return ErrorValue("Not supported for this FileSystem.");
}

ErrorValue FileSystem::createDirPath(const std::string& path, int access)
{
    ErrorValue result = asResult([&] {
        std::string levels = withoutFtpServer(path);
        levels.erase(std::unique(levels.begin(), levels.end(), [](char a, char b) { return a == '/' && b == '/'; }),
                     levels.end());
        // "/a/b" gives the levels "/a" and "b". A slash at the end gives one more, empty level,
        // for which makeDir and changeDir succeed without doing anything.
        for (std::size_t start = 0; start <= levels.size();) {
            // A leading slash belongs to the first level.
            const std::size_t end = std::min(levels.find('/', start + 1), levels.size());
            const std::string level = levels.substr(start, end - start);
            makeDir(level, access).throwIfError();
            // Only the first level can be a drive.
            changeDir(start > 0 && isAbsolutePath(level) ? "./" + level : level).throwIfError();
            start = end + 1;
        }
    });
    return result.addContext("createDirPath(%s, access = %d) failed", withoutUserInformation(path), access);
}

ErrorValue FileSystem::setDirectIo(bool directIo)
{
    m_directIo = directIo;
    return {};
}

std::uint32_t FileSystem::getOption(const char* name) const
{
    const auto option = name ? m_options.find(name) : m_options.end();
    return option == m_options.end() ? 0 : option->second;
}

}

/*
 * Keeps the current directory as text and builds full paths from it; std::filesystem is called
 * just to create, remove, test or measure something. changeDir and goUp edit that text without
 * looking at the disk, and resolve puts it before relative names. The derived classes call
 * nameFile ahead of opening a file and forgetLocation on closing the URL. Failures mostly come
 * back as an ErrorValue, but a size query for a file that can't be measured throws one.
 */
#include "io/files/FileSystemFile.h"

#include "foundation/Path.h"

#include <filesystem>
#include <limits>

namespace Kova
{
namespace
{

namespace fs = std::filesystem;

// The overload with an error code doesn't throw; a path that can't be examined counts as absent.
bool isThere(const std::string& path)
{
    std::error_code ignored;
    return fs::exists(path, ignored);
}

// "a/b//" becomes "a/b", and a path of nothing but slashes becomes empty: find_last_not_of then
// returns npos, and npos + 1 wraps to 0.
std::string withoutTrailingSlashes(const std::string& path)
{
    return path.substr(0, path.find_last_not_of('/') + 1);
}

/// Whether the last level of the path has a name of its own, unlike the root, "." and "..".
bool endsInName(const std::string& path)
{
    const std::string level = fileNameOfPath(withoutTrailingSlashes(path));
    return !level.empty() && level != "." && level != "..";
}

ErrorValue createDirectories(const std::string& path)
{
    try {
        // Nothing is created where somebody else was quicker.
        if (fs::create_directories(path) || fs::is_directory(path))
            return {};
        return ErrorValue("%s.", formatString("create_directories(%s) failed.", path));
    } catch (const fs::filesystem_error& error) {
        return ErrorValue("%s (%s).", error.what(), error.path1().string());
    }
}

ErrorValue removeDirectories(const std::string& path, const std::string& name)
{
    // remove_all deletes a link itself, not what it leads to, and returns 0 without an error for a
    // path that doesn't exist, so removing a missing directory succeeds.
    try {
        const std::uintmax_t count = fs::remove_all(path);
        logMsg("remove_directories(%s) removed %d dirs and files.", name, count);
    } catch (const fs::filesystem_error& error) {
        ErrorValue result("boost:%s (errno = %s).", error.what(), error.code().message());
        logErrorString(result.message());
        logErr("removeDir(%s) failed.", name);
        return result;
    }
    logMsg("removeDir(%s) succeeded.", name);
    if (isThere(path))
        return ErrorValue("remove_directories(%s) returned no error but directory still exist.", name);
    return {};
}

}

ErrorValue FileSystemFile::openUrl(const std::string& url, bool create, int access)
{
    // Comes first, as an open file belongs to the old location and its close may fail; then the
    // old location is kept.
    if (ErrorValue closed = closeUrl(); closed.isError())
        return closed;
    return create ? createDirPath(url, access) : changeDir(url);
}

ErrorValue FileSystemFile::fileGetFileSize(const std::string& name, std::uint32_t* size)
{
    // Set before the checks, so that the caller sees 0 after a failure, whether returned or
    // thrown.
    if (size)
        *size = 0;
    if (name.empty())
        return ErrorValue("No file name specified.");
    const std::string fullName = resolve(name);
    std::uint64_t bytes = 0;
    if (ErrorValue result = contentSize(fullName, bytes); result.isError())
        return result;
    // Offsets and sizes are ints throughout the interface, so 2147483647 bytes is the largest size
    // accepted. The test also applies when size is null.
    if (bytes > std::numeric_limits<int>::max())
        return ErrorValue("File '%s' is too large (2 GiB or more).", fullName);
    if (size)
        *size = static_cast<std::uint32_t>(bytes);
    return {};
}

ErrorValue FileSystemFile::contentSize(const std::string& fullName, std::uint64_t& size) const
{
    std::error_code error;
    size = fs::file_size(fullName, error);
    if (error)
        throw ErrorValue("File not found.");
    return {};
}

ErrorValue FileSystemFile::makeDir(const std::string& name, int /*access*/)
{
    if (name.empty())
        return {};
    const std::string path = (name[0] == '/' ? std::string() : m_currentDir) + withSlashes(name);
    // An existing entry counts as success, which lets createDirPath walk through levels that are
    // already there.
    if (isThere(path))
        return {};
    return createDirectories(path).addContext("makeDir(): Failed to create directory '%s'.", path);
}

bool FileSystemFile::exists(const std::string& name)
{
    return !name.empty() && isThere(resolve(name));
}

ErrorValue FileSystemFile::removeDir(const std::string& name, bool /*standardCommand*/)
{
    // With a slash at its end, the name of a link would stand for the directory that it leads to.
    ErrorValue result = endsInName(withSlashes(name))
                            ? removeDirectories(withoutTrailingSlashes(resolve(name)), name)
                            : ErrorValue("The root, the current directory and its parent cannot be removed.");
    return result.addContext("Failed to remove directory '%s'.", name);
}

// Works on the text alone. From "/data/x/", the name "../y" becomes "../y/"; goUp leaves "/data/",
// the leading "../" is cut off, and the result is "/data/y/". Only one leading "../" is handled
// this way: further ones stay in the text for the operating system to resolve.
ErrorValue FileSystemFile::changeDir(const std::string& name)
{
    if (name.empty())
        return {};
    std::string path = withSlashes(name);
    if (path.back() != '/')
        path += '/';
    if (isAbsolutePath(path)) {
        // An absolute path replaces the old directory, since the common append below then starts
        // from nothing.
        m_currentDir.clear();
    } else if (path.compare(0, 3, "../") == 0) {
        goUp();
        // Searching from index 2 skips repeated slashes too. For a bare "../" nothing else is
        // found, npos erases the whole text, and goUp alone has done the work.
        path.erase(0, path.find_first_not_of('/', 2));
    } else if (path.compare(0, 2, "./") == 0 && isAbsolutePath(path.substr(2))) {
        // The dot only says that what follows is relative.
        path.erase(0, path.find_first_not_of('/', 1));
    }
    // The path ends in a slash by now, which keeps the rule that a file name can be appended to
    // m_currentDir directly.
    m_currentDir += path;
    return {};
}

// "/data/x/" becomes "/data/", and "x/" becomes empty. An empty directory becomes "../" and "../"
// becomes "../../", since neither ends in a name that could be dropped. "/" stays as it is.
void FileSystemFile::goUp()
{
    const std::string path = withoutTrailingSlashes(m_currentDir);
    if (endsInName(path))
        m_currentDir.resize(path.rfind('/') + 1);
    else if (m_currentDir.empty() || !path.empty())
        m_currentDir += "../"; // There is no level to drop, and this is not the root.
}

std::string FileSystemFile::resolve(const std::string& name) const
{
    return (isAbsolutePath(withSlashes(name)) ? std::string() : m_currentDir) + withSlashes(name);
}

// The mode and name are stored before the mode is checked, so after an unknown mode m_fileName
// already holds the new name. An empty name leaves the old one in place.
ErrorValue FileSystemFile::nameFile(const char* name, int mode)
{
    m_accessMode = mode;
    if (!name || !*name)
        return ErrorValue("No file name specified.");
    m_fileName = resolve(name);
    return checkMode(mode);
}

// The open methods index their tables of flags with the mode, so this has to succeed before they
// do.
ErrorValue FileSystemFile::checkMode(int mode) const
{
    if (isMode(mode))
        return {};
    logError("fileOpen: Unknown mode '%d'.", mode);
    return ErrorValue("Unknown mode for opening file.");
}

ErrorValue FileSystemFile::emptyNameError() const
{
    logError("fileOpen: Empty file name.");
    return ErrorValue("Empty file name.");
}

ErrorValue FileSystemFile::stillOpenError() const
{
    return ErrorValue("File '%s' is still open. Did you forget to close it?", m_fileName);
}

void FileSystemFile::forgetLocation()
{
    m_currentDir.clear();
    m_fileName.clear();
}

}

#include "io/files/FileSystemUrl.h"

#include "foundation/Path.h"
#include "io/files/FileSystemBgzFile.h"
#include "io/files/FileSystemDirectFile.h"
#include "io/files/FileSystemFileStream.h"
#include "io/files/FileSystemFtp.h"
#include "io/files/FtpUrl.h"

#include <boost/algorithm/string/predicate.hpp>

namespace Kova
{
namespace
{

constexpr const char* noTransfer = "Failed to open file since no file system is open.";

/// Taken for a path, such a URL would put its password into the name of a folder, into messages and into the log.
ErrorValue urlAsPathError()
{
    return ErrorValue("A URL with user information cannot be used as a path.");
}

}

FileSystemUrl::FileSystemUrl(const FileSystemUrl& other)
    : FileSystem(other), ErrorObject(other), m_settings(other.m_settings),
      m_inner(other.m_inner ? other.m_inner->clone() : nullptr)
{
    if (dynamic_cast<FileSystemDirectFile*>(m_inner.get()))
        m_inner->setDirectIo(m_directIo);
}

ErrorValue FileSystemUrl::openUrl(const std::string& url, bool create, int access)
{
    if (m_inner) {
        logError("openUrl: File system is already open.");
        return ErrorValue("The file system is already open. Please close it before opening another one.");
    }
    const std::string path = withSlashes(url);
    const bool onNetwork = boost::starts_with(path, "//");
    if (boost::istarts_with(path, "ftp://", std::locale::classic())) {
        auto ftp = std::make_unique<FileSystemFtp>();
        if (m_settings.anonymousPassword)
            ftp->setAnonymousPassword(*m_settings.anonymousPassword);
        m_inner = std::move(ftp);
    } else if (isUrlWithUserInformation(url)) {
        return urlAsPathError();
    } else if (m_settings.compressed && !onNetwork) {
        m_inner = std::make_unique<FileSystemBgzFile>();
    } else if (m_settings.useDirectFile || onNetwork) {
        m_inner = std::make_unique<FileSystemDirectFile>();
        m_inner->setDirectIo(m_directIo && !onNetwork);
    } else {
        m_inner = std::make_unique<FileSystemFileStream>();
    }
    return m_inner->openUrl(url, create && !onNetwork, access);
}

ErrorValue FileSystemUrl::closeUrl()
{
    const std::unique_ptr<FileSystem> inner = std::move(m_inner);
    return inner ? inner->closeUrl() : ErrorValue();
}

template <class Answer, class Operation, class... Arguments>
auto FileSystemUrl::forward(const char* closedLine, Answer closedAnswer, Operation operation,
                            const Arguments&... arguments) const
{
    using Result = std::invoke_result_t<Operation, FileSystem&, const Arguments&...>;
    if (m_inner)
        return ((*m_inner).*operation)(arguments...);
    if (closedLine)
        logError(closedLine);
    return Result(closedAnswer);
}

ErrorValue FileSystemUrl::fileOpen(const char* name, int mode, int access)
{
    return forward("fileOpen: No file system.", "Cannot open file because no file system has been opened.",
                   &FileSystem::fileOpen, name, mode, access);
}

ErrorValue FileSystemUrl::fileClose()
{
    return forward(nullptr, ErrorValue(), &FileSystem::fileClose);
}

int FileSystemUrl::getAccessMode() const
{
    return forward("getAccessMode: Failed to open file since no file system is open.", 0, &FileSystem::getAccessMode);
}

ErrorValue FileSystemUrl::fileSeek(int offset, int whence)
{
    const char* const text = "fileSeek: Failed to seek in file since no file system is open.";
    return forward(text, text, &FileSystem::fileSeek, offset, whence);
}

ErrorValue FileSystemUrl::fileRead(void* buffer, int offset, int size)
{
    return forward("fileRead: Failed to open file since no file system is open.", noTransfer, &FileSystem::fileRead,
                   buffer, offset, size);
}

ErrorValue FileSystemUrl::fileTryRead(void* buffer, int offset, int size, int* bytesRead)
{
    return forward("fileTryRead: Failed to open file since no file system is open.", noTransfer,
                   &FileSystem::fileTryRead, buffer, offset, size, bytesRead);
}

ErrorValue FileSystemUrl::fileWrite(const void* buffer, int offset, int size)
{
    return forward("fileWrite: Failed to open file since no file system is open.", noTransfer, &FileSystem::fileWrite,
                   buffer, offset, size);
}

ErrorValue FileSystemUrl::fileGetFileSize(const std::string& name, std::uint32_t* size)
{
    return forward("fileGetFileSize: Failed get file size since no file system is open.",
                   "Failed to get file size since no file system is open.", &FileSystem::fileGetFileSize, name, size);
}

ErrorValue FileSystemUrl::makeDir(const std::string& name, int access)
{
    if (isUrlWithUserInformation(name))
        return urlAsPathError();
    return forward("makeDir: No file system.", "Failed to create directory because no file system has been opened.",
                   &FileSystem::makeDir, name, access);
}

bool FileSystemUrl::exists(const std::string& name)
{
    return forward("exists: No file system.", false, &FileSystem::exists, name);
}

ErrorValue FileSystemUrl::removeDir(const std::string& name, bool standardCommand)
{
    if (isUrlWithUserInformation(name))
        return urlAsPathError();
    return forward("removeDir: No file system.", "Failed to remove directory because no file system has been opened.",
                   &FileSystem::removeDir, name, standardCommand);
}

ErrorValue FileSystemUrl::changeDir(const std::string& name)
{
    if (isUrlWithUserInformation(name))
        return urlAsPathError();
    return forward("changeDir: No file system.", "Cannot cange directory because no file system has been opened.",
                   &FileSystem::changeDir, name);
}

ErrorValue FileSystemUrl::createDirPath(const std::string& path, int access)
{
    // Of an FTP URL it takes the path alone.
    if (!hasFtpScheme(path) && isUrlWithUserInformation(path))
        return urlAsPathError();
    return forward("createDirPath: No file system.",
                   "Cannot create subdirectories because no file system has been opened.", &FileSystem::createDirPath,
                   path, access);
}

std::string FileSystemUrl::getCurrentDir()
{
    return forward("getCurrentDir: Failed to get current directory since no file system is open.", "",
                   &FileSystem::getCurrentDir);
}

ErrorValue FileSystemUrl::setDirectIo(bool directIo)
{
    if (m_inner)
        m_directIo = directIo;
    return forward("setDirectIo: No file system.", "Cannot set direct IO because no file system has been opened.",
                   &FileSystem::setDirectIo, directIo);
}

void FileSystemUrl::setAccessValue(int access)
{
    if (m_inner)
        m_inner->setAccessValue(access);
}

std::string FileSystemUrl::getFileName() const
{
    return forward(nullptr, "", &FileSystem::getFileName);
}

std::uint32_t FileSystemUrl::getOption(const char* name) const
{
    return forward(nullptr, 0u, &FileSystem::getOption, name);
}

}

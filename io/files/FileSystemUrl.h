#pragma once

#include "foundation/ErrorObject.h"
#include "io/files/FileSystem.h"

#include <optional>

namespace Kova
{

/// The file system that clients hold: openUrl chooses the one that serves the URL, and everything is forwarded to it
/// until closeUrl, which is needed also after an openUrl that failed. A URL with a user or a password is never taken
/// for the name of a directory: it is opened with FTP, or refused.
class FileSystemUrl final : public FileSystem, public ErrorObject
{
public:
    /// How openUrl chooses and sets up a file system.
    struct Settings
    {
        /// Plain paths go to FileSystemDirectFile, else to FileSystemFileStream.
        bool useDirectFile = true;
        /// Plain paths go to FileSystemBgzFile.
        bool compressed = false;
        /// In place of the default of FileSystemFtp.
        std::optional<std::string> anonymousPassword = std::nullopt;
    };

    FileSystemUrl() : FileSystemUrl(Settings()) {}
    explicit FileSystemUrl(Settings settings) : ErrorObject("FileSystemUrl"), m_settings(std::move(settings)) {}
    FileSystemUrl(const FileSystemUrl& other);

    /// Throws what FileSystemFtp::openUrl throws.
    ErrorValue openUrl(const std::string& url, bool create, int access) override;
    ErrorValue closeUrl() override;
    ErrorValue fileOpen(const char* name, int mode, int access) override;
    ErrorValue fileClose() override;
    int getAccessMode() const override;
    ErrorValue fileSeek(int offset, int whence) override;
    ErrorValue fileRead(void* buffer, int offset, int size) override;
    ErrorValue fileTryRead(void* buffer, int offset, int size, int* bytesRead) override;
    ErrorValue fileWrite(const void* buffer, int offset, int size) override;
    /// Throws for a local file that isn't there.
    ErrorValue fileGetFileSize(const std::string& name, std::uint32_t* size) override;
    ErrorValue makeDir(const std::string& name, int access) override;
    bool exists(const std::string& name) override;
    ErrorValue removeDir(const std::string& name, bool standardCommand = true) override;
    ErrorValue changeDir(const std::string& name) override;
    ErrorValue createDirPath(const std::string& path, int access) override;
    std::string getCurrentDir() override;
    ErrorValue setDirectIo(bool directIo) override;
    void setAccessValue(int access) override;
    std::unique_ptr<FileSystem> clone() const override { return std::make_unique<FileSystemUrl>(*this); }
    std::string getFileName() const override;
    std::uint32_t getOption(const char* name) const override;

private:
    /// Calls the operation of the inner file system. Without one, logs the line (if any) and gives the closed answer.
    template <class Answer, class Operation, class... Arguments>
    auto forward(const char* closedLine, Answer closedAnswer, Operation operation, const Arguments&... arguments) const;

    Settings m_settings;
    std::unique_ptr<FileSystem> m_inner;
};

}

#pragma once

#include "io/files/FileSystem.h"
#include "io/files/FtpConnection.h"

namespace Kova
{

/// Files on an FTP server. Every read or write is one transfer from the start of the file. Copies share the connection,
/// and with it the server's working directory. A full path has 900 bytes at most. No call has a time limit.
class FileSystemFtp final : public FileSystem, public ErrorObject
{
public:
    using FtpConnection = Kova::FtpConnection;
    static constexpr const char* defaultAnonymousPassword = "ftp";

    FileSystemFtp() : ErrorObject("FileSystemFtp") {}

    /// What a URL without a user logs in with.
    void setAnonymousPassword(std::string password) { m_anonymousPassword = std::move(password); }

    /// Throws the failures of URL, connection, login and directory. After the last two, closeUrl is still needed.
    ErrorValue openUrl(const std::string& url, bool create, int access) override;
    ErrorValue closeUrl() override;
    /// Only names the file: the server is not asked for it. One that was named before is closed first. With ReadWrite
    /// a read must take the whole file, since a write replaces all of it.
    ErrorValue fileOpen(const char* name, int mode, int access) override;
    /// Stores an empty file where the mode is Write and no write was tried. The destructor doesn't.
    ErrorValue fileClose() override;
    ErrorValue fileSeek(int /*offset*/, int /*whence*/) override { return {}; }
    ErrorValue fileRead(void* buffer, int offset, int size) override;
    ErrorValue fileTryRead(void* buffer, int offset, int size, int* bytesRead) override;
    ErrorValue fileWrite(const void* buffer, int offset, int size) override;
    /// Always fails.
    ErrorValue fileGetFileSize(const std::string& name, std::uint32_t* size) override;
    ErrorValue makeDir(const std::string& name, int access) override;
    bool exists(const std::string& name) override;
    /// A name that ends in a slash is an empty directory, any other a file.
    ErrorValue removeDir(const std::string& name, bool standardCommand = true) override;
    ErrorValue changeDir(const std::string& name) override;
    std::string getCurrentDir() override;
    std::unique_ptr<FileSystem> clone() const override { return std::make_unique<FileSystemFtp>(*this); }

private:
    bool isConnected() const { return m_connection && m_connection->isOpen(); }
    /// The name with forward slashes; throws where no command can be sent with it.
    std::string commandName(const std::string& name);
    /// Throws where the full path is too long. A relative one counts from the working directory.
    void checkLength(const std::string& path);
    bool setPermissions(const std::string& name, int access);
    bool existsFromHere(const std::string& name);
    std::string shownFileName() const;
    std::string transferName();
    void checkTransfer(int offset, const char* offsetError) const;
    FtpConnection::Transfer download(void* buffer, int size);
    ErrorValue logged(const char* operation, ErrorValue error) const;
    ErrorValue finishTransfer(const char* operation, ErrorValue result) const;

    std::shared_ptr<FtpConnection> m_connection;
    /// Null unless the file was opened with Write. Copies share it, lest one empty what another has written.
    std::shared_ptr<bool> m_awaitsWrite;
    bool m_wasReadInPart = false;
    int m_accessValueForNewFiles = 0644;
    std::string m_anonymousPassword = defaultAnonymousPassword;
};

}

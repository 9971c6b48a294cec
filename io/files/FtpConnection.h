#pragma once

#include "foundation/ErrorObject.h"

#include <optional>
#include <string>

struct NetBuf;

namespace Kova
{

/// The control connection to an FTP server. No call raises SIGPIPE, and a name with a control character is thrown
/// back before anything is sent. All calls after `host` need an open connection.
class FtpConnection : public ErrorObject
{
public:
    enum class Command
    {
        ChangeDirectory,
        MakeDirectory,
        RemoveDirectory,
        Delete,
        Size,
        Site
    };
    struct Transfer
    {
        int count;
        /// Whether the server has confirmed its end.
        bool acknowledged;
        /// Whether the server had more than a download asked for.
        bool leftBytesOver = false;
    };

    FtpConnection() : ErrorObject("FileSystemFtp::FtpConnection") {}
    FtpConnection(const FtpConnection&) = delete;
    FtpConnection& operator=(const FtpConnection&) = delete;
    ~FtpConnection() override { close(); }

    /// Connects and logs in; throws. After a failed login the connection stays open.
    void open(const std::string& url, const std::string& anonymousPassword);
    void close();
    bool isOpen() const { return m_control != nullptr; }
    const std::string& host() const { return m_host; }

    /// Whether the server has accepted it.
    bool send(Command command, const std::string& argument);
    std::optional<std::string> workingDirectory();
    /// Up to `size` bytes from the start of the file; nothing where the server refuses the transfer.
    std::optional<Transfer> download(const std::string& name, void* buffer, int size);
    std::optional<Transfer> upload(const std::string& name, const void* buffer, int size);

private:
    NetBuf* m_control = nullptr;
    std::string m_host;
};

}

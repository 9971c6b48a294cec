#include "io/files/FtpConnection.h"

#include "foundation/ErrorValue.h"
#include "io/files/FtpUrl.h"

#include <cerrno>
#include <charconv>
#include <cstdint>
#include <utility>

#include <ftplib.h>
#include <netdb.h>
#include <pthread.h>
#include <signal.h>

namespace Kova
{
namespace
{

/// The library writes to its sockets with plain calls, so a server that has gone would end the host. While this lives,
/// the calling thread holds the signal back; one that was raised meanwhile is dropped.
class PipeSignalBlock
{
public:
    PipeSignalBlock()
    {
        sigemptyset(&m_pipe);
        sigaddset(&m_pipe, SIGPIPE);
        pthread_sigmask(SIG_BLOCK, &m_pipe, &m_previous);
        sigset_t pending;
        sigpending(&pending);
        m_wasPending = sigismember(&pending, SIGPIPE) == 1;
    }
    PipeSignalBlock(const PipeSignalBlock&) = delete;
    PipeSignalBlock& operator=(const PipeSignalBlock&) = delete;
    ~PipeSignalBlock()
    {
        const timespec noWait{};
        while (!m_wasPending && sigtimedwait(&m_pipe, nullptr, &noWait) < 0 && errno == EINTR) {
        }
        pthread_sigmask(SIG_SETMASK, &m_previous, nullptr);
    }

private:
    sigset_t m_pipe;
    sigset_t m_previous;
    bool m_wasPending;
};

/// The library crashes on a service name that the system doesn't know, and takes a number beyond 16 bits for another.
bool hasUsablePort(const std::string& host)
{
    const std::size_t colon = host.find(':');
    if (colon == std::string::npos)
        return true;
    const std::string port = host.substr(colon + 1);
    const char* const end = port.data() + port.size();
    std::uint16_t number = 0;
    if (const auto [stop, error] = std::from_chars(port.data(), end, number); stop != port.data())
        return stop == end && error == std::errc();
    servent service{}, *found = nullptr;
    char names[1024];
    return getservbyname_r(port.c_str(), "tcp", &service, names, sizeof names, &found) == 0 && found;
}

/// `moveChunk(done, data)` moves what the network takes or gives at once.
template <class MoveChunk>
std::optional<FtpConnection::Transfer> transfer(netbuf* control, const std::string& name, int direction, int size,
                                                MoveChunk moveChunk)
{
    refuseControlCharacters(name);
    const PipeSignalBlock block;
    netbuf* data = nullptr;
    if (size < 0 || !FtpAccess(name.c_str(), direction, FTPLIB_IMAGE, control, &data))
        return std::nullopt;
    int done = 0;
    while (done < size) {
        const int count = moveChunk(done, data);
        if (count <= 0)
            break;
        done += count;
    }
    return FtpConnection::Transfer{done, FtpClose(data) != 0};
}

}

void FtpConnection::open(const std::string& url, const std::string& anonymousPassword)
{
    const auto failure = [this](const ErrorValue& error) {
        logError("open: %s", error.message());
        return error;
    };
    if (isOpen())
        throw failure(ErrorValue("Already connected to host '%s'.", m_host));
    FtpUrl parts = parseFtpUrl(url);
    if (parts.user.empty()) {
        refuseControlCharacters(anonymousPassword);
        parts.user = "ftp";
        parts.password = anonymousPassword;
    }

    // Such a host is known to be one only when it has taken the login.
    m_host = parts.hostMayBePassword ? "(not shown)" : parts.host;
    logDebug("open:\nhost='%s'\nuser='%s'", m_host, parts.user);
    const PipeSignalBlock block;
    netbuf* control = nullptr;
    if (!hasUsablePort(parts.host) || !FtpConnect(parts.host.c_str(), &control))
        throw failure(ErrorValue("Cannot connect to host '%s'", m_host));
    m_control = control;
    logDebug("Connection to '%s' succeeded.", m_host);
    if (!FtpLogin(parts.user.c_str(), parts.password.c_str(), m_control))
        throw failure(ErrorValue("Cannot login as %s to host '%s'", parts.user, m_host));
    m_host = parts.host;
    logDebug("Login '%s' succeeded.", parts.user);
}

void FtpConnection::close()
{
    if (isOpen()) {
        const PipeSignalBlock block;
        // It does not tell whether the server has answered.
        FtpQuit(std::exchange(m_control, nullptr));
        logDebug("close: Closed connection to host '%s'.", m_host);
    }
    m_host.clear();
}

bool FtpConnection::send(Command command, const std::string& argument)
{
    refuseControlCharacters(argument);
    const auto askSize = [](const char* name, netbuf* control) {
        unsigned size = 0;
        return FtpSize(name, &size, FTPLIB_IMAGE, control);
    };
    using Call = int (*)(const char*, netbuf*);
    const Call calls[] = {FtpChdir, FtpMkdir, FtpRmdir, FtpDelete, askSize, FtpSite};
    const PipeSignalBlock block;
    return calls[static_cast<int>(command)](argument.c_str(), m_control) != 0;
}

std::optional<std::string> FtpConnection::workingDirectory()
{
    const PipeSignalBlock block;
    char directory[8192] = {};
    if (!FtpPwd(directory, sizeof directory, m_control))
        return std::nullopt;
    return directory;
}

std::optional<FtpConnection::Transfer> FtpConnection::download(const std::string& name, void* buffer, int size)
{
    return transfer(m_control, name, FTPLIB_FILE_READ, size, [&](int done, netbuf* data) {
        return FtpRead(static_cast<char*>(buffer) + done, size - done, data);
    });
}

std::optional<FtpConnection::Transfer> FtpConnection::upload(const std::string& name, const void* buffer, int size)
{
    return transfer(m_control, name, FTPLIB_FILE_WRITE, size, [&](int done, netbuf* data) {
        return FtpWrite(static_cast<const char*>(buffer) + done, size - done, data);
    });
}

}

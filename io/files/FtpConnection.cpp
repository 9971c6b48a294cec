#include "io/files/FtpConnection.h"

#include "foundation/ErrorValue.h"
#include "io/files/FtpUrl.h"

#include <cerrno>
#include <charconv>
#include <cstdint>
#include <string_view>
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

/// Without a port the library looks up the service "ftp", and crashes where the system has no list of services.
std::string withPort(const std::string& host)
{
    return host.find(':') == std::string::npos ? host + ":21" : host;
}

/// The text between the quotes of a reply, in which a quote of its own is doubled.
std::optional<std::string> quotedText(std::string_view reply)
{
    std::string text;
    for (std::size_t open = reply.find('"'); open != reply.npos;) {
        const std::size_t close = reply.find('"', open + 1);
        if (close == reply.npos)
            break;
        text += reply.substr(open + 1, close - open - 1);
        if (reply.substr(close + 1, 1) != "\"")
            return text;
        text += '"';
        open = close + 1;
    }
    return std::nullopt;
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
    char next = 0;
    const bool leftBytesOver = direction == FTPLIB_FILE_READ && done == size && FtpRead(&next, 1, data) > 0;
    return FtpConnection::Transfer{done, FtpClose(data) != 0, leftBytesOver};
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
    if (!hasUsablePort(parts.host) || !FtpConnect(withPort(parts.host).c_str(), &control))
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
    // The library cuts its copy at the first quote in the name.
    char unused[8192];
    return FtpPwd(unused, sizeof unused, m_control) ? quotedText(FtpLastResponse(m_control)) : std::nullopt;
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

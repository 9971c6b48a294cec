/*
 * Maps the file interface onto FTP, where a file is transferred whole. openUrl connects and enters
 * the directory; fileOpen merely notes the name, mode and access value; a read or write then runs
 * a transfer of its own from offset 0. The server holds the current directory, so relative names
 * depend on it and methods that wander off must return. Inside, errors are thrown as ErrorValue
 * and mostly turned into results by asResult.
 */
#include "io/files/FileSystemFtp.h"

#include "foundation/Path.h"
#include "io/files/FtpUrl.h"

#include <algorithm>

namespace Kova
{
namespace
{

using Command = FtpConnection::Command;

constexpr const char* readOffsetError =
    "Internal error: FileSystemFtp does not support offsets directly. Use a memory buffered file accessor.";

/// The client library has 1 KiB for a command and for a line of a reply, which may repeat the full path among other
/// words. Beyond that it waits for the reply to a command that it hasn't sent, or takes the rest for the next reply.
constexpr std::size_t longestPath = 900;

// An empty path stays empty: it stands for an unknown directory, and a slash would turn it into
// the root.
std::string withTrailingSlash(const std::string& path)
{
    return path.empty() || path.back() == '/' ? path : path + '/';
}

}

ErrorValue FileSystemFtp::openUrl(const std::string& url, bool create, int access)
{
    if (isConnected()) {
        logError("openUrl: Already connected to host '%s'.", m_connection->host());
        return ErrorValue("Already connected to host '%s'. Please close this connection first.", m_connection->host());
    }
    // The directory is entered over this connection, so it must be open first. Failure to enter or
    // create the directory is thrown to the caller, not returned.
    m_connection = std::make_shared<FtpConnection>();
    m_connection->open(url, m_anonymousPassword);
    (create ? createDirPath(url, access) : changeDir(withoutFtpServer(url))).throwIfError();
    m_accessValueForNewFiles = access;
    return {};
}

ErrorValue FileSystemFtp::closeUrl()
{
    // Comes before the connection is closed, as a file opened for writing but never written is
    // still uploaded here. Its error is returned, but the connection is closed all the same.
    const ErrorValue result = fileClose();
    if (m_connection)
        m_connection->close();
    return result;
}

ErrorValue FileSystemFtp::fileOpen(const char* name, int mode, int access)
{
    if (!name || !*name)
        return ErrorValue("No file name specified.");
    // Also keeps a write after a refused name from the file that was named before.
    if (ErrorValue closed = fileClose(); closed.isError())
        return closed;
    // Set after fileClose, whose pending upload still needs the mode, access value and name of the
    // previous file. With the mode already changed to Read, for instance, fileWrite would refuse
    // it.
    m_accessMode = mode;
    m_accessValueForNewFiles = access;
    if (!isConnected()) {
        logError("fileOpen: no open ftp connection.");
        return ErrorValue("Failed to open file: No open ftp connection.");
    }
    return asResult([&] {
        // FTP commands are lines of text, so a line break in a name would end the command in the
        // middle.
        refuseControlCharacters(name);
        const std::string path = withoutFtpServer(name);
        // The name is made absolute now, so that a later changeDir doesn't turn the open file into
        // another one.
        const std::string fullName = isAbsolutePath(path) ? path : getCurrentDir() + path;
        // Checked before m_fileName is set; after a refusal that stays empty, as fileClose left
        // it.
        checkLength(fullName);
        m_fileName = fullName;
        if (!isMode(mode)) {
            m_connection.reset();
            throw ErrorValue("Unknown mode for ftp open");
        }
        // Nothing is sent yet. If no write follows, fileClose finds this flag still true and
        // creates the empty file that opening for Write promises. ReadWrite sets no flag, so
        // closing leaves such a file alone.
        if (mode == Write)
            m_awaitsWrite = std::make_shared<bool>(true);
    });
}

// The upload has to run before the name and flags are reset, as it uses them. They are reset even
// if it fails, so a second close has nothing left to send.
ErrorValue FileSystemFtp::fileClose()
{
    const ErrorValue result = m_awaitsWrite && *m_awaitsWrite ? fileWrite("", 0, 0) : ErrorValue();
    m_awaitsWrite.reset();
    m_wasReadInPart = false;
    m_fileName.clear();
    return result;
}

ErrorValue FileSystemFtp::fileRead(void* buffer, int offset, int size)
{
    const auto read = [&] {
        checkTransfer(offset, readOffsetError);
        const int count = download(buffer, size).count;
        // The buffer must be filled exactly. A file longer than size passes in Read mode, while
        // download has already thrown for it in ReadWrite mode.
        if (count != size)
            throw logged("fileRead", ErrorValue("Failed to read '%s' (could only read %d bytes of %d).",
                                                shownFileName(), count, size));
    };
    return finishTransfer("fileRead", asResult(read));
}

// Allows a short count if the server confirms the end. With size 1000 and a file of 300 bytes, an
// acknowledged transfer yields 300; the same count without the acknowledgement is an error and
// leaves *bytesRead at 0. A full buffer needs no confirmation, and an empty file is an error.
ErrorValue FileSystemFtp::fileTryRead(void* buffer, int offset, int size, int* bytesRead)
{
    if (bytesRead)
        *bytesRead = 0;
    const auto read = [&] {
        checkTransfer(offset, readOffsetError);
        if (!bytesRead)
            throw ErrorValue("Internal error: FileSystemFtp::fileTryRead bytesRead paramete is NULL.");
        const FtpConnection::Transfer transfer = download(buffer, size);
        // Only the server's word tells the end of the file from a transfer that broke off.
        if (transfer.count < 1 || (transfer.count < size && !transfer.acknowledged))
            throw logged("fileTryRead", ErrorValue("Failed to read '%s'.", shownFileName()));
        *bytesRead = transfer.count;
    };
    return finishTransfer("fileRead", asResult(read));
}

ErrorValue FileSystemFtp::fileWrite(const void* buffer, int offset, int size)
{
    // Cleared before anything can fail. Otherwise fileClose would follow a failed write with an
    // upload of zero bytes.
    if (m_awaitsWrite)
        *m_awaitsWrite = false;
    const auto write = [&] {
        checkTransfer(offset, "FileSystemFtp does not support offsets directly. Use FileSystemUrl instead.");
        if (m_accessMode == Read)
            throw ErrorValue("File '%s' has not been opened for writing.", shownFileName());
        // An upload replaces the whole file, so data that the caller never saw would be lost.
        // download sets this flag.
        if (m_wasReadInPart)
            throw ErrorValue("File '%s' was not read to its end: a write would cut it.", shownFileName());
        const std::string name = transferName();
        const auto transfer = m_connection->upload(name, buffer, size);
        if (!transfer)
            throw ErrorValue("Cannot get write access to file '%s' on host '%s'.", shownFileName(),
                             m_connection->host());
        // The acknowledgement is checked first, then the permissions are set, and the byte count
        // comes last; an upload that came out short has therefore already had its CHMOD when the
        // error is raised.
        if (!transfer->acknowledged)
            throw ErrorValue("Could not close file.");
        if (!setPermissions(name, m_accessValueForNewFiles))
            throw ErrorValue("Could not CHMOD file.");
        if (transfer->count != size)
            throw ErrorValue("Failed to write '%s' (could only write %d bytes of %d).", shownFileName(),
                             transfer->count, size);
    };
    return finishTransfer("fileWrite", asResult(write));
}

ErrorValue FileSystemFtp::fileGetFileSize(const std::string& /*name*/, std::uint32_t* /*size*/)
{
    return ErrorValue("FileSystemFtp::fileGetFileSize() not implemented.");
}

// An existing directory counts as success. It is recognised by entering it, followed by a change
// back to where the object was; without a known way back the test is skipped and creation is tried
// directly.
ErrorValue FileSystemFtp::makeDir(const std::string& name, int access)
{
    if (name.empty())
        return {};
    return asResult([&] {
        const std::string path = commandName(name);
        const std::string here = getCurrentDir();
        // Entering is the test for a directory; it needs the way back.
        if (!here.empty() && m_connection->send(Command::ChangeDirectory, path))
            return changeDir(here);
        if (!m_connection->send(Command::MakeDirectory, path))
            return logged("makeDir", ErrorValue("Cannot create the directory '%s' on host '%s'.",
                                                withoutUserInformation(path), m_connection->host()));
        // The result is ignored, unlike in fileWrite: a directory counts as made even if the
        // server refuses the CHMOD.
        setPermissions(path, access);
        return ErrorValue();
    });
}

bool FileSystemFtp::exists(const std::string& name)
{
    // commandName is called just for its checks here; a name that it refuses can't exist on the
    // server. Without a connection the test is passed over, and the empty directory below ends the
    // call.
    if (isConnected() && asResult([&] { commandName(name); }).isError())
        return false;
    const std::string here = getCurrentDir();
    if (here.empty()) {
        logError("exists: Internal error : could not retrieve the current directory.");
        return false;
    }
    const bool found = existsFromHere(withSlashes(name));
    // existsFromHere may have changed directory, perhaps twice, so the way back is taken whatever
    // it found.
    if (changeDir(here).isError())
        logError("exists: failed to change back to '%s'.", here);
    return found;
}

// Enters the directory part, then asks for the size of the last part and, failing that, tries to
// enter it. A name that ends in a slash has no last part, so entering the directory was the whole
// test. The caller has to restore the current directory.
bool FileSystemFtp::existsFromHere(const std::string& name)
{
    const std::string base = fileNameOfPath(name);
    std::string directory = directoryOfPath(name);
    // changeDir takes an empty name as "stay here", which would look in the wrong place.
    if (directory.empty() && !name.empty())
        directory = "/";
    // Taking a URL apart at its last slash could leave a piece of its password.
    const std::string shown = directoryOfPath(withoutUserInformation(name));
    if (withoutUserInformation(name) != name || changeDir(directory).isError()) {
        logMessage("exists: directory '%s' does not exist.", shown);
        return false;
    }
    logMessage("exists: directory '%s' exists.", directory);
    // A directory has no size.
    return base.empty() || m_connection->send(Command::Size, base) ||
           m_connection->send(Command::ChangeDirectory, base);
}

ErrorValue FileSystemFtp::removeDir(const std::string& name, bool /*standardCommand*/)
{
    return asResult([&] {
        std::string path = commandName(name);
        // The slash at the end decides the command: "logs/" is removed as a directory named
        // "logs", while "logs" is deleted as a file.
        if (!path.empty() && path.back() == '/') {
            path.pop_back();
            if (!m_connection->send(Command::RemoveDirectory, path))
                throw ErrorValue("Failed to remove directory '%s' (FtpRmdir).", withoutUserInformation(path));
        } else if (!m_connection->send(Command::Delete, path)) {
            throw ErrorValue("Failed to remove file '%s' (FtpDelete).", withoutUserInformation(path));
        }
    });
}

ErrorValue FileSystemFtp::changeDir(const std::string& name)
{
    if (name.empty())
        return {};
    return asResult([&] {
        // The server is sent a full path where possible: with "/home/" as the current directory,
        // "sub" goes out as "/home/sub/".
        std::string path = withTrailingSlash(commandName(name));
        if (path[0] != '/')
            path = getCurrentDir() + path;
        if (!m_connection->send(Command::ChangeDirectory, path))
            throw logged("changeDir", ErrorValue("Cannot change into directory '%s'", withoutUserInformation(path)));
    });
}

// Ends in a slash, so that names can be appended directly, or is empty without a connection or
// when the server gives no answer. Callers test for the empty case before they rely on a way back.
std::string FileSystemFtp::getCurrentDir()
{
    if (!isConnected())
        return {};
    const std::optional<std::string> directory = m_connection->workingDirectory();
    if (!directory)
        logError("Cannot PWD on ftp host.");
    return withTrailingSlash(directory.value_or(""));
}

// Turns a caller's name into one that can be sent, and throws if there is no connection or the
// name is unfit; callers therefore run it inside asResult.
std::string FileSystemFtp::commandName(const std::string& name)
{
    if (!isConnected())
        throw ErrorValue("There is no ftp connection open.");
    refuseControlCharacters(name);
    const std::string path = withSlashes(name);
    checkLength(path);
    return path;
}

void FileSystemFtp::checkLength(const std::string& path)
{
    // A relative name is measured together with the current directory, because replies may show
    // the full path.
    const std::string full = path[0] == '/' ? path : getCurrentDir() + path;
    // A reply doubles each quote. The slash at the end of a directory's name is not counted.
    const std::size_t quotes = static_cast<std::size_t>(std::count(full.begin(), full.end(), '"'));
    // The extra 1 makes up for the slash. A path of 895 bytes with 5 quotes counts as 896 + 5 =
    // 901 and passes; a sixth quote makes it 902 and is refused.
    if (withTrailingSlash(full).size() + quotes > longestPath + 1)
        throw ErrorValue("The path is too long for ftp (more than %d bytes).", longestPath);
}

bool FileSystemFtp::setPermissions(const std::string& name, int access)
{
    // The access value goes out in octal, as CHMOD expects: 0755, which is 493 in decimal, is sent
    // as 755. SITE commands are up to the server, so a refusal is possible even when the file is
    // fine.
    return m_connection->send(Command::Site, formatString("CHMOD %o %s", access, name));
}

std::string FileSystemFtp::shownFileName() const
{
    return withoutUserInformation(m_fileName);
}

// Gives the bare name if the file lies in the server's current directory and the full path
// otherwise: "/pub/a.txt" becomes "a.txt" while the current directory is "/pub/". splitPath
// shortens its argument to the directory and returns the last part.
std::string FileSystemFtp::transferName()
{
    std::string directory = m_fileName;
    const std::string base = splitPath(directory);
    return getCurrentDir() == directory + '/' ? base : m_fileName;
}

void FileSystemFtp::checkTransfer(int offset, const char* offsetError) const
{
    if (!isConnected())
        throw ErrorValue("No open ftp connection.");
    if (offset != 0)
        throw ErrorValue(offsetError);
}

FtpConnection::Transfer FileSystemFtp::download(void* buffer, int size)
{
    const auto transfer = m_connection->download(transferName(), buffer, size);
    if (!transfer) {
        logError("fileRead: Cannot get access to file '%s' on host '%s'.", shownFileName(), m_connection->host());
        throw ErrorValue("Cannot get read access to file '%s' on host '%s'.", shownFileName(), m_connection->host());
    }
    // Concerns ReadWrite only. With a file of 500 bytes and a buffer of 200, bytes are left over,
    // so this read fails and the flag makes fileWrite refuse until the file is read completely or
    // closed. In Read mode a partial read is fine, as no write can follow.
    m_wasReadInPart = m_accessMode == ReadWrite && (transfer->leftBytesOver || !transfer->acknowledged);
    if (m_wasReadInPart)
        throw ErrorValue("File '%s' is open for reading and writing, and must be read to its end.", shownFileName());
    return *transfer;
}

// Hands the error back after logging it, so that a caller can throw or return it in the same
// statement.
ErrorValue FileSystemFtp::logged(const char* operation, ErrorValue error) const
{
    logError("%s: %s", operation, error.message());
    return error;
}

// Common end of reads and writes: the result passes through unchanged, and a failure is logged
// with the name of the file, free of user information.
ErrorValue FileSystemFtp::finishTransfer(const char* operation, ErrorValue result) const
{
    if (result.isError())
        logError("%s '%s' failed: %s", operation, shownFileName(), result.message());
    return result;
}

}

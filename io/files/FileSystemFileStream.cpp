/*
 * Supplies the std::fstream calls behind FileSystemPlainFile, along with its own set of messages.
 * The error flags of a stream persist and would make the calls after a failure fail too, so each
 * operation here reads its outcome and clears the flags at once, mostly through takeState. Closing
 * the URL flushes the file but doesn't close it; a copy begins with a closed stream.
 */
#include "io/files/FileSystemFileStream.h"

#include "io/files/FtpUrl.h"

namespace Kova
{

FileSystemFileStream::FileSystemFileStream() : FileSystemPlainFile("FileSystemFileStream", wording()) {}

// Static, as it runs for a base class argument while the object doesn't exist yet.
FileSystemPlainFile::Wording FileSystemFileStream::wording()
{
    Wording wording;
    wording.seekDebugLine = "fileSeek: ignoring parameter whence = %d.";
    wording.seekWithoutFile = "Failed to seek in file '%s'.";
    wording.badSeekLine = "fileSeek: bad offset %d";
    wording.readWithoutFile = "Failed to read from file '%s'.";
    wording.badReadSeekLine = "%s: Bad offset %d.";
    wording.shortReadLine = "fileRead: Failed to read block of size %d at offset %d.";
    wording.nothingReadLine = "fileTryRead: Failed to read up to %d bytes at offset %d.";
    wording.badWriteSeekLine = "fileWrite: bad offset %d";
    wording.failedWriteLine = "fileWrite: write failed";
    wording.failedWrite = "Failed to write to file '%s'.";
    wording.countsNothingRead = true;
    return wording;
}

ErrorValue FileSystemFileStream::closeUrl()
{
    return leaveUrl(flushFile());
}

ErrorValue FileSystemFileStream::fileOpen(const char* name, int mode, int /*access*/)
{
    // Asked before nameFile overwrites m_fileName, which the error message shows.
    if (isOpen())
        return stillOpenError();
    if (ErrorValue named = nameFile(name, mode); named.isError())
        return named;
    // Indexed by mode, which nameFile has checked. The entry for Write creates or empties the
    // file; the one for ReadWrite needs an existing file and keeps its content.
    const std::ios::openmode directions[] = {std::ios::in, std::ios::out | std::ios::trunc,
                                             std::ios::in | std::ios::out};
    m_stream.open(m_fileName, directions[mode] | std::ios::binary);
    // Also clears the failure flag of an unsuccessful open, so that the object can be used for
    // another file.
    if (takeState())
        return {};
    const std::string shownName = withoutUserInformation(m_fileName);
    logError("fileOpen: Failed to open file '%s'.", shownName);
    return ErrorValue("Could not open file '%s'.", shownName);
}

std::unique_ptr<FileSystem> FileSystemFileStream::clone() const
{
    logDebug("clone: called");
    return std::make_unique<FileSystemFileStream>(*this);
}

bool FileSystemFileStream::seekStream(int offset)
{
    // A file stream has one position for reading and writing.
    m_stream.seekg(offset);
    return takeState();
}

int FileSystemFileStream::readStream(void* buffer, int size)
{
    m_stream.read(static_cast<char*>(buffer), size);
    // A read that meets the end sets both the end and the failure flag, which here is no error but
    // a short count. clear() leaves gcount() alone: with 10 bytes wanted and 4 left, the result is
    // 4.
    m_stream.clear();
    return static_cast<int>(m_stream.gcount());
}

bool FileSystemFileStream::writeStream(const void* buffer, int size)
{
    m_stream.write(static_cast<const char*>(buffer), size);
    return takeState();
}

bool FileSystemFileStream::flushStream()
{
    // Bytes accepted by write may still sit in the stream's buffer, so a full disk may show only
    // here or on closing.
    m_stream.flush();
    return takeState();
}

bool FileSystemFileStream::closeStream()
{
    m_stream.close();
    return takeState();
}

bool FileSystemFileStream::takeState()
{
    // fail() covers the failure and the bad flag but not the end-of-file flag. It has to be read
    // before clear() wipes them.
    const bool succeeded = !m_stream.fail();
    m_stream.clear();
    return succeeded;
}

}

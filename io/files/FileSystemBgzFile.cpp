/*
 * Reads and writes compressed local files through a CompressedStream, while the base class
 * resolves names and keeps the current directory. fileOpen creates the stream, the transfer
 * methods work on it in sequence, and fileClose and closeUrl both end in closeStream. A successful
 * read sets m_hasDelivered, which makes closeStream read on a little, so that damage behind the
 * delivered bytes still shows up as an error of the close. A copy starts without a stream and so
 * has to open its own file.
 */
#include "io/files/FileSystemBgzFile.h"

#include "io/files/FtpUrl.h"

#include <limits>
#include <utility>

namespace Kova
{
namespace
{

/// A checksum follows the data that it covers, and damage may make these longer: a caller who reads as much as is
/// expected stops short of it. This reaches the end of a usual bzip2 block, and leaves a look into a long file quick.
constexpr std::int64_t lookAheadForChecksum = 2 << 20;

ErrorValue noFileError()
{
    return ErrorValue("No opened file descriptor.");
}

}

FileSystemBgzFile::FileSystemBgzFile(const FileSystemBgzFile& other) : FileSystemFile(other)
{
    logDebug("FileSystemBgzFile() copy ctor");
}

FileSystemBgzFile::~FileSystemBgzFile()
{
    logDebug("FileSystemBgzFile() dtor");
    closeUrl();
}

std::unique_ptr<FileSystem> FileSystemBgzFile::clone() const
{
    logDebug("clone: called");
    return std::make_unique<FileSystemBgzFile>(*this);
}

ErrorValue FileSystemBgzFile::fileOpen(const char* name, int mode, int access)
{
    if (!name)
        return emptyNameError();
    if (m_stream) {
        logError("fileOpen: Internal error: file '%s' is still open, file pointer is %p", m_fileName, m_stream.get());
        return stillOpenError();
    }
    // Must come before the flags are looked up: it rejects a mode outside 0 to 2, and mode is the
    // index into that array. It also sets m_fileName, which is opened below.
    if (ErrorValue named = nameFile(name, mode); named.isError())
        return named;
    const std::string shownName = withoutUserInformation(m_fileName);
    const char* const flags[] = {"rb", "wb", "a+b"};
    logDebug("fileOpen: opening '%s' in mode '%d' (flags '%s', access %d)", shownName, mode, flags[mode], access);
    m_stream = CompressedStream::open(m_fileName, mode);
    if (m_stream)
        return {};
    if (CompressedStream::isBzip2Name(m_fileName))
        return ErrorValue("BZ2_bzopen(%s,%s) failed.", shownName, flags[mode]);
    logError("GZFile could not be created.");
    return ErrorValue("Could not open gzfile '%s'.", shownName);
}

ErrorValue FileSystemBgzFile::fileRead(void* buffer, int /*offset*/, int size)
{
    if (size == 0)
        return {};
    if (!m_stream)
        return noFileError();
    // A negative size fails before the stream is asked. Fewer bytes than requested are an error as
    // well, even if the file merely ended.
    if (size < 0 || m_stream->read(buffer, size) != size)
        return ErrorValue("%s could not read %d bytes.", m_stream->readerName(), size);
    m_hasDelivered = true;
    return {};
}

ErrorValue FileSystemBgzFile::fileTryRead(void* buffer, int /*offset*/, int size, int* bytesRead)
{
    if (!bytesRead)
        return ErrorValue("FileSystemBgzFile::fileTryRead parameter bytesRead is NULL");
    if (size == 0)
        return {};
    if (!m_stream)
        return noFileError();
    *bytesRead = size < 0 ? -1 : m_stream->read(buffer, size);
    // Stays set once some bytes were delivered; a later read that finds the end doesn't take it
    // back.
    m_hasDelivered |= *bytesRead > 0;
    return *bytesRead > 0 ? ErrorValue() : ErrorValue("%s could not read any bytes.", m_stream->readerName());
}

ErrorValue FileSystemBgzFile::fileWrite(const void* buffer, int /*offset*/, int size)
{
    if (size == 0)
        return {};
    if (!m_stream)
        return noFileError();
    if (size < 0 || !m_stream->write(buffer, size))
        return ErrorValue("%s could not write %d bytes.", m_stream->writerName(), size);
    return {};
}

ErrorValue FileSystemBgzFile::fileSeek(int offset, int whence)
{
    logDebug("fileSeek(%d, %d)", offset, whence);
    return m_stream ? m_stream->seek(offset, whence) : noFileError();
}

ErrorValue FileSystemBgzFile::fileClose()
{
    logDebug("FileSystemBgzFile::fileClose()");
    return closeStream();
}

// Unlike fileClose, this also drops the current directory and the file name, even if closing the
// stream then fails.
ErrorValue FileSystemBgzFile::closeUrl()
{
    forgetLocation();
    return closeStream();
}

ErrorValue FileSystemBgzFile::closeStream()
{
    // Taking the stream out first leaves the object without a file whatever happens below, so a
    // second close, such as the destructor's, finds nothing to do and succeeds.
    const std::unique_ptr<CompressedStream> stream = std::move(m_stream);
    // The flag is set only while a stream exists and is cleared here together with it, so the
    // stream can be used without a test of its own. After writes, or with nothing read, there is
    // no look ahead.
    const bool isSound = !std::exchange(m_hasDelivered, false) || stream->skip(lookAheadForChecksum) >= 0;
    // close() stands first in the condition so that it also runs when the look ahead has found
    // damage.
    return !stream || (stream->close() && isSound) ? ErrorValue() : ErrorValue("Failed to close URL.");
}

ErrorValue FileSystemBgzFile::contentSize(const std::string& fullName, std::uint64_t& size) const
{
    // Throws for everything but a regular file. The size in a gzip trailer is that of the last member only.
    FileSystemFile::contentSize(fullName, size);
    const std::unique_ptr<CompressedStream> stream = CompressedStream::open(fullName, Read);
    if (!stream)
        throw ErrorValue("File not found.");
    // One byte more than the largest int is enough: a count of 2147483648 already makes
    // fileGetFileSize refuse the file, so the rest of a huge one need not be decompressed. A
    // content of 2147483647 bytes still passes.
    const std::int64_t count = stream->skip(std::int64_t{std::numeric_limits<int>::max()} + 1);
    if (count < 0)
        return ErrorValue("Compressed file '%s' is damaged or cut off.", fullName);
    size = static_cast<std::uint64_t>(count);
    return {};
}

}

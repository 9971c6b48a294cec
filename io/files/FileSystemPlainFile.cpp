#include "io/files/FileSystemPlainFile.h"

#include <cerrno>
#include <system_error>
#include <utility>

namespace Kova
{

std::string FileSystemPlainFile::systemReason()
{
    return std::generic_category().message(errno);
}

bool FileSystemPlainFile::flushLastWrite()
{
    if (!std::exchange(m_isFlushDue, false) || flushStream())
        return true;
    m_flushFailure = errno;
    return false;
}

bool FileSystemPlainFile::flushFile()
{
    flushLastWrite();
    errno = m_flushFailure.value_or(errno);
    return !m_flushFailure;
}

bool FileSystemPlainFile::closeFile()
{
    flushLastWrite();
    const bool closed = closeStream();
    const std::optional<int> failure = std::exchange(m_flushFailure, std::nullopt);
    errno = failure.value_or(errno);
    return closed && !failure;
}

ErrorValue FileSystemPlainFile::fileClose()
{
    ErrorValue result;
    if (isOpen() && !closeFile()) {
        const std::string reason = systemReason();
        logError("fileClose: Failed to close file '%s (%s)'.", m_fileName, reason);
        result.setError("Could not close file '%s' (%s).", m_fileName, reason);
    }
    m_fileName.clear();
    return result;
}

ErrorValue FileSystemPlainFile::leaveUrl(bool written)
{
    ErrorValue result;
    if (!written) {
        const std::string reason = systemReason();
        logError("closeUrl: Failed to close url '%s (%s)'.", m_fileName, reason);
        result.setError("Could not close url '%s' (%s).", m_fileName, reason);
    }
    forgetLocation();
    return result;
}

bool FileSystemPlainFile::seekOrLog(int offset, const char* failureLine)
{
    if (offset < 0)
        errno = EINVAL;
    else if (flushLastWrite() && seekStream(offset))
        return true;
    logError(failureLine, offset, m_fileName, systemReason());
    return false;
}

ErrorValue FileSystemPlainFile::fileSeek(int offset, int whence)
{
    if (m_wording.seekDebugLine)
        logDebug(m_wording.seekDebugLine, whence);
    if (!isOpen()) {
        logError("fileSeek: File '%s' has not been opened.", m_fileName);
        return ErrorValue(m_wording.seekWithoutFile, m_fileName);
    }
    return seekOrLog(offset, m_wording.badSeekLine) ? ErrorValue() : readError();
}

ErrorValue FileSystemPlainFile::readError() const
{
    return ErrorValue("Failed to read from file '%s'.", m_fileName);
}

ErrorValue FileSystemPlainFile::beginRead(const char* operation, int offset)
{
    if (!isOpen()) {
        logError("%s: File '%s' has not been opened for reading.", operation, m_fileName);
        return ErrorValue(m_wording.readWithoutFile, m_fileName);
    }
    if (offset == currentPosition) {
        if (flushLastWrite())
            return {};
        logError("%s: Failed to flush file '%s' (%s).", operation, m_fileName, systemReason());
        return readError();
    }
    ErrorValue result = fileSeek(offset, FromStart);
    if (result.isError() && m_wording.badReadSeekLine)
        logError(m_wording.badReadSeekLine, operation, offset);
    if (m_wording.badReadSeekContext)
        result.addContext(m_wording.badReadSeekContext, operation);
    return result;
}

ErrorValue FileSystemPlainFile::fileRead(void* buffer, int offset, int size)
{
    if (size == 0 && offset >= currentPosition)
        return {};
    if (ErrorValue begun = beginRead("fileRead", offset); begun.isError())
        return begun;
    if (size > 0 && readStream(buffer, size) == size)
        return {};
    logError(m_wording.shortReadLine, size, offset);
    return readError();
}

ErrorValue FileSystemPlainFile::fileTryRead(void* buffer, int offset, int size, int* bytesRead)
{
    if (ErrorValue begun = beginRead("fileTryRead", offset); begun.isError())
        return begun;
    const int count = size > 0 ? readStream(buffer, size) : 0;
    if (bytesRead && (count > 0 || m_wording.countsNothingRead))
        *bytesRead = count;
    if (count > 0)
        return {};
    if (size == 0) {
        logError("fileTryRead: Failed to read up to %d bytes at offset %d (but stream is good)", size, offset);
        return ErrorValue("Failed to read from file '%s'. (but stream is good)", m_fileName);
    }
    logError(m_wording.nothingReadLine, size, offset);
    return readError();
}

ErrorValue FileSystemPlainFile::fileWrite(const void* buffer, int offset, int size)
{
    if (!isOpen())
        logError("fileWrite: File '%s' has not been opened for writing.", m_fileName);
    if (!isOpen() || !seekOrLog(offset, m_wording.badWriteSeekLine))
        return ErrorValue("Failed to write to file '%s'.", m_fileName);
    if (size < 0)
        errno = EINVAL;
    if (size < 0 || (size > 0 && !writeStream(buffer, size))) {
        const std::string reason = systemReason();
        logError(m_wording.failedWriteLine, 0, 1);
        return ErrorValue(m_wording.failedWrite, m_fileName, reason);
    }
    m_isFlushDue = true;
    if (m_wording.writeDebugLine)
        logDebug(m_wording.writeDebugLine, 1, size, size, offset);
    return {};
}

}

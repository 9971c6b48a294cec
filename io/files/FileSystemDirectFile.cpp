/*
 * Supplies the stdio calls behind FileSystemPlainFile: the small stream methods at the end wrap
 * one C library function each and report plain success or a byte count, and the messages come from
 * wording(). Opening goes from fileOpen, which resolves the name, to internalFileOpen, which can
 * also be called directly with a full name. m_file is the sole sign of an open file, so
 * closeStream has to clear it.
 */
#include "io/files/FileSystemDirectFile.h"

#include "io/files/FtpUrl.h"

#include <utility>

namespace Kova
{

FileSystemDirectFile::FileSystemDirectFile() : FileSystemPlainFile("FileSystemDirectFile", wording()) {}

// Static because the constructor calls it for an argument of the base class, before there is an
// object to call a member on.
FileSystemPlainFile::Wording FileSystemDirectFile::wording()
{
    Wording wording;
    wording.seekWithoutFile = wording.readWithoutFile = "Failed to read to file '%s'.";
    wording.badSeekLine = wording.badWriteSeekLine = "fileSeek: bad offset %d into file '%s' (%s)";
    wording.badReadSeekContext = "%s failed.";
    wording.shortReadLine = "fileRead: read failed (read 0 bytes != 1)";
    wording.nothingReadLine = "fileTryRead: read failed";
    wording.failedWriteLine = "fileWrite: write failed (%d != %d)";
    wording.failedWrite = "Failed to write to file '%s' (%s).";
    wording.writeDebugLine = "fileWrite: Wrote %d of %d bytes (padded file size: %d, offset: %d)";
    return wording;
}

ErrorValue FileSystemDirectFile::closeUrl()
{
    // Without an open file closeFile is not called and the result counts as success.
    return leaveUrl(!isOpen() || closeFile());
}

ErrorValue FileSystemDirectFile::fileOpen(const char* name, int mode, int access)
{
    if (!name)
        return emptyNameError();
    // Tested before nameFile, which would replace m_fileName, so that the messages still show the
    // file that is open.
    if (isOpen()) {
        logError("fileOpen: Internal error: file '%s' is still open, file descriptor is %d", m_fileName,
                 fileno(m_file));
        return stillOpenError();
    }
    const ErrorValue named = nameFile(name, mode);
    return named.isError() ? named : internalFileOpen(m_fileName, mode, access);
}

ErrorValue FileSystemDirectFile::internalFileOpen(const std::string& fullName, int mode, int /*access*/)
{
    if (isOpen()) {
        logError("internalFileOpen: File '%s' is still open!", m_fileName);
        return ErrorValue("Cannot open file while another file is still open!");
    }
    // Repeats the check made by nameFile, since a direct caller hasn't gone through it and mode is
    // about to index modeTexts.
    if (ErrorValue checked = checkMode(mode); checked.isError())
        return checked;
    if (mode == Write && m_directIo) {
        logDebug("fileOpen: direct write %s", "enabled");
        logWarning("fileOpen: direct write has no effect with FRAMEWELL_USES_FILE.");
    }
    const std::string shownName = withoutUserInformation(fullName);
    // In the order of the Mode values. "wb" creates or empties the file, whereas "rb+" for
    // ReadWrite fails if there is none.
    const char* const modeTexts[] = {"rb", "wb", "rb+"};
    logDebug("fileOpen: opening '%s' in mode '%s'.", shownName, modeTexts[mode]);
    m_file = std::fopen(fullName.c_str(), modeTexts[mode]);
    if (m_file)
        return {};
    const std::string reason = systemReason();
    logError("fileOpen: Failed to open file '%s (%s)'.", shownName, reason);
    return ErrorValue("Could not open file '%s' (%s).", shownName, reason);
}

ErrorValue FileSystemDirectFile::fileTryRead(void* buffer, int offset, int size, int* bytesRead)
{
    // With size 0 neither the buffer nor bytesRead is touched, and no open file is needed.
    return size == 0 ? ErrorValue() : FileSystemPlainFile::fileTryRead(buffer, offset, size, bytesRead);
}

ErrorValue FileSystemDirectFile::setDirectIo(bool directIo)
{
    // Makes the flag visible through getOption("directIo") as 1 or 0, besides the member that
    // internalFileOpen looks at.
    setOption("directIo", directIo ? 1 : 0);
    return FileSystem::setDirectIo(directIo);
}

std::unique_ptr<FileSystem> FileSystemDirectFile::clone() const
{
    return std::make_unique<FileSystemDirectFile>(*this);
}

bool FileSystemDirectFile::seekStream(int offset)
{
    // On an "rb+" stream the C library also demands a repositioning like this one between a read
    // and a following write.
    return std::fseek(m_file, offset, SEEK_SET) == 0;
}

int FileSystemDirectFile::readStream(void* buffer, int size)
{
    // The end-of-file mark sticks to a stream; without this, a read after the end was once met
    // could return nothing although the file has grown since.
    std::clearerr(m_file);
    // Elements of one byte make the result a byte count, so a read cut short by the end still
    // tells how much arrived.
    return static_cast<int>(std::fread(buffer, 1, static_cast<std::size_t>(size), m_file));
}

bool FileSystemDirectFile::writeStream(const void* buffer, int size)
{
    // Here the whole buffer is one element: the result is 1 if everything was taken and 0
    // otherwise, with no partial count.
    return std::fwrite(buffer, static_cast<std::size_t>(size), 1, m_file) == 1;
}

bool FileSystemDirectFile::flushStream()
{
    return std::fflush(m_file) == 0;
}

bool FileSystemDirectFile::closeStream()
{
    // The pointer is invalid after fclose even when that fails, so it is cleared in the same step
    // and isOpen() turns false either way.
    return std::fclose(std::exchange(m_file, nullptr)) == 0;
}

}

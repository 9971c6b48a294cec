#pragma once

#include "io/files/FileSystemFile.h"

#include <optional>

namespace Kova
{

/// The steps of reading and writing an uncompressed local file. A subclass supplies its stream and its wording.
class FileSystemPlainFile : public FileSystemFile
{
public:
    ErrorValue fileClose() override;
    /// Always from the start of the file, whatever `whence` says.
    ErrorValue fileSeek(int offset, int whence) override;
    ErrorValue fileRead(void* buffer, int offset, int size) override;
    ErrorValue fileTryRead(void* buffer, int offset, int size, int* bytesRead) override;
    ErrorValue fileWrite(const void* buffer, int offset, int size) override;

protected:
    /// Formats, each with the arguments that it may use. A null one is not written.
    struct Wording
    {
        const char* seekDebugLine = nullptr;      ///< whence
        const char* seekWithoutFile = nullptr;    ///< name
        const char* badSeekLine = nullptr;        ///< offset, name, reason
        const char* readWithoutFile = nullptr;    ///< name
        const char* badReadSeekLine = nullptr;    ///< operation, offset
        const char* badReadSeekContext = nullptr; ///< operation
        const char* shortReadLine = nullptr;      ///< size, offset
        const char* nothingReadLine = nullptr;    ///< size, offset
        const char* badWriteSeekLine = nullptr;   ///< offset, name, reason
        const char* failedWriteLine = nullptr;    ///< blocks written, blocks wanted
        const char* failedWrite = nullptr;        ///< name, reason
        const char* writeDebugLine = nullptr;     ///< 1, size, size, offset
        bool countsNothingRead = false;           ///< Whether a fileTryRead that gets nothing stores its 0.
    };

    FileSystemPlainFile(std::string objectName, const Wording& wording)
        : FileSystemFile(std::move(objectName)), m_wording(wording)
    {}
    FileSystemPlainFile(const FileSystemPlainFile& other) : FileSystemFile(other), m_wording(other.m_wording) {}

    // The stream. A call that fails leaves its reason in errno, and the stream usable.
    virtual bool isOpen() const = 0;
    virtual bool seekStream(int offset) = 0;
    virtual int readStream(void* buffer, int size) = 0;
    virtual bool writeStream(const void* buffer, int size) = 0;
    virtual bool flushStream() = 0;
    virtual bool closeStream() = 0;

    static std::string systemReason();
    /// These two tell whether all that was written since the open has arrived, and leave the reason in errno.
    bool flushFile();
    bool closeFile();
    /// The end of closeUrl, after the stream was closed or flushed.
    ErrorValue leaveUrl(bool written);

private:
    /// Comes before each seek and read. The stream would flush there by itself, but keep no note of a failure, after
    /// which it drops the bytes or writes some of them twice.
    bool flushLastWrite();
    bool seekOrLog(int offset, const char* failureLine);
    ErrorValue beginRead(const char* operation, int offset);
    ErrorValue readError() const;

    Wording m_wording;
    bool m_isFlushDue = false;
    /// The errno of a flush of the open file that has failed.
    std::optional<int> m_flushFailure;
};

}

#pragma once

#include "io/files/CompressedStream.h"
#include "io/files/FileSystemFile.h"

namespace Kova
{

/// Local gzip and bzip2 files, seen as their uncompressed bytes. Reads and writes ignore their offset and go on where
/// the last one ended. The size query decompresses the whole file, and fails where that is damaged or cut off.
/// After reads of a size that the caller knows, damage may show only when the file is closed.
class FileSystemBgzFile final : public FileSystemFile
{
public:
    FileSystemBgzFile() : FileSystemFile("FileSystemBgzFile") {}
    FileSystemBgzFile(const FileSystemBgzFile& other);
    ~FileSystemBgzFile() override;

    ErrorValue closeUrl() override;
    ErrorValue fileOpen(const char* name, int mode, int access) override;
    ErrorValue fileClose() override;
    ErrorValue fileSeek(int offset, int whence) override;
    ErrorValue fileRead(void* buffer, int offset, int size) override;
    ErrorValue fileTryRead(void* buffer, int offset, int size, int* bytesRead) override;
    ErrorValue fileWrite(const void* buffer, int offset, int size) override;
    std::unique_ptr<FileSystem> clone() const override;

private:
    ErrorValue contentSize(const std::string& fullName, std::uint64_t& size) const override;
    ErrorValue closeStream();

    std::unique_ptr<CompressedStream> m_stream;
    bool m_hasDelivered = false;
};

}

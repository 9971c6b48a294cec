#pragma once

#include "io/files/FileSystemPlainFile.h"

#include <cstdio>

namespace Kova
{

/// Local files through a stream of the C library. The direct-I/O flag is kept, but changes nothing in how it writes.
class FileSystemDirectFile : public FileSystemPlainFile
{
public:
    FileSystemDirectFile();
    FileSystemDirectFile(const FileSystemDirectFile& other) : FileSystemPlainFile(other) {}
    ~FileSystemDirectFile() override { FileSystemDirectFile::closeUrl(); }

    ErrorValue closeUrl() override;
    ErrorValue fileOpen(const char* name, int mode, int access) override;
    ErrorValue fileTryRead(void* buffer, int offset, int size, int* bytesRead) override;
    ErrorValue setDirectIo(bool directIo) override;
    std::unique_ptr<FileSystem> clone() const override;

    /// Opens a file whose name is already resolved.
    virtual ErrorValue internalFileOpen(const std::string& fullName, int mode, int access);

private:
    static Wording wording();

    bool isOpen() const final { return m_file != nullptr; }
    bool seekStream(int offset) final;
    int readStream(void* buffer, int size) final;
    bool writeStream(const void* buffer, int size) final;
    bool flushStream() final;
    bool closeStream() final;

    std::FILE* m_file = nullptr;
};

}

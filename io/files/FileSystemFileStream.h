#pragma once

#include "io/files/FileSystemPlainFile.h"

#include <fstream>

namespace Kova
{

/// Local files through a stream of the C++ library.
class FileSystemFileStream final : public FileSystemPlainFile
{
public:
    FileSystemFileStream();
    FileSystemFileStream(const FileSystemFileStream& other) : FileSystemPlainFile(other) {}
    ~FileSystemFileStream() override { closeUrl(); }

    /// An open file is flushed and stays open.
    ErrorValue closeUrl() override;
    ErrorValue fileOpen(const char* name, int mode, int access) override;
    std::unique_ptr<FileSystem> clone() const override;

private:
    static Wording wording();

    bool isOpen() const override { return m_stream.is_open(); }
    bool seekStream(int offset) override;
    int readStream(void* buffer, int size) override;
    bool writeStream(const void* buffer, int size) override;
    bool flushStream() override;
    bool closeStream() override;
    /// Whether the last call on the stream succeeded; the next one starts afresh.
    bool takeState();

    std::fstream m_stream;
};

}

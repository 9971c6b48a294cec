#pragma once

#include "foundation/ErrorValue.h"

#include <memory>
#include <string>

namespace Kova
{

/// One open gzip or bzip2 file, seen as its uncompressed bytes. Destruction closes it without a report.
class CompressedStream
{
public:
    /// A name that ends in "bz2", in any case, is a bzip2 file; every other is a gzip file.
    static bool isBzip2Name(const std::string& name);
    /// Null where the file can't be opened. FileSystem::ReadWrite appends to a gzip file and reads a bzip2 file.
    static std::unique_ptr<CompressedStream> open(const std::string& name, int mode);

    CompressedStream() = default;
    CompressedStream(const CompressedStream&) = delete;
    CompressedStream& operator=(const CompressedStream&) = delete;
    virtual ~CompressedStream() = default;

    /// The library's word for it in error texts.
    virtual const char* readerName() const = 0;
    virtual const char* writerName() const = 0;

    /// The number of bytes read: 0 at the end, -1 at the place where the file is damaged or cut off.
    virtual int read(void* buffer, int size) = 0;
    virtual bool write(const void* buffer, int size) = 0;
    virtual ErrorValue seek(int offset, int whence) = 0;
    /// The last call. False where a written file is not complete.
    virtual bool close() = 0;

    /// Reads and drops up to `distance` bytes; the count is as that of `read`.
    std::int64_t skip(std::int64_t distance);
};

}

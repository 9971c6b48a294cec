/*
 * Reads and writes compressed files through one interface, with the format chosen by the file name
 * when the stream is opened. Gzip files go through zlib's file calls, while bzip2 data pass
 * through a chunk buffer between the C file and the library's stream calls. Forward seeks in bzip2
 * files are done by reading and dropping bytes. Both kinds give up their file handle on the first
 * close, so the destructor can close again without harm.
 */
#include "io/files/CompressedStream.h"

#include "io/files/FileSystem.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include <boost/algorithm/string/predicate.hpp>
#include <bzlib.h>
#include <zlib.h>

namespace Kova
{
namespace
{

constexpr int chunkSize = 1 << 14;

class GzipStream final : public CompressedStream
{
public:
    explicit GzipStream(gzFile file) : m_file(file) {}
    ~GzipStream() override { close(); }

    const char* readerName() const override { return "gzread"; }
    const char* writerName() const override { return "gzread"; }

    int read(void* buffer, int size) override
    {
        const int count = gzread(m_file, buffer, static_cast<unsigned>(size));
        // A file that is cut off just ends; only the state tells, and newer versions of zlib clear it in the next call.
        int state = Z_OK;
        gzerror(m_file, &state);
        // The flag stays set once damage is seen. If 100 bytes are asked for and 40 come before
        // the cut, this call returns 40 and the next one -1.
        m_isDamaged |= state != Z_OK;
        return count == 0 && m_isDamaged ? -1 : count;
    }

    bool write(const void* buffer, int size) override
    {
        return gzwrite(m_file, buffer, static_cast<unsigned>(size)) == size;
    }

    ErrorValue seek(int offset, int whence) override
    {
        return gzseek(m_file, offset, whence) < 0 ? ErrorValue("Bad offset %d.", offset) : ErrorValue();
    }

    bool close() override { return !m_file || gzclose(std::exchange(m_file, nullptr)) == Z_OK; }

private:
    gzFile m_file;
    bool m_isDamaged = false;
};

/// On the library's stream calls: its file calls report neither a failed close nor a second stream in the file, which
/// parallel compressors write.
class Bzip2Stream final : public CompressedStream
{
public:
    Bzip2Stream(std::FILE* file, bool writing) : m_file(file), m_writing(writing)
    {
        constexpr int largestBlocks = 9;
        // The constructor can't return an error, so a failed start is remembered here, and the
        // first read or write reports it.
        m_failed = (writing ? BZ2_bzCompressInit(&m_stream, largestBlocks, 0, 0)
                            : BZ2_bzDecompressInit(&m_stream, 0, 0)) != BZ_OK;
    }
    ~Bzip2Stream() override { close(); }

    const char* readerName() const override { return "bzread"; }
    const char* writerName() const override { return "bzwrite"; }

    int read(void* buffer, int size) override
    {
        if (m_writing)
            return -1;
        m_stream.next_out = static_cast<char*>(buffer);
        m_stream.avail_out = static_cast<unsigned>(size);
        // Each round may fill just part of the buffer. A call that meets damage returns -1, even
        // if some bytes were already put into the buffer.
        while (m_stream.avail_out > 0 && !m_ended && !m_failed)
            m_failed = !decompress();
        const int count = size - static_cast<int>(m_stream.avail_out);
        m_position += count;
        return m_failed ? -1 : count;
    }

    bool write(const void* buffer, int size) override
    {
        if (!m_writing)
            return false;
        // The library's input pointer isn't const, but it doesn't change the input.
        m_stream.next_in = static_cast<char*>(const_cast<void*>(buffer));
        m_stream.avail_in = static_cast<unsigned>(size);
        while (m_stream.avail_in > 0 && !m_failed)
            m_failed = !compress(BZ_RUN);
        m_position += size - static_cast<int>(m_stream.avail_in);
        return !m_failed;
    }

    ErrorValue seek(int offset, int whence) override
    {
        if (whence == FileSystem::FromEnd)
            return ErrorValue("Cannot SEEK_END on current opened file.");
        if (whence != FileSystem::FromStart && whence != FileSystem::FromCurrent)
            return ErrorValue("No seek mode specified.");
        // At position 100, a seek to 250 from the start skips 150 bytes; one to 50 gives -50 and
        // is refused, as the stream can't go back.
        const std::int64_t distance = whence == FileSystem::FromStart ? offset - m_position : offset;
        if (distance < 0)
            return ErrorValue("Backward seeking not supported.");
        const std::int64_t count = skip(distance);
        return count == distance ? ErrorValue() : ErrorValue("Error while reading. %d bytes read.", count);
    }

    bool close() override
    {
        if (!m_file)
            return true;
        // The compressor still holds data after the last write. One call yields at most a chunk,
        // so it is repeated until the end of the stream is written; without this the file would be
        // cut off.
        while (m_writing && !m_ended && !m_failed)
            m_failed = !compress(BZ_FINISH);
        (m_writing ? BZ2_bzCompressEnd : BZ2_bzDecompressEnd)(&m_stream);
        const bool closed = std::fclose(std::exchange(m_file, nullptr)) == 0;
        return !m_writing || (closed && !m_failed);
    }

private:
    bool compress(int action)
    {
        m_stream.next_out = m_chunk;
        m_stream.avail_out = chunkSize;
        const int state = BZ2_bzCompress(&m_stream, action);
        m_ended = state == BZ_STREAM_END;
        const std::size_t size = chunkSize - m_stream.avail_out;
        // The library's error codes are negative, and its several success codes are BZ_OK or
        // above.
        return state >= BZ_OK && std::fwrite(m_chunk, 1, size, m_file) == size;
    }

    bool decompress()
    {
        // New input is read when the last chunk is used up. At the end of the file avail_in stays
        // 0, which is not yet an error: the library may still hold output.
        if (m_stream.avail_in == 0) {
            m_stream.next_in = m_chunk;
            m_stream.avail_in = static_cast<unsigned>(std::fread(m_chunk, 1, chunkSize, m_file));
            if (std::ferror(m_file))
                return false;
        }
        const bool hadInput = m_stream.avail_in > 0;
        const unsigned room = m_stream.avail_out;
        const int state = BZ2_bzDecompress(&m_stream);
        if (state == BZ_STREAM_END) {
            m_oneIsComplete = true;
            BZ2_bzDecompressEnd(&m_stream);
            // The unread rest of the chunk stays in next_in and avail_in, so a stream that follows
            // directly goes on from there. The restart also sets the total_in counters to 0.
            return BZ2_bzDecompressInit(&m_stream, 0, 0) == BZ_OK;
        }
        // After a complete stream, the file may end, or go on with something else such as padding.
        const bool nothingFollows = !hadInput && m_stream.total_in_lo32 == 0 && m_stream.total_in_hi32 == 0;
        // Wrong magic bytes end the data if a stream came before them; in a file that starts with
        // them they are an error.
        m_ended = m_oneIsComplete && (nothingFollows || state == BZ_DATA_ERROR_MAGIC);
        // A round with neither input nor output means that the file is cut off. Without this
        // check, read would loop forever.
        return m_ended || (state == BZ_OK && (hadInput || m_stream.avail_out < room));
    }

    std::FILE* m_file;
    const bool m_writing;
    bz_stream m_stream{};
    std::int64_t m_position = 0;
    bool m_oneIsComplete = false;
    bool m_ended = false;
    // Once set, it stops the loops in read, write and close, so a broken stream isn't used
    // further.
    bool m_failed = false;
    char m_chunk[chunkSize];
};

}

bool CompressedStream::isBzip2Name(const std::string& name)
{
    // The classic locale keeps the result independent of the global locale that a host may set.
    return boost::iends_with(name, "bz2", std::locale::classic());
}

std::unique_ptr<CompressedStream> CompressedStream::open(const std::string& name, int mode)
{
    const bool writing = mode == FileSystem::Write;
    if (isBzip2Name(name)) {
        std::FILE* const file = std::fopen(name.c_str(), writing ? "wb" : "rb");
        return file ? std::make_unique<Bzip2Stream>(file, writing) : nullptr;
    }
    // zlib refuses a mode with a plus sign.
    const gzFile file = gzopen(name.c_str(), writing ? "wb" : mode == FileSystem::ReadWrite ? "ab" : "rb");
    return file ? std::make_unique<GzipStream>(file) : nullptr;
}

std::int64_t CompressedStream::skip(std::int64_t distance)
{
    char dropped[chunkSize];
    std::int64_t done = 0;
    while (done < distance) {
        // The chunk size bounds each read: 40000 bytes are dropped as 16384, 16384 and 7232. An
        // error returns -1 in place of the count so far.
        const int count = read(dropped, static_cast<int>(std::min<std::int64_t>(chunkSize, distance - done)));
        if (count <= 0)
            return count < 0 ? count : done;
        done += count;
    }
    return done;
}

}

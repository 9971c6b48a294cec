/*
 * Loads a frame from a file into a reused block of memory and passes the bytes to the decoder for
 * frames in memory. The size must be known before the block is requested and filled, and the file
 * must be open before anything is read from it. A plain read sets up the stored settings first, so
 * those in the header don't apply, while a read with metadata lets a decoder without a setup take
 * them from the frame. File errors are thrown inside and come out as results.
 */
#include "KovaRaw/KovaRawImageReader.h"

#include "api/PublicError.h"
#include "api/frame/MetadataReader.h"
#include "foundation/File.h"
#include "foundation/Path.h"
#include "foundation/memory/MemDescriptor.h"

#include <filesystem>
#include <optional>

namespace KovaRaw
{

using KovaRawPrivate::asPublicResult;
using KovaRawPrivate::notInThisBuild;
using KovaRawPrivate::publicError;

/// The memory of the last file, kept for the next one.
class KovaRawImageReader::FileBuffer
{
public:
    void* withSize(std::uint64_t size)
    {
        // Whole steps, so that files of nearly one size share the block.
        constexpr std::uint64_t step = 1 << 20;
        // An exact multiple gets one more step, so the block is larger than the file: 3,000,000
        // bytes take 3 steps, 1,048,576 bytes take 2 and an empty file takes 1.
        const std::uint64_t wanted = (size / step + 1) * step;
        // A smaller file also gets a new block if its number of steps differs. emplace() destroys
        // the old block before it makes the new one, so the two don't take up memory together.
        // After a failure there is no block, and the next file tries again.
        if (!m_block || m_block->size() != wanted)
            if (Kova::asResult([&] { m_block.emplace(wanted, Kova::Memory::StandardMemAllocator()); }).isError())
                throw publicError(ErrorCodes::BufferSize, "Error allocating %d bytes of memory", size);
        return m_block->data();
    }

private:
    std::optional<Kova::Memory::MemDescriptor> m_block;
};

namespace
{

/// A frame in a file. What fails is thrown.
class FrameFile
{
public:
    // A null path becomes an empty one, which then fails as a file error.
    explicit FrameFile(const char* path) : m_path(Kova::convertCygdrivePath(path ? path : "")) {}

    void determineSize()
    {
        std::error_code error;
        m_size = std::filesystem::file_size(m_path, error);
        if (error)
            throw publicError(ErrorCodes::FileAccess, "Error determining file size for file %s", m_path);
    }
    void open()
    {
        m_file.reset(std::fopen(m_path.c_str(), "rb"));
        if (!m_file)
            throw publicError(ErrorCodes::FileAccess, "Failed to open file %s", m_path);
    }
    void readMetadata(RawImageMetadata& metadata, const char* errorFormat)
    {
        const ErrorValue error = KovaRawPrivate::readMetadataFromFile(metadata, m_file.get());
        // The code of the metadata error is kept, and only an error without a code becomes
        // FileAccess.
        if (error.isError())
            throw publicError(error.getErrorCode() ? error.getErrorCode() : ErrorCodes::FileAccess, errorFormat, m_path,
                              error.getMsg());
    }
    void readAll(void* bytes)
    {
        // Reading the metadata may have moved the position in the file.
        std::rewind(m_file.get());
        // The whole file is one item, so a short read gives 0 and not a partial count. An empty
        // file gives 0 as well and fails here.
        const std::size_t itemsRead = std::fread(bytes, m_size, 1, m_file.get());
        if (itemsRead != 1)
            throw publicError(ErrorCodes::FileAccess, "Error reading image data in file %s (read result = %d)", m_path,
                              itemsRead);
    }

    std::uint64_t size() const { return m_size; }

private:
    std::string m_path;
    std::uint64_t m_size = 0;
    Kova::OwnedStream m_file;
};

}

KovaRawImageReader::KovaRawImageReader() : m_buffer(std::make_unique<FileBuffer>()) {}

// The copy starts with an empty buffer of its own, as the bytes matter only during a read.
KovaRawImageReader::KovaRawImageReader(const KovaRawImageReader& other)
    : KovaRawImageDecoder(other), m_buffer(std::make_unique<FileBuffer>())
{}

KovaRawImageReader& KovaRawImageReader::operator=(const KovaRawImageReader& other)
{
    KovaRawImageDecoder::operator=(other);
    return *this;
}

KovaRawImageReader::~KovaRawImageReader() = default;

template <class T>
ErrorValue KovaRawImageReader::readImage(RgbImageDataTpl<T>& image, const char* path)
{
    return asPublicResult(ErrorCodes::FileAccess, [&]() -> ErrorValue {
        FrameFile file(path);
        // The size is asked for by path, so it can come before open(). A missing file is therefore
        // reported as a failed size query here, but as a failed open in readImageWithMetadata().
        file.determineSize();
        file.open();
        void* const bytes = m_buffer->withSize(file.size());
        file.readAll(bytes);
        // Comes after the file has been loaded, so an error of the file is reported ahead of one
        // of the setup.
        if (const ErrorValue error = ensureSetup(); error.isError())
            return error;
        return read(image, bytes, file.size());
    });
}

template <class T>
ErrorValue KovaRawImageReader::readImageWithMetadata(RawImageMetadata& metadata, RgbImageDataTpl<T>& image,
                                                     const char* path)
{
    return asPublicResult(ErrorCodes::FileAccess, [&] {
        FrameFile file(path);
        file.open();
        file.determineSize();
        // Parsing from the file first lets a bad header fail before the whole file is loaded. The
        // read() below fills the same metadata again from memory.
        file.readMetadata(metadata, "Reading both image and Metadata: Error reading meta data from file %s: (%s)");
        void* const bytes = m_buffer->withSize(file.size());
        file.readAll(bytes);
        return read(metadata, image, bytes, file.size());
    });
}

ErrorValue KovaRawImageReader::read(RgbImageDataTpl<unsigned short>& image, const char* path)
{
    return readImage(image, path);
}

ErrorValue KovaRawImageReader::read(RgbImageDataTpl<half>& image, const char* path)
{
    return readImage(image, path);
}

ErrorValue KovaRawImageReader::read(RawImageMetadata& metadata, RgbImageDataTpl<unsigned short>& image,
                                    const char* path)
{
    return readImageWithMetadata(metadata, image, path);
}

ErrorValue KovaRawImageReader::read(RawImageMetadata& metadata, RgbImageDataTpl<half>& image, const char* path)
{
    return readImageWithMetadata(metadata, image, path);
}

ErrorValue KovaRawImageReader::read(RawImageMetadata& metadata, const char* path)
{
    return asPublicResult(ErrorCodes::FileAccess, [&] {
        FrameFile file(path);
        file.open();
        file.readMetadata(metadata, "Only reading Metadata: Error reading meta data from file %s (%s)");
    });
}

ErrorValue KovaRawImageReader::read(int&, const char*)
{
    return notInThisBuild();
}

ErrorValue KovaRawImageReader::read(RawImageMetadata&, int&, const char*)
{
    return notInThisBuild();
}

}

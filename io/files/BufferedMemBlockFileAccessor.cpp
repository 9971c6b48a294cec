/*
 * Serves blocks of one file out of a memory buffer. Opening reserves the buffer and, in modes
 * other than Write, reads the file into it; a file in Write mode is not opened until close. Each
 * block passes bounds checks, growth where allowed and zero filling before its address goes out,
 * and its release moves the end of the file. Closing writes the bytes up to that end.
 */
#include "io/files/BufferedMemBlockFileAccessor.h"

#include "io/files/FtpUrl.h"

#include <algorithm>
#include <limits>

namespace Kova
{
namespace
{

/// File systems count in ints.
constexpr std::size_t largestFile = std::numeric_limits<int>::max();

ErrorValue boundsError()
{
    return ErrorValue("Attempt to overwrite reserved memory bounds (auto-grow not enabled).");
}

}

ErrorValue BufferedMemBlockFileAccessor::open(const std::string& fileName, std::uint32_t size, bool autoGrow, int mode,
                                              int access)
{
    if (m_isOpen) {
        logError("open: Cannot open file '%s' because file '%s' is still open.", withoutUserInformation(fileName),
                 withoutUserInformation(m_fileName));
        return ErrorValue("Current file must be closed before opening a new one.");
    }
    if (!m_fileSystem)
        return ErrorValue("No FileSystem.");
    m_fileName = fileName;
    m_mode = mode;
    m_access = access;
    m_autoGrow = autoGrow;
    // With m_initialized at 0, what the last file left in the buffer counts as old memory, even
    // though the buffer itself is kept.
    m_capacity = m_initialized = m_fileSize = m_blockEnd = 0;
    m_blockIsOut = false;

    ErrorValue result = reserveBuffer(size);
    // The file system refuses an unknown mode.
    if (!result.isError() && mode != FileSystem::Write)
        result = readIn(size);
    m_isOpen = !result.isError();
    return result;
}

ErrorValue BufferedMemBlockFileAccessor::readIn(std::size_t size)
{
    ErrorValue result = m_fileSystem->fileOpen(m_fileName.c_str(), m_mode, m_access);
    if (result.isError())
        return result;
    // The cast fits, since reserveBuffer has refused a size above the int range. After a failed
    // read the file must be closed here: open leaves m_isOpen false, so close would return early.
    result = m_fileSystem->fileRead(m_buffer->alignedData(), 0, static_cast<int>(size));
    if (result.isError())
        m_fileSystem->fileClose();
    else
        m_fileSize = m_initialized = size;
    return result.addContext("Failed to read the file into the file buffer.");
}

ErrorValue BufferedMemBlockFileAccessor::reserveBuffer(std::uint32_t size)
{
    ErrorValue result = asResult([&] {
        if (size > largestFile)
            throw ErrorValue("%d bytes are too many for a file", size);
        if (!holds(size))
            grow(size);
        // The limit is the size asked for, not what the buffer has room for. Without auto-grow, a
        // reserve of 1000 refuses a block that ends at 1200, even if an earlier file left a larger
        // buffer.
        m_capacity = size;
    });
    if (result.isError())
        logError("reserveBuffer: %s.", result.message());
    return result.addContext("Could not allocate memory for file buffer.");
}

void BufferedMemBlockFileAccessor::grow(std::size_t size)
{
    // Without an open file the content is not needed, so the old buffer goes first and the two
    // don't take up memory together. With one, m_buffer is replaced after the copy, and a failed
    // allocation leaves it as it was.
    if (!m_isOpen)
        m_buffer.reset();
    Buffer larger = makeBuffer(size);
    if (m_buffer)
        std::copy_n(m_buffer->alignedData(), m_initialized, larger->alignedData());
    m_buffer = std::move(larger);
}

ErrorValue BufferedMemBlockFileAccessor::getMemBlock(unsigned char*& block, std::int64_t offset, std::int64_t size)
{
    if (m_isOpen && m_blockIsOut)
        return ErrorValue("Failed to get a file mem block: there is an unreleased block");
    if (ErrorValue refusal = m_isOpen ? makeRoomForBlock(offset, size) : ErrorValue("No open file."); refusal.isError())
    {
        block = nullptr;
        return refusal;
    }
    const auto end = static_cast<std::size_t>(offset + size);
    if (end > m_capacity && !m_autoGrow)
        return boundsError();

    unsigned char* const data = m_buffer->alignedData();
    // With 100 bytes initialized, a block at offset 300 of size 50 clears bytes 100 to 349. The
    // gap is cleared too, because close may write it to the file.
    if (end > m_initialized) {
        std::fill(data + m_initialized, data + end, 0);
        m_initialized = end;
    }
    block = data + offset;
    m_blockEnd = end;
    // An empty block needs no release before the next one.
    m_blockIsOut = size > 0;
    return {};
}

ErrorValue BufferedMemBlockFileAccessor::makeRoomForBlock(std::int64_t offset, std::int64_t size)
{
    if (offset < 0 || size < 0)
        return ErrorValue("Invalid file mem block (offset %d, size %d).", offset, size);
    // Two non-negative 64-bit values can't overflow the unsigned sum.
    const std::uint64_t end = static_cast<std::uint64_t>(offset) + static_cast<std::uint64_t>(size);
    if (end <= largestFile && holds(end))
        return {};
    if (!m_autoGrow)
        return boundsError();
    // Doubling spares a copy for each appended block: an end of 3000 gives 6000, and one of 1.5
    // billion is capped at the largest file. Where 2 * end would wrap, the next line refuses
    // before the result is used.
    const std::size_t capacity = std::min<std::uint64_t>(2 * end, largestFile);
    if (end > largestFile || asResult([&] { grow(capacity); }).isError())
        return ErrorValue("Could not allocate memory for file buffer");
    m_capacity = capacity;
    return {};
}

ErrorValue BufferedMemBlockFileAccessor::releaseMemBlock()
{
    m_fileSize = std::max(m_fileSize, m_blockEnd);
    m_blockIsOut = false;
    return {};
}

ErrorValue BufferedMemBlockFileAccessor::close()
{
    if (!m_isOpen)
        return {};
    // Cleared first, so that the destructor or a second call doesn't write the file again, even
    // after a failure.
    m_isOpen = false;
    const ErrorValue result = asResult([this] { return writeBackAndClose(); });
    if (result.isError())
        logError("close: %s.", result.message());
    return result;
}

ErrorValue BufferedMemBlockFileAccessor::writeBackAndClose()
{
    const char* const context = "Writing buffer back to file failed.";
    ErrorValue result;
    if (m_mode == FileSystem::Write)
        result = m_fileSystem->fileOpen(m_fileName.c_str(), m_mode, m_access);
    if (result.isError())
        return result.addContext(context);
    if (m_mode != FileSystem::Read && m_fileSize > 0)
        result = m_fileSystem->fileWrite(m_buffer->alignedData(), 0, static_cast<int>(m_fileSize));
    // Reached after a failed write too, so the file doesn't stay open. The write error then takes
    // precedence over that of closing.
    const ErrorValue closed = m_fileSystem->fileClose();
    return result.isError() ? result.addContext(context) : closed;
}

}

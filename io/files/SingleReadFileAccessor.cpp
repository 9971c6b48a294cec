/*
 * Keeps a whole file in memory and answers reads from that copy. Opening fetches the contents and
 * closes the file again at once, so later reads and seeks touch only the buffer and one shared
 * position. A read starts at a given offset or goes on from that position; a request past the end
 * is either refused or cut down to what is left.
 */
#include "io/files/SingleReadFileAccessor.h"

namespace Kova
{

ErrorValue SingleReadFileAccessor::open(const std::string& fileName)
{
    if (!m_fileSystem)
        return ErrorValue("No FileSystem.");
    // Dropped before the new file is opened, so that a failed open leaves an empty view and not
    // the previous file.
    unload();
    ErrorValue result = m_fileSystem->fileOpen(fileName.c_str(), FileSystem::Read, FileSystem::fullAccess);
    if (result.isError())
        return result;
    // What load throws is caught here, so the file is closed after a failure too.
    result = asResult([&] { load(fileName); });
    m_fileSystem->fileClose();
    return result;
}

void SingleReadFileAccessor::load(const std::string& fileName)
{
    std::uint32_t size = 0;
    m_fileSystem->fileGetFileSize(fileName, &size).throwIfError();
    Buffer buffer = makeBuffer(size);
    m_fileSystem->fileRead(buffer->alignedData(), 0, static_cast<int>(size)).throwIfError();
    m_buffer = std::move(buffer);
    m_fileSize = size;
}

void SingleReadFileAccessor::unload()
{
    m_buffer.reset();
    m_fileSize = 0;
    m_position = 0;
}

ErrorValue SingleReadFileAccessor::close()
{
    unload();
    return m_fileSystem ? m_fileSystem->closeUrl() : ErrorValue();
}

ErrorValue SingleReadFileAccessor::read(void* buffer, std::uint32_t offset, std::uint32_t size)
{
    if (offset != currentPosition)
        m_position = offset;
    if (!view().contains(m_position, size))
        return ErrorValue("Read over end of file.");
    std::copy_n(view().data() + m_position, size, static_cast<unsigned char*>(buffer));
    m_position += size;
    return {};
}

ErrorValue SingleReadFileAccessor::tryRead(void* buffer, std::uint32_t offset, std::uint32_t size, std::uint32_t* count)
{
    if (offset != currentPosition)
        m_position = offset;
    if (size == 0 || m_position >= m_fileSize)
        return ErrorValue("SingleReadFileAccessor::tryRead failed.");
    // With 100 bytes in the file and the position at 90, a request for 20 becomes 10.
    size = std::min(size, m_fileSize - m_position);
    if (count)
        *count = size;
    return read(buffer, currentPosition, size);
}

ErrorValue SingleReadFileAccessor::seek(std::uint32_t offset)
{
    m_position = offset;
    return offset > m_fileSize ? ErrorValue("Illegal seek offset.") : ErrorValue();
}

}

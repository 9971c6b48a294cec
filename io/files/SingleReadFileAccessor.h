#pragma once

#include "foundation/ByteView.h"
#include "io/files/FileAccessor.h"
#include "io/files/FileBufferAllocator.h"

namespace Kova
{

/// Loads a whole file with one read and serves it from memory.
class SingleReadFileAccessor final : public FileAccessor
{
public:
    /// As the offset of a read: go on where the last one ended.
    static constexpr std::uint32_t currentPosition = 0xffffffff;

    explicit SingleReadFileAccessor(FileSystem* fileSystem,
                                    const Memory::MemAllocator& allocator = FileBufferAllocator())
        : FileAccessor(fileSystem, allocator)
    {}
    ~SingleReadFileAccessor() override { close(); }

    /// The file system's URL must be open. The file itself is closed again on return.
    ErrorValue open(const std::string& fileName);
    /// Closes the file system's URL too.
    ErrorValue close() override;

    /// The whole file, valid until the next open or close. Empty where none is loaded, as after a failed open.
    ByteView view(ByteView::Order order = ByteView::Order::Little) const
    {
        return {m_buffer ? m_buffer->alignedData() : nullptr, m_fileSize, order};
    }

    ErrorValue read(void* buffer, std::uint32_t offset, std::uint32_t size);
    /// What was asked for or what remains, whichever is less; nothing at all is an error.
    ErrorValue tryRead(void* buffer, std::uint32_t offset, std::uint32_t size, std::uint32_t* count);
    ErrorValue seek(std::uint32_t offset);

private:
    void load(const std::string& fileName);
    void unload();

    Buffer m_buffer;
    std::uint32_t m_fileSize = 0;
    std::uint32_t m_position = 0;
};

}

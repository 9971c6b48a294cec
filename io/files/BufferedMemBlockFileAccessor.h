#pragma once

#include "foundation/ErrorObject.h"
#include "io/files/FileAccessor.h"

namespace Kova
{

/// Keeps the file in a buffer that may grow, and writes it back on close. Bytes that nobody wrote are 0. The buffer
/// stays for the next file.
class BufferedMemBlockFileAccessor : public MemBlockFileAccessor, public ErrorObject
{
public:
    BufferedMemBlockFileAccessor(FileSystem* fileSystem, const Memory::MemAllocator& allocator)
        : MemBlockFileAccessor(fileSystem, allocator), ErrorObject("BufferedMemBlockFileAccessor")
    {}
    ~BufferedMemBlockFileAccessor() override { BufferedMemBlockFileAccessor::close(); }

    ErrorValue open(const std::string& fileName, std::uint32_t size, bool autoGrow, int mode, int access) override;
    /// The content stays, but may move: the address of a block that is out is no longer valid.
    ErrorValue reserveBuffer(std::uint32_t size) override;
    ErrorValue getMemBlock(unsigned char*& block, std::int64_t offset, std::int64_t size) override;
    /// The file now reaches at least to the end of the block.
    ErrorValue releaseMemBlock() override;
    ErrorValue close() override;

private:
    bool holds(std::size_t size) const { return m_buffer && size <= m_buffer->usableSize(); }
    void grow(std::size_t size);
    ErrorValue readIn(std::size_t size);
    ErrorValue makeRoomForBlock(std::int64_t offset, std::int64_t size);
    ErrorValue writeBackAndClose();

    Buffer m_buffer;
    /// What a client may use without growing.
    std::size_t m_capacity = 0;
    /// The bytes up to here were read or handed out; the rest of the buffer is old memory.
    std::size_t m_initialized = 0;
    std::size_t m_fileSize = 0;
    std::size_t m_blockEnd = 0;
    bool m_blockIsOut = false;

    std::string m_fileName;
    int m_mode = FileSystem::Read;
    int m_access = 0;
    bool m_autoGrow = false;
    bool m_isOpen = false;
};

using ManagedBufferedMemBlockFileAccessor = BufferedMemBlockFileAccessor;

}

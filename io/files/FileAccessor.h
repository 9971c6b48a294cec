#pragma once

#include "io/files/DirectIoMemDescriptor.h"
#include "io/files/FileSystem.h"

namespace Kova
{

/// Holds one file of a file system in memory. The file system is the client's and must outlive the accessor.
class FileAccessor
{
public:
    FileAccessor(const FileAccessor&) = delete;
    FileAccessor& operator=(const FileAccessor&) = delete;
    virtual ~FileAccessor() = default;

    virtual ErrorValue close() = 0;
    virtual void setAccessValue(int access)
    {
        if (m_fileSystem)
            m_fileSystem->setAccessValue(access);
    }

protected:
    using Buffer = std::unique_ptr<Tobrik::DirectIoMemDescriptor>;

    FileAccessor(FileSystem* fileSystem, const Memory::MemAllocator& allocator)
        : m_fileSystem(fileSystem), m_allocator(allocator.clone())
    {}

    /// Throws where the memory can't be had.
    Buffer makeBuffer(std::size_t size) const
    {
        return std::make_unique<Tobrik::DirectIoMemDescriptor>(size, *m_allocator);
    }

    FileSystem* const m_fileSystem;

private:
    std::unique_ptr<Memory::MemAllocator> m_allocator;
};

/// Hands out the file in blocks, one at a time: open, then getMemBlock and releaseMemBlock in turns, then close.
class MemBlockFileAccessor : public FileAccessor
{
public:
    /// `size` is what is read of the file, or what is expected to be written. With `autoGrow`, blocks may lie beyond.
    virtual ErrorValue open(const std::string& fileName, std::uint32_t size, bool autoGrow, int mode, int access) = 0;
    virtual ErrorValue reserveBuffer(std::uint32_t size) = 0;
    virtual ErrorValue getMemBlock(unsigned char*& block, std::int64_t offset, std::int64_t size) = 0;
    virtual ErrorValue releaseMemBlock() = 0;

protected:
    using FileAccessor::FileAccessor;
};

}

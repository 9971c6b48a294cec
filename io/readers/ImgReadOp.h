#pragma once

#include "Portabel/CordalIP/img.h"
#include "foundation/metadata/MetaDataMap.h"
#include "io/files/SingleReadFileAccessor.h"
#include "io/readers/header/ImageInfo.h"

#include <memory>
#include <string>

namespace Kova::Strak
{

/// Reads the picture of one file: open, then read, or readHeader and readImageToImage. For one thread at a time.
class ImgReadOp
{
public:
    ImgReadOp(const ImgReadOp&) = delete;
    ImgReadOp& operator=(const ImgReadOp&) = delete;
    virtual ~ImgReadOp() = default;

    virtual ErrorValue open();
    /// The header and, unless only that is wanted, the pixels into an image of the reader's own.
    virtual ErrorValue read(MetaDataMap& metaData, bool headerOnly) = 0;
    virtual ErrorValue readHeader(MetaDataMap& metaData) = 0;
    virtual ErrorValue close();
    virtual ErrorValue readImageToImage(MetaDataMap& metaData, Image& image) = 0;
    /// What the last readHeader found.
    virtual void print(ImageInfo& info, bool verbose) const = 0;

    /// The whole path before open, its last part afterwards.
    const std::string& fileName() const { return m_fileName; }

    static ErrorValue allocateImage(Image& image, int planes, int rows, int cols,
                                    const Tobrik::Alignment& alignment = {},
                                    const Memory::MemAllocator& allocator = Memory::StandardMemAllocator());

protected:
    /// Without a file system it takes a FileSystemUrl.
    ImgReadOp(std::string path, std::unique_ptr<FileSystem> fileSystem);

    const std::string& path() const { return m_path; }
    /// Empty unless it is open. Views of it end with the next open or close.
    ByteView file(ByteView::Order order = ByteView::Order::Little) const { return m_accessor.view(order); }
    /// Throws what the readers say of bytes that the file does not have.
    ByteView filePart(std::uint64_t offset, std::uint64_t length) const;
    static ErrorValue endOfFile() { return ErrorValue("Read over end of file."); }

private:
    std::string m_path;
    std::string m_fileName;
    std::unique_ptr<FileSystem> m_fileSystem;
    SingleReadFileAccessor m_accessor;
};

}

/*
 * Holds what the picture readers share: finding the file, loading it whole and handing out checked
 * pieces of it. Opening splits the path, opens the directory on the file system and lets the
 * accessor load the file; derived readers then work on views of that memory.
 */
#include "io/readers/ImgReadOp.h"

#include "io/files/FileSystemUrl.h"
#include "io/files/FtpUrl.h"
#include "io/readers/FileLocation.h"

namespace Kova::Strak
{

// The accessor keeps a plain pointer to the file system and uses it in its destructor, so
// m_fileSystem must stay declared before m_accessor.
ImgReadOp::ImgReadOp(std::string path, std::unique_ptr<FileSystem> fileSystem)
    : m_path(std::move(path)), m_fileName(withoutUserInformation(m_path)),
      m_fileSystem(fileSystem ? std::move(fileSystem) : std::make_unique<FileSystemUrl>()),
      m_accessor(m_fileSystem.get())
{}

ErrorValue ImgReadOp::open()
{
    const ErrorValue result = asResult([&] {
        // The previous file and its URL are closed before the file system is given another
        // directory.
        m_accessor.close();
        const FileLocation location(m_path);
        m_fileName = location.name;
        m_fileSystem->openUrl(location.directory, false, FileSystem::fullAccess).throwIfError();
        return m_accessor.open(location.name);
    });
    if (result.isError())
        logErrorString(result.message());
    return result;
}

ErrorValue ImgReadOp::close()
{
    return m_accessor.close();
}

ErrorValue ImgReadOp::allocateImage(Image& image, int planes, int rows, int cols, const Tobrik::Alignment& alignment,
                                    const Memory::MemAllocator& allocator)
{
    return asResult([&] { image.adjust(planes, rows, cols, alignment.checked(), allocator); });
}

ByteView ImgReadOp::filePart(std::uint64_t offset, std::uint64_t length) const
{
    if (!file().contains(offset, length))
        throw endOfFile();
    return file().part(offset, length);
}

}

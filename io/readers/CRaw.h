#pragma once

#include "Portabel/CordalIP/img.h"
#include "foundation/ErrorObject.h"
#include "io/files/BufferedMemBlockFileAccessor.h"
#include "io/files/FileSystemUrl.h"

#include <string>

namespace Kova
{

/// Imports files that say nothing about themselves: lines of interleaved samples behind a header that is skipped.
class CRaw : public ErrorObject
{
public:
    enum ByteOrder : std::uint32_t
    {
        Native,
        BigEndian,
        LittleEndian
    };
    struct Parameters
    {
        std::uint32_t width = 0;
        std::uint32_t height = 0;
        std::uint32_t bits = 0; ///< 1, 2, 4, 8 or 16; the small ones from the lowest bit of each byte
        std::uint32_t channels = 0;
        std::uint32_t headerSize = 0;
        std::uint32_t byteOrder = Native; ///< an unknown one counts as big-endian
    };

    explicit CRaw(const Parameters& parameters);

    /// The mode begins with 'r' or 'w'. Nothing writes samples: 'w' leaves an empty file where there was none.
    ErrorValue open(const std::string& path, const std::string& mode);
    ErrorValue close();
    /// The image has a plane for each channel, and at least the file's size.
    ErrorValue read(Image& image);

private:
    void openFile(const std::string& path);
    ErrorValue openAccessor();
    void checkRead(const Image& image) const;
    void readLines(Image& image);
    bool isBigEndian() const { return m_parameters.byteOrder != Native && m_parameters.byteOrder != LittleEndian; }

    Parameters m_parameters;
    std::string m_fileName;
    bool m_isForWriting = false;
    FileSystemUrl m_fileSystem;
    std::unique_ptr<BufferedMemBlockFileAccessor> m_accessor;
};

}

#pragma once

#include "Portabel/CordalIP/img.h"
#include "foundation/ByteView.h"

namespace Kova::Strak
{

/// Rebuilds the 12-bit sensor image that an S.two recorder has dressed up as 10-bit 4:2:2 video.
class ImgDecodeStwo
{
public:
    /// The sizes that the DPX header gives the video.
    ImgDecodeStwo(std::uint64_t width, std::uint64_t height) : m_halfRowSize(4 * width / 3), m_height(height) {}

    std::uint64_t dataSize() const { return 4 * m_halfRowSize * m_height; }
    /// The target is 3/2 as wide as the video and twice as high. Where the video's width is no multiple of 24, the end
    /// of each half of a row is not written.
    void decode(const ByteView& data, Image& target) const;

private:
    std::uint64_t m_halfRowSize; ///< in bytes
    std::uint64_t m_height;
};

/// Makes 18 values of each group of 24 fields.
void repackTenBitGroups(const std::uint16_t* fields, std::uint16_t* values, std::size_t groups);

}

#include "io/readers/dpx/ImgDecodeStwo.h"

#include "io/readers/samples/SampleStream.h"

namespace Kova::Strak
{
namespace
{

constexpr std::size_t groupSize = 32;
constexpr std::size_t fieldsPerGroup = 24;

}

void repackTenBitGroups(const std::uint16_t* fields, std::uint16_t* values, std::size_t groups)
{
    // Three values travel in the low nine bits of four fields, the second of which comes first, and the third last.
    for (const std::uint16_t* const end = fields + groups * fieldsPerGroup; fields != end; fields += 4) {
        std::uint64_t bits = 0;
        for (const int field : {1, 0, 3, 2})
            bits = bits << 9 | (fields[field] & 0x1FF);
        for (const int shift : {24, 12, 0})
            *values++ = bits >> shift & 0xFFF;
    }
}

void ImgDecodeStwo::decode(const ByteView& data, Image& target) const
{
    // The data hold the left halves of all rows, then the right halves.
    const std::size_t groups = m_halfRowSize / groupSize;
    const int rows = static_cast<int>(2 * m_height);
    std::uint64_t offset = 0;
    for (const int column : {0, target.cols() / 2})
        for (int row = 0; row < rows; ++row, offset += m_halfRowSize) {
            SampleStream half(data.part(offset, m_halfRowSize), 10, fieldsFromLowestBit);
            repackTenBitGroups(half.read(0, groups * fieldsPerGroup), target.color0().rowAddress(row) + column, groups);
        }
}

}

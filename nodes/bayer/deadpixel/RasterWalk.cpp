#include "nodes/bayer/deadpixel/RasterWalk.h"

#include "foundation/TargetClones.h"

#include <cstring>

namespace Kova
{
namespace
{

KOVARAW_CLONES
void findMarked(const std::uint16_t* row, int start, int end, std::uint8_t* __restrict flags)
{
    for (int x = start; x < end; ++x)
        flags[x] |= row[x] == markedSample;
}

/// The comparison of SiteView::limitedToRing for a whole row, in 16-bit lanes.
KOVARAW_CLONES
void findExtrema(const std::uint16_t* row, std::ptrdiff_t stride, bool isGreenAtEvenColumns, int start, int end,
                 std::uint8_t* __restrict flags)
{
    using Sample = std::uint16_t;
    const Sample greenParity = isGreenAtEvenColumns ? 0 : 1;
    for (int x = start; x < end; ++x) {
        const auto at = [&](int dy, int dx) { return row[dy * stride + x + dx]; };
        const bool isGreen = (static_cast<Sample>(x) & 1) == greenParity;
        const auto diagonal = [&](int dy, int dx) {
            const Sample inner = at(dy, dx);
            const Sample outer = at(2 * dy, 2 * dx);
            return isGreen ? inner : outer;
        };
        const Sample others[] = {at(2, 0),        at(0, -2),       at(0, 2),      diagonal(-1, -1),
                                 diagonal(-1, 1), diagonal(1, -1), diagonal(1, 1)};
        Sample least = at(-2, 0);
        Sample greatest = least;
        for (const Sample member : others) {
            least = std::min(least, member);
            greatest = std::max(greatest, member);
        }
        flags[x] |= (row[x] < least) | (row[x] > greatest);
    }
}

}

RasterWalk::RasterWalk(int rows, int cols, int border)
    : m_border(border), m_endRow(cols > 2 * border ? rows - border : 0), m_endColumn(cols - border),
      m_flags(static_cast<std::size_t>(cols))
{}

void RasterWalk::flagMarked(const Mosaic& mosaic, int y)
{
    findMarked(mosaic.rowAddress(y), m_border, m_endColumn, m_flags.data());
}

void RasterWalk::flagExtrema(const Mosaic& mosaic, int y, bool isGreenAtEvenColumns)
{
    findExtrema(mosaic.rowAddress(y), mosaic.stride() / 2, isGreenAtEvenColumns, m_border, m_endColumn, m_flags.data());
}

void RasterWalk::flag(int x)
{
    if (x < m_endColumn)
        m_flags[static_cast<std::size_t>(x)] = 1;
}

int RasterWalk::nextFlagged(int from) const
{
    const void* found = std::memchr(m_flags.data() + from, 1, static_cast<std::size_t>(m_endColumn - from));
    return found ? static_cast<int>(static_cast<const std::uint8_t*>(found) - m_flags.data()) : m_endColumn;
}

}

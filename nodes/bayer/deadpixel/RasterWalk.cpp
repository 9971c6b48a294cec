/*
 * Sifts one row at a time into a byte per column and then searches those bytes for the next column
 * to visit. The row functions add to the flags, so several of them can serve the same row once
 * `run` has cleared it. Flags must be exactly 0 or 1, because the search looks for the byte 1.
 */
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
    // With green at even columns, an even x gives (x ^ 1) & 1 = 1 and thus a mask of all ones,
    // which picks the diagonal at distance 1; an odd x gives 0 and distance 2.
    const int evenIsGreen = isGreenAtEvenColumns;
    for (int x = start; x < end; ++x) {
        const auto at = [&](int dy, int dx) { return row[dy * stride + x + dx]; };
        // A mask, since a condition would become a branch around the loads.
        const auto green = static_cast<Sample>(-((x ^ evenIsGreen) & 1));
        // Both distances are loaded whatever the colour, so even green sites need two rows and
        // columns around them.
        const auto diagonal = [&](int dy, int dx) {
            return static_cast<Sample>((at(dy, dx) & green) | (at(2 * dy, 2 * dx) & ~green));
        };
        Sample least = at(-2, 0);
        Sample greatest = least;
        const auto include = [&](auto... members) {
            ((least = members < least ? members : least), ...);
            ((greatest = members > greatest ? members : greatest), ...);
        };
        include(at(2, 0), at(0, -2), at(0, 2), diagonal(-1, -1), diagonal(-1, 1), diagonal(1, -1), diagonal(1, 1));
        // Strict, so a site that equals the least or greatest member isn't flagged.
        flags[x] |= (row[x] < least) | (row[x] > greatest);
    }
}

}

// With no columns inside the border the end row is 0, so `run` visits nothing and `nextFlagged`
// isn't asked for a negative length.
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
    // Columns in the right border are dropped, so a visitor may flag ahead without checking the
    // edge.
    if (x < m_endColumn)
        m_flags[static_cast<std::size_t>(x)] = 1;
}

int RasterWalk::nextFlagged(int from) const
{
    // After the last column the length is 0, nothing is found, and the returned end column stops
    // the loop.
    const void* found = std::memchr(m_flags.data() + from, 1, static_cast<std::size_t>(m_endColumn - from));
    return found ? static_cast<int>(static_cast<const std::uint8_t*>(found) - m_flags.data()) : m_endColumn;
}

}

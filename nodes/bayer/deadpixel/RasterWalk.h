#pragma once

#include "nodes/bayer/deadpixel/SiteView.h"

#include <vector>

namespace Kova
{

/// Goes in raster order to those sites inside of a border that are worth a visit. They are few, so each row is sifted
/// as a whole first.
class RasterWalk
{
public:
    using Mosaic = Tobrik::matrix<std::uint16_t>;

    RasterWalk(int rows, int cols, int border);

    /// `sift(y)` flags sites of a row, `visit(y, x)` is called for each of them and may flag others to its right.
    template <class Sift, class Visit>
    void run(const Sift& sift, const Visit& visit)
    {
        for (int y = m_border; y < m_endRow; ++y) {
            std::fill(m_flags.begin(), m_flags.end(), std::uint8_t{0});
            sift(y);
            for (int x = nextFlagged(m_border); x < m_endColumn; x = nextFlagged(x + 1))
                visit(y, x);
        }
    }

    void flagMarked(const Mosaic& mosaic, int y);
    /// Needs a border of 2.
    void flagExtrema(const Mosaic& mosaic, int y, bool isGreenAtEvenColumns);
    void flag(int x);

private:
    int nextFlagged(int from) const;

    int m_border;
    int m_endRow;
    int m_endColumn;
    std::vector<std::uint8_t> m_flags; ///< by column
};

}

/*
 * Balances mosaic rows in fixed point and fills the margin around them by mirroring. balanceRow
 * picks 32 bit arithmetic where gains and black level allow it and 64 bit otherwise, with equal
 * results. For a framed image, checkOverscan comes first, then each row is completed with
 * mirrorEnds, and mirrorTopAndBottom goes last because it copies whole rows, corners included.
 */
#include "nodes/shared/MosaicRows.h"

#include "foundation/TargetClones.h"
#include "nodes/shared/SaturatedInt.h"

#include <algorithm>
#include <cstdlib>

namespace Kova
{
namespace
{

constexpr int gainBits = 13;

/// Beyond the limit every sample ends at black or white anyway.
std::int64_t fixedPoint(double gain)
{
    // Scaled by 8192 the limit is 2^29, so even with an extreme black level the products of
    // balanceWide stay near 2^60 and fit 64 bits.
    constexpr double limit = 65536.0;
    return saturatedInt(std::clamp(gain, -limit, limit) * (1 << gainBits));
}

/// What a row needs: its two gains in fixed point, black level and greatest sample.
struct RowGains
{
    std::int64_t even;
    std::int64_t odd;
    int blackLevel;
    int maximum;

    /// Whether every intermediate result fits 32 bits once the gain is split into its whole and its broken part.
    bool fitNarrowLanes() const
    {
        // Gains below 8192 have whole parts of at most 8192 in size, and 131070 * 8192 is about
        // half of what an int holds.
        return std::abs(even) < (1 << 26) && std::abs(odd) < (1 << 26) && std::abs(std::int64_t{blackLevel}) <= 65535;
    }
};

KOVARAW_CLONES
void balanceNarrow(const std::uint16_t* in, std::uint16_t* out, int width, const RowGains& gains)
{
    constexpr int fraction = (1 << gainBits) - 1;
    // The shift rounds down, so the broken part is never negative: -1.5 is -12288, split into -2
    // and 4096, a half.
    const int whole[2] = {static_cast<int>(gains.even >> gainBits), static_cast<int>(gains.odd >> gainBits)};
    const int broken[2] = {static_cast<int>(gains.even & fraction), static_cast<int>(gains.odd & fraction)};
    const int blackLevel = gains.blackLevel;
    const int maximum = gains.maximum;
    for (int x = 0; x < width; ++x) {
        const int value = in[x] - blackLevel;
        const int wholeGain = x & 1 ? whole[1] : whole[0];
        const int brokenGain = x & 1 ? broken[1] : broken[0];
        // With black 100 and gain 1.5, 300 gives 200 * 1 + (200 * 4096 >> 13) + 100 = 400. The
        // whole part adds no fraction, so this equals the undivided product of balanceWide.
        const int balanced = value * wholeGain + ((value * brokenGain) >> gainBits) + blackLevel;
        out[x] = static_cast<std::uint16_t>(std::min(std::max(balanced, 0), maximum));
    }
}

void balanceWide(const std::uint16_t* in, std::uint16_t* out, int width, const RowGains& gains)
{
    for (int x = 0; x < width; ++x) {
        const std::int64_t value = std::int64_t{in[x]} - gains.blackLevel;
        const std::int64_t balanced = ((value * (x & 1 ? gains.odd : gains.even)) >> gainBits) + gains.blackLevel;
        out[x] = static_cast<std::uint16_t>(std::clamp<std::int64_t>(balanced, 0, gains.maximum));
    }
}

}

void balanceRow(const std::uint16_t* in, std::uint16_t* out, int width, const RowBalance& balance)
{
    const RowGains gains{fixedPoint(balance.evenGain), fixedPoint(balance.oddGain), balance.blackLevel,
                         (1 << balance.bitDepth) - 1};
    if (gains.fitNarrowLanes())
        balanceNarrow(in, out, width, gains);
    else
        balanceWide(in, out, width, gains);
}

void checkOverscan(int overscan, int rows, int cols)
{
    // Mirroring reads the sample at index `overscan`, so a side of 4 allows at most 3.
    if (overscan < 0 || (overscan > 0 && overscan >= std::min(rows, cols)))
        throw ErrorValue("overscan %d does not fit an image of size %ldx%ld", overscan, cols, rows);
}

void mirrorEnds(std::uint16_t* row, int width, int overscan)
{
    // `row` points at the first real sample, with room for `overscan` more on either side. For
    // width 5, row[-2] takes row[2] and row[6] takes row[2] too.
    for (int k = 1; k <= overscan; ++k) {
        row[-k] = row[k];
        row[width - 1 + k] = row[width - 1 - k];
    }
}

void mirrorTopAndBottom(Tobrik::matrix<std::uint16_t>& framed, int overscan)
{
    // The last real row: of 10 framed rows with overscan 2 it is row 7, so row 8 copies row 6 and
    // row 9 copies row 5.
    const int last = framed.rows() - 1 - overscan;
    for (int k = 1; k <= overscan; ++k) {
        std::copy_n(framed.rowAddress(overscan + k), framed.cols(), framed.rowAddress(overscan - k));
        std::copy_n(framed.rowAddress(last - k), framed.cols(), framed.rowAddress(last + k));
    }
}

}

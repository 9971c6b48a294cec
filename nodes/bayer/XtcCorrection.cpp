#include "nodes/bayer/XtcCorrection.h"

#include "foundation/TargetClones.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace Kova
{
namespace
{

/// A place in a cell of a table.
struct Place
{
    const double* corner; ///< the one with the lowest indices
    int size;             ///< vertices per axis
    double x;
    double y;
    double z;

    double at(int a, int b, int c) const { return corner[(a * size + b) * size + c]; }
};

inline double interpolateTrilinear(const Place& p)
{
    // Neighbours along the last axis lie side by side: two lanes.
    using Pair = double __attribute__((vector_size(16)));
    const auto edge = [&](int a, int b) {
        Pair pair;
        std::memcpy(&pair, p.corner + (a * p.size + b) * p.size, sizeof pair);
        return pair;
    };
    const Pair sums = (edge(0, 0) * ((1 - p.x) * (1 - p.y)) + edge(0, 1) * ((1 - p.x) * p.y)) +
                      (edge(1, 0) * (p.x * (1 - p.y)) + edge(1, 1) * (p.x * p.y));
    return sums[0] * (1 - p.z) + sums[1] * p.z;
}

/// Goes from the lowest to the highest corner along the edges, the axis of the greatest distance first.
inline double interpolateTetrahedral(const Place& p)
{
    struct Step
    {
        double distance;
        int toNext;
    };
    Step steps[3] = {{p.x, p.size * p.size}, {p.y, p.size}, {p.z, 1}};
    std::sort(std::begin(steps), std::end(steps), [](const Step& a, const Step& b) { return a.distance > b.distance; });
    const double* corner = p.corner;
    double sum = *corner * (1 - steps[0].distance);
    for (int i = 0; i < 3; ++i)
        sum += *(corner += steps[i].toNext) * (steps[i].distance - (i < 2 ? steps[i + 1].distance : 0.0));
    return sum;
}

/// How the sites of a row are corrected.
struct RowCorrection
{
    const XtcIndexTable& index;
    const XtcLut3D& lut;
    bool isFirstSite; ///< of the two in a colour cell; they differ in the order of the axes and in the sign
    bool isTetrahedral;
};

/// Sites of a row that may be corrected, which are every second one.
struct Sites
{
    static constexpr int maxCount = 768;

    int count;
    /// On the axes of the table: the site itself in the middle, the means of its neighbours before and after.
    alignas(64) std::uint16_t values[3][maxCount];
    /// Those that lie in an active region.
    int activeCount;
    int active[maxCount];
    double corrections[maxCount]; ///< of the active ones
};

inline void readSites(Sites& sites, bool isFirstSite, const std::uint16_t* above, const std::uint16_t* row,
                      const std::uint16_t* below)
{
    std::uint16_t* const horizontal = sites.values[isFirstSite ? 0 : 2];
    std::uint16_t* const vertical = sites.values[isFirstSite ? 2 : 0];
    const int count = sites.count;
    KOVARAW_INDEPENDENT_ITERATIONS
    for (int i = 0; i < count; ++i) {
        const int x = 2 * i;
        sites.values[1][i] = row[x];
        horizontal[i] = static_cast<std::uint16_t>((row[x - 1] + row[x + 1] + 1) >> 1);
        vertical[i] = static_cast<std::uint16_t>((above[x] + below[x] + 1) >> 1);
    }
}

/// Bit i is set where number i of 64 is 0.
inline std::uint64_t zeroBits(const std::int16_t* numbers)
{
    std::uint8_t isZero[64];
    for (int i = 0; i < 64; ++i)
        isZero[i] = numbers[i] == 0;
    std::uint64_t bits = 0;
    for (int i = 0; i < 64; i += 8) {
        std::uint64_t eight;
        std::memcpy(&eight, isZero + i, sizeof eight);
        // The product has the lowest bits of all eight bytes side by side in its highest byte.
        bits |= (eight * 0x0102040810204080U >> 56) << i;
    }
    return bits;
}

/// Compares whole registers of sites with each region, which costs far less than finding the cell of every site.
inline void findActiveSites(Sites& sites, const std::vector<XtcRegion>& regions)
{
    const int sitesCount = sites.count;
    alignas(64) std::int16_t missed[Sites::maxCount];
    std::fill_n(missed, Sites::maxCount, std::int16_t{-1});
    const int padded = (sitesCount + 63) / 64 * 64;
    for (std::uint16_t* values : sites.values)
        std::fill(values + sitesCount, values + padded, std::uint16_t{0});
    for (const XtcRegion& region : regions) {
        // The range is moved to the lowest signed number, so values below it wrap around and end above it.
        std::uint16_t shift[3];
        std::int16_t end[3];
        for (int axis = 0; axis < 3; ++axis) {
            shift[axis] = static_cast<std::uint16_t>(32768 - region.least[axis]);
            end[axis] = static_cast<std::int16_t>(region.greatest[axis] + shift[axis]);
        }
        for (int i = 0; i < padded; ++i) {
            const auto isOutside = [&](int axis) -> int {
                return static_cast<std::int16_t>(sites.values[axis][i] + shift[axis]) > end[axis];
            };
            missed[i] = (isOutside(0) | isOutside(1) | isOutside(2)) ? missed[i] : 0;
        }
    }
    std::fill(missed + sitesCount, missed + padded, std::int16_t{-1});

    int count = 0;
    for (int first = 0; first < sites.count; first += 64)
        for (std::uint64_t bits = zeroBits(missed + first); bits != 0; bits &= bits - 1)
            sites.active[count++] = first + __builtin_ctzll(bits);
    sites.activeCount = count;
}

template <class Interpolation>
inline void findCorrections(Sites& sites, const RowCorrection& how, Interpolation interpolate)
{
    const std::uint8_t* const cells = how.index.cell.data();
    const double* const fractions = how.index.fraction.data();
    const double* const vertices = how.lut.vertices();
    const int size = how.lut.size();
    for (int i = 0; i < sites.activeCount; ++i) {
        const std::uint16_t x = sites.values[0][sites.active[i]];
        const std::uint16_t y = sites.values[1][sites.active[i]];
        const std::uint16_t z = sites.values[2][sites.active[i]];
        sites.corrections[i] = interpolate(
            Place{vertices + how.lut.at(cells[x], cells[y], cells[z]), size, fractions[x], fractions[y], fractions[z]});
    }
}

inline void writeSites(const Sites& sites, double sign, double rounding, std::uint16_t* out)
{
    int steps[Sites::maxCount];
    for (int i = 0; i < sites.activeCount; ++i) {
        const double correction = std::min(std::max(sign * sites.corrections[i], -65536.0), 65536.0);
        steps[i] = static_cast<int>(correction + std::copysign(rounding, correction));
    }
    for (int i = 0; i < sites.activeCount; ++i) {
        const int site = sites.active[i];
        out[2 * site] = static_cast<std::uint16_t>(std::min(std::max(sites.values[1][site] + steps[i], 0), 65535));
    }
}

/// Corrects every second site from `start` on, up to `end`.
KOVARAW_CLONES
void correctSites(const RowCorrection& how, const std::uint16_t* above, const std::uint16_t* row,
                  const std::uint16_t* below, std::uint16_t* out, int start, int end)
{
    Sites sites;
    for (int x = start; x < end; x += 2 * Sites::maxCount) {
        sites.count = std::min((end - x + 1) / 2, Sites::maxCount);
        readSites(sites, how.isFirstSite, above + x, row + x, below + x);
        findActiveSites(sites, how.index.activeRegions[how.isFirstSite ? 0 : 1]);
        if (how.isTetrahedral)
            findCorrections(sites, how, [](const Place& place) { return interpolateTetrahedral(place); });
        else
            findCorrections(sites, how, [](const Place& place) { return interpolateTrilinear(place); });
        writeSites(sites, how.isFirstSite ? -1.0 : 1.0, how.isTetrahedral ? 0.0 : 0.5, out + x);
    }
}

}

void XtcCorrection::correctRow(const std::uint16_t* above, const std::uint16_t* row, const std::uint16_t* below,
                               std::uint16_t* out, int width, int y) const
{
    const bool isFirstSite = y % 2 == 0;
    correctSites({index, isFirstSite ? luts.first : luts.second, isFirstSite, isTetrahedral}, above, row, below, out,
                 border + y % 2, width - border);
}

}

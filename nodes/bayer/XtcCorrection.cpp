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

/// Corrected sites of a row, which are every second one.
struct Sites
{
    static constexpr int maxCount = 256;

    int count;
    std::uint16_t centre[maxCount];
    std::uint16_t horizontal[maxCount]; ///< means of the neighbours
    std::uint16_t vertical[maxCount];
    double corrections[maxCount];
};

inline void readSites(Sites& sites, const std::uint16_t* above, const std::uint16_t* row, const std::uint16_t* below)
{
    for (int i = 0; i < sites.count; ++i) {
        const int x = 2 * i;
        sites.centre[i] = row[x];
        sites.horizontal[i] = static_cast<std::uint16_t>((row[x - 1] + row[x + 1] + 1) >> 1);
        sites.vertical[i] = static_cast<std::uint16_t>((above[x] + below[x] + 1) >> 1);
    }
}

template <class Interpolation>
inline void findCorrections(Sites& sites, const RowCorrection& how, Interpolation interpolate)
{
    const std::uint16_t* const x = how.isFirstSite ? sites.horizontal : sites.vertical;
    const std::uint16_t* const y = sites.centre;
    const std::uint16_t* const z = how.isFirstSite ? sites.vertical : sites.horizontal;
    const std::uint8_t* const cells = how.index.cell.data();
    const double* const fractions = how.index.fraction.data();
    const double* const vertices = how.lut.vertices();
    const int size = how.lut.size();
    const auto cellOf = [&](int site) { return how.lut.at(cells[x[site]], cells[y[site]], cells[z[site]]); };

    int active[Sites::maxCount];
    int activeCount = 0;
    for (int site = 0; site < sites.count; ++site) {
        sites.corrections[site] = 0.0;
        active[activeCount] = site;
        activeCount += how.lut.isSparse() ? how.lut.activeCells()[cellOf(site)] : 1;
    }
    for (int i = 0; i < activeCount; ++i) {
        const int site = active[i];
        sites.corrections[site] = interpolate(
            Place{vertices + cellOf(site), size, fractions[x[site]], fractions[y[site]], fractions[z[site]]});
    }
}

inline void writeSites(const Sites& sites, double sign, double rounding, std::uint16_t* out)
{
    for (int i = 0; i < sites.count; ++i) {
        const double correction = std::min(std::max(sign * sites.corrections[i], -65536.0), 65536.0);
        const int corrected = sites.centre[i] + static_cast<int>(correction + std::copysign(rounding, correction));
        out[2 * i] = static_cast<std::uint16_t>(std::min(std::max(corrected, 0), 65535));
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
        readSites(sites, above + x, row + x, below + x);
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

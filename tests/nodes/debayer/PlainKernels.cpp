/*
 * Computes debayered pictures slowly and directly, one site at a time, as a reference for the
 * tests. Each method copies the 16-bit mosaic into a Plane of int, fills the three planes of a
 * Picture and narrows them to an Image at the end. The mosaic has green where row plus column is
 * even, red in the even rows and blue in the odd ones. Apart from plainLinear and plainHighSpeed,
 * the methods settle green before red and blue, because the colours are corrected by the detail of
 * green; the order of their passes therefore matters.
 */
#include "PlainKernels.h"

#include "nodes/debayer/pqx/PqxDomains.h"
#include "nodes/debayer/qen/QenWeights.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <vector>

namespace Kova::test
{
namespace
{

struct Plane
{
    // All samples start at 0. The QEN methods rely on this, as they never write the two outer rows
    // and columns of their output.
    Plane(int height, int width) : rows(height), cols(width), samples(static_cast<std::size_t>(height * width)) {}
    explicit Plane(const Tobrik::matrix<std::uint16_t>& source) : Plane(source.rows(), source.cols())
    {
        for (int y = 0; y < rows; ++y)
            std::copy_n(source.rowAddress(y), cols, &samples[static_cast<std::size_t>(y * cols)]);
    }
    int& operator()(int y, int x) { return samples[static_cast<std::size_t>(y * cols + x)]; }
    int operator()(int y, int x) const { return samples[static_cast<std::size_t>(y * cols + x)]; }

    int rows;
    int cols;
    std::vector<int> samples;
};

struct Picture
{
    // Only the size of the mosaic is used; the three planes start at 0.
    explicit Picture(const Plane& mosaic)
        : red(mosaic.rows, mosaic.cols), green(mosaic.rows, mosaic.cols), blue(mosaic.rows, mosaic.cols)
    {}
    /// The colour that the mosaic has in a row, beside green, and the one that it lacks there.
    Plane& own(int y) { return y & 1 ? blue : red; }
    Plane& other(int y) { return y & 1 ? red : blue; }
    Image image() const
    {
        Image result(3, red.rows, red.cols, {}, Memory::StandardMemAllocator());
        int index = 0;
        for (const Plane* plane : {&red, &green, &blue}) {
            // The cast keeps the low 16 bits, so a value outside of 0 to 65535 would wrap around.
            // Each method has to limit its results before it gets here.
            for (int y = 0; y < red.rows; ++y)
                for (int x = 0; x < red.cols; ++x)
                    result.plane(index).rowAddress(y)[x] = static_cast<std::uint16_t>((*plane)(y, x));
            ++index;
        }
        return result;
    }

    Plane red;
    Plane green;
    Plane blue;
};

bool isGreen(int y, int x)
{
    return ((y + x) & 1) == 0;
}
// Halves go up: 1 and 2 give 2.
int average(int a, int b)
{
    return (a + b + 1) >> 1;
}

/// Where the directional weight comes from; `unitBits` is log2 of the number of units in the gradient sums.
struct Weight
{
    const PlainQen& settings;
    int unitBits;

    // The share of the horizontal estimate, which grows with the vertical gradient. Adding 1 keeps
    // each measure at 1 or more, so flat areas give 0.5 and not 0 / 0. With unitBits 3, sums of 0
    // and 8 become measures 1 and 2, and the share is 8 / 9.
    double ratio(int horizontal, int vertical) const
    {
        const auto cube = [&](int sum) {
            const double measure = ((sum + (1 << unitBits) / 2) >> unitBits) + 1;
            return measure * measure * measure;
        };
        return cube(vertical) / (cube(horizontal) + cube(vertical));
    }
    // The same share as an integer to be scaled down by 15 bits. Resolution 0 must not come here:
    // the callers use ratio() for it.
    int fixed(int horizontal, int vertical) const
    {
        if (settings.resolution == 15)
            return static_cast<int>(std::floor(32767 * ratio(horizontal, vertical) + 0.5));
        // Brings the largest possible sum down to `resolution` bits, so that both indices stay
        // inside the table. With bitDepth 12, unitBits 3 and resolution 6 the shift is 9, and the
        // largest sum, 8 * 4095 = 32760, becomes 63. The vertical sum selects the row of the
        // table, the horizontal one the column.
        const int shift = settings.bitDepth + unitBits - settings.resolution;
        const std::uint16_t* table = qenWeights(settings.bitDepth, settings.resolution);
        return table[((vertical >> shift) << settings.resolution) + (horizontal >> shift)];
    }
};

/// The sum of |difference| over pairs of samples two apart, along rows or along columns.
struct Gradient
{
    const Plane& plane;
    int y;
    int x;
    bool isVertical;

    // `along` is where the pair starts and `across` moves it sideways, so (0, -1) compares the two
    // direct neighbours and (0, -2) the site with the one two before it. Being two apart, both
    // samples of a pair have the same colour in a mosaic.
    int operator()(int across, int along) const
    {
        const int dy = isVertical ? along : across;
        const int dx = isVertical ? across : along;
        return std::abs(plane(y + dy, x + dx) - plane(y + dy + (isVertical ? 2 : 0), x + dx + (isVertical ? 0 : 2)));
    }
};

// Halves go up, also below zero: -3 shifted by 1 gives -1. The shift has to be at least 1.
std::int64_t roundShift(std::int64_t value, int shift)
{
    return (value + (1 << (shift - 1))) >> shift;
}
// Halves go away from zero: 3 shifted by 1 gives 2 and -3 gives -2. This is the one difference
// from roundShift, and it shows only for negative halves.
std::int64_t symmetricShift(std::int64_t value, int shift)
{
    return (value + (1 << (shift - 1)) - (value < 0 ? 1 : 0)) >> shift;
}

struct Estimates
{
    int horizontal;
    int vertical;
};

template <class Shift>
Estimates greenEstimates(const Plane& m, int y, int x, const PlainQen& settings, Shift shift)
{
    // The mean of the two greens on the line, corrected by how far the site's own colour stands
    // out from its neighbours two away. The rounding is left to the caller: plainQenHw passes
    // roundShift, plainQen3 symmetricShift.
    const auto estimate = [&](int dy, int dx) {
        const int mean = average(m(y - dy, x - dx), m(y + dy, x + dx));
        std::int64_t detail = 2 * m(y, x) - m(y - 2 * dy, x - 2 * dx) - m(y + 2 * dy, x + 2 * dx);
        // In the dark the correction fades in proportion to the mean. With darkBitsGreen 6 and a
        // mean of 16 only a quarter of the detail stays, and with a mean of 0 none. The test for 0
        // also keeps the shift functions from getting a shift of 0.
        if (settings.darkBitsGreen > 0 && mean < (1 << settings.darkBitsGreen))
            detail = shift(detail * mean, settings.darkBitsGreen);
        return static_cast<int>(
            std::clamp<std::int64_t>(shift(detail, settings.shiftGreen) + mean, 0, (1 << settings.bitDepth) - 1));
    };
    return {estimate(0, 1), estimate(1, 0)};
}

/// Calls the function for the sites that the QEN methods compute.
void forInnerSites(const Plane& m, const std::function<void(int y, int x)>& compute)
{
    // Two rows and columns are left out on each side, since the work at a site reads samples up to
    // two away. With fewer than five rows or columns nothing is computed.
    for (int y = 2; y < m.rows - 2; ++y)
        for (int x = 2; x < m.cols - 2; ++x)
            compute(y, x);
}

// The four diagonal neighbours of a red site are all blue, and those of a blue site all red.
int diagonalMean(const Plane& m, int y, int x)
{
    return (m(y - 1, x - 1) + m(y - 1, x + 1) + m(y + 1, x - 1) + m(y + 1, x + 1) + 2) >> 2;
}
int diagonalDetail(const Plane& g, int y, int x)
{
    return 4 * g(y, x) - g(y - 1, x - 1) - g(y - 1, x + 1) - g(y + 1, x - 1) - g(y + 1, x + 1);
}

}

Image plainQenHw(const Image& mosaic, const PlainQen& settings)
{
    // Green is finished in a pass of its own, because the second pass reads green on all sides of
    // a site, also below and to the right.
    const Plane m(mosaic.plane(0));
    Picture out(m);
    const int maximum = (1 << settings.bitDepth) - 1;
    const auto limited = [&](std::int64_t value) {
        return static_cast<int>(std::clamp<std::int64_t>(value, 0, maximum));
    };

    forInnerSites(m, [&](int y, int x) {
        if (isGreen(y, x)) {
            out.green(y, x) = m(y, x);
            return;
        }
        const auto sum = [&](bool isVertical) {
            const Gradient d{m, y, x, isVertical};
            // The weights add up to 8 units, which is why Weight gets 3 as its unitBits. A change
            // to one needs the other.
            return 2 * d(0, -1) + d(-1, -2) + d(-1, 0) + d(1, -2) + d(1, 0) + d(-2, -1) + d(2, -1);
        };
        const Estimates green = greenEstimates(m, y, x, settings, roundShift);
        const Weight weight{settings, 3};
        // The result lies between two estimates that are already limited, so it is not limited
        // again. With a weight of 32767 and a range of 65535, the product plus 16384 is
        // 2147401729, which still fits an int.
        const int range = green.horizontal - green.vertical;
        // The floating-point form cuts off the fraction, the integer form rounds. For estimates of
        // 11 across and 10 down with equal gradients, the first gives 10 and the second, with
        // weight 16384, gives 11.
        out.green(y, x) = settings.resolution == 0
                              ? static_cast<int>(green.vertical + weight.ratio(sum(false), sum(true)) * range)
                              : ((weight.fixed(sum(false), sum(true)) * range + 16384) >> 15) + green.vertical;
    });
    // Green is still 0 in the two outer rows and columns, and the sites next to them read it, so
    // their colours depend on that frame of zeros.
    const Plane& g = out.green;
    forInnerSites(m, [&](int y, int x) {
        if (isGreen(y, x)) {
            // The row of a green site holds one colour to its left and right, the rows above and
            // below hold the other. Each is therefore corrected by the detail of green in its own
            // direction.
            const int horizontal = 2 * g(y, x) - g(y, x - 1) - g(y, x + 1);
            const int vertical = 2 * g(y, x) - g(y - 1, x) - g(y + 1, x);
            out.own(y)(y, x) =
                limited(average(m(y, x - 1), m(y, x + 1)) + roundShift(horizontal, settings.shiftAtGreen));
            out.other(y)(y, x) =
                limited(average(m(y - 1, x), m(y + 1, x)) + roundShift(vertical, settings.shiftAtGreen));
        } else {
            out.own(y)(y, x) = m(y, x);
            // In an odd row the site is blue and lacks red, hence the choice of the shift by row.
            out.other(y)(y, x) =
                limited(diagonalMean(m, y, x) +
                        roundShift(diagonalDetail(g, y, x), y & 1 ? settings.shiftRedAtBlue : settings.shiftBlueAtRed));
        }
    });
    return out.image();
}

Image plainQen3(const Image& mosaic, const PlainQen& settings)
{
    // Three passes that build on each other: green at the red and blue sites, then the opposite
    // colour at those sites, then both colours at the green sites. The last pass reads the results
    // of both others.
    const Plane m(mosaic.plane(0));
    Picture out(m);
    const int maximum = (1 << settings.bitDepth) - 1;
    const auto limited = [&](std::int64_t value) {
        return static_cast<int>(std::clamp<std::int64_t>(value, 0, maximum));
    };
    const auto blend = [&](const Estimates& e, int weight) {
        return limited(symmetricShift(std::int64_t{weight} * (e.horizontal - e.vertical), 15) + e.vertical);
    };

    forInnerSites(m, [&](int y, int x) {
        if (isGreen(y, x)) {
            out.green(y, x) = m(y, x);
            return;
        }
        const auto sum = [&](bool isVertical) {
            const Gradient d{m, y, x, isVertical};
            // One extra count of the centre pair beside the fifteen in the loop makes 16 units, to
            // match the 4 unitBits below.
            int result = d(0, -1);
            for (int across = -2; across <= 2; ++across)
                result += d(across, -2) + d(across, 0) + d(across, -1);
            return result;
        };
        const Estimates green = greenEstimates(m, y, x, settings, symmetricShift);
        const Weight weight{settings, 4};
        // Adding 0.5 makes the floating-point form round to the nearest value here, unlike in
        // plainQenHw.
        out.green(y, x) =
            settings.resolution == 0
                ? limited(static_cast<int>(
                      green.vertical + weight.ratio(sum(false), sum(true)) * (green.horizontal - green.vertical) + 0.5))
                : blend(green, weight.fixed(sum(false), sum(true)));
    });
    const Plane& g = out.green;
    forInnerSites(m, [&](int y, int x) {
        if (isGreen(y, x))
            return;
        out.own(y)(y, x) = m(y, x);
        out.other(y)(y, x) =
            limited(symmetricShift(diagonalDetail(g, y, x), y & 1 ? settings.shiftRedAtBlue : settings.shiftBlueAtRed) +
                    diagonalMean(m, y, x));
    });
    // The direct neighbours of a green site are red or blue sites, which have both colours by now.
    // This pass writes green sites only, so it never reads a value of its own and the order of the
    // sites does not matter.
    forInnerSites(m, [&](int y, int x) {
        if (!isGreen(y, x))
            return;
        const auto sum = [&](bool isVertical) {
            // Green is complete, so the gradients come from it and no longer from the mosaic.
            // Their weights add up to 4 units, hence unitBits 2.
            const Gradient d{g, y, x, isVertical};
            return d(-1, -1) + 2 * d(0, -1) + d(1, -1);
        };
        const Weight weight{settings, 2};
        const int horizontal = sum(false);
        const int vertical = sum(true);
        for (Plane* color : {&out.red, &out.blue}) {
            const auto estimate = [&](int dy, int dx) {
                const int mean = average((*color)(y - dy, x - dx), (*color)(y + dy, x + dx));
                std::int64_t detail = 2 * g(y, x) - g(y - dy, x - dx) - g(y + dy, x + dx);
                // Here the mean is that of the colour being filled, so red may be damped at a site
                // where blue is not.
                if (settings.darkBitsRedBlue > 0 && mean < (1 << settings.darkBitsRedBlue))
                    detail = symmetricShift(detail * mean, settings.darkBitsRedBlue);
                return limited(mean + symmetricShift(detail, settings.shiftAtGreen));
            };
            // With resolution 0 the fraction is cut off, without the 0.5 that green gets: 10 and
            // 11 at equal weights give 10.
            const Estimates e{estimate(0, 1), estimate(1, 0)};
            (*color)(y, x) = settings.resolution == 0
                                 ? limited(static_cast<int>(e.vertical + weight.ratio(horizontal, vertical) *
                                                                             (e.horizontal - e.vertical)))
                                 : blend(e, weight.fixed(horizontal, vertical));
        }
    });
    return out.image();
}

namespace
{

/// Green of the methods that choose a direction by activity sums, given what to do at an inner site.
void fillGreen(const Plane& m, Plane& g, const std::function<int(int y, int x)>& innerGreen)
{
    // Copies the whole mosaic, so a red or blue site holds its own colour until its turn comes.
    // plainNearestRel can look at the plane in this half-filled state.
    g = m;
    for (int y = 0; y < m.rows; ++y)
        for (int x = 0; x < m.cols; ++x) {
            if (isGreen(y, x))
                continue;
            // The first and last two rows only average along the row, and at the ends of a row
            // they copy the one neighbour there is. They are tested before the columns, so the
            // corners belong to them.
            if (y < 2 || y >= m.rows - 2)
                g(y, x) = x == 0 ? m(y, 1) : x == m.cols - 1 ? m(y, x - 1) : average(m(y, x - 1), m(y, x + 1));
            else if (x < 2 || x >= m.cols - 2)
                g(y, x) = average(m(y - 1, x), m(y + 1, x));
        }
    forInnerSites(m, [&](int y, int x) {
        if (!isGreen(y, x))
            g(y, x) = innerGreen(y, x);
    });
}

using ColorEstimate = std::function<int(int colorA, int colorB, int greenA, int greenB, int green)>;

/// Red and blue: along the rows that hold the colour, then from row to row.
void fillColors(const Plane& m, Picture& out, const ColorEstimate& estimate)
{
    const Plane& g = out.green;
    // Puts the known samples in place. The values at other sites are leftovers of the mosaic,
    // which the loops below overwrite.
    out.red = out.blue = m;
    for (int y = 0; y < m.rows; ++y) {
        Plane& color = out.own(y);
        // Starting at the row's parity visits just its green sites, after which the row has its
        // own colour everywhere.
        for (int x = y & 1; x < m.cols; x += 2)
            color(y, x) = x == 0 ? color(y, 1)
                          : x == m.cols - 1
                              ? color(y, x - 1)
                              : estimate(color(y, x - 1), color(y, x + 1), g(y, x - 1), g(y, x + 1), g(y, x));
    }
    // Has to follow the first loop: the other colour of a row is the own colour of the rows above
    // and below, which must be complete by now.
    for (int x = 0; x < m.cols; ++x) {
        for (int y = 1; y < m.rows - 1; ++y) {
            Plane& color = out.other(y);
            color(y, x) = estimate(color(y - 1, x), color(y + 1, x), g(y - 1, x), g(y + 1, x), g(y, x));
        }
        // Red fills row 0 and blue the last row, so each lacks a neighbour for the other colour
        // and copies it from the next row inwards. This takes for granted an even number of rows.
        out.blue(0, x) = out.blue(1, x);
        out.red(m.rows - 1, x) = out.red(m.rows - 2, x);
    }
}

int activity(const Plane& m, int y, int x, bool isVertical)
{
    const Gradient d{m, y, x, isVertical};
    return 2 * d(0, -1) + d(-1, -2) + d(-1, 0) + d(1, -2) + d(1, 0);
}

}

Image plainZarn1(const Image& mosaic, int threshold)
{
    const Plane m(mosaic.plane(0));
    Picture out(m);
    fillGreen(m, out.green, [&](int y, int x) {
        const int horizontal = activity(m, y, x, false);
        const int vertical = activity(m, y, x, true);
        // The direction with less activity wins, but only if the two differ by at least the
        // threshold; otherwise all four neighbours count. With a threshold of 0 a tie goes to the
        // column.
        if (std::abs(horizontal - vertical) >= threshold)
            return horizontal >= vertical ? average(m(y - 1, x), m(y + 1, x)) : average(m(y, x - 1), m(y, x + 1));
        return (m(y - 1, x) + m(y + 1, x) + m(y, x - 1) + m(y, x + 1) + 2) / 4;
    });
    fillColors(m, out, [](int colorA, int colorB, int greenA, int greenB, int green) {
        const std::int64_t detail = green - (greenA + greenB + 1) / 2;
        // The change grows with the colour, so black stays black, and shrinks as green gets
        // brighter. With colours and outer greens of 32768 and a centre green of 32928, the detail
        // is 160 and the change 160 * 2^17 * 2^16 / 2^37 = 10. The product needs 64 bits.
        const std::int64_t change = (detail * (196608 - greenA - greenB) * (colorA + colorB)) >> 37;
        return static_cast<int>(std::clamp<std::int64_t>(change + (colorA + colorB + 1) / 2, 0, 65535));
    });
    return out.image();
}

Image plainNearestRel(const Image& mosaic, int threshold, int limit, bool readsOwnGreens)
{
    const Plane m(mosaic.plane(0));
    Picture out(m);
    // When it refers to the output, `c` changes during the scan. The sites to the left and above
    // already hold green, the site itself still its own colour, and those to the right and below
    // too unless they lie in the border. The result depends on this order.
    const Plane& c = readsOwnGreens ? out.green : m;
    fillGreen(m, out.green, [&](int y, int x) {
        const int horizontal = activity(m, y, x, false) + std::abs(c(y, x - 2) - 2 * c(y, x) + c(y, x + 2));
        const int vertical = activity(m, y, x, true) + std::abs(c(y - 2, x) - 2 * c(y, x) + c(y + 2, x));
        // One busy direction is enough to choose a line; a tie takes the column. The limit applies
        // to this case alone, not to the mean of four.
        if (horizontal >= threshold || vertical >= threshold)
            return std::min(
                horizontal < vertical ? average(m(y, x - 1), m(y, x + 1)) : average(m(y - 1, x), m(y + 1, x)), limit);
        return (m(y - 1, x) + m(y + 1, x) + m(y, x - 1) + m(y, x + 1) + 2) / 4;
    });
    fillColors(m, out, [=](int colorA, int colorB, int greenA, int greenB, int green) {
        // Scales the colour on the side whose green is closer, B on a tie, and averages it with
        // the plain mean. For colours 50 and 80, outer greens 99 and 399 and a centre of 199, side
        // A gives 200 * 50 / 100 = 100, and the result is (65 + 100) / 2 = 82. The + 1 avoids a
        // division by zero.
        const bool isANearer = std::abs(greenA - green) < std::abs(greenB - green);
        const std::int64_t color = isANearer ? colorA : colorB;
        const std::int64_t ratio = (green + 1) * color / ((isANearer ? greenA : greenB) + 1);
        return static_cast<int>(std::min<std::int64_t>(((colorA + colorB) / 2 + ratio) / 2, limit));
    });
    return out.image();
}

Image plainLinear(const Image& mosaic)
{
    // With a border of one sample no site needs special care, but every index into `m` is one
    // higher than in the output. isGreen gets output coordinates. All divisions here cut off the
    // fraction.
    const Plane m(withMirroredBorder(mosaic, 1).plane(0));
    Picture out(Plane(mosaic.plane(0)));
    for (int y = 0; y < mosaic.rows(); ++y)
        for (int x = 0; x < mosaic.cols(); ++x) {
            const int centre = m(y + 1, x + 1);
            const int beside = m(y + 1, x) + m(y + 1, x + 2);
            const int above = m(y, x + 1) + m(y + 2, x + 1);
            const int diagonal = m(y, x) + m(y, x + 2) + m(y + 2, x) + m(y + 2, x + 2);
            out.green(y, x) = isGreen(y, x) ? centre : (beside + above) / 4;
            out.own(y)(y, x) = isGreen(y, x) ? beside / 2 : centre;
            out.other(y)(y, x) = isGreen(y, x) ? above / 2 : diagonal / 4;
        }
    return out.image();
}

namespace
{

/// One picture on its way through the PQX method. Green estimates wait in the places of red and blue at green sites.
class PlainPqx
{
public:
    PlainPqx(const Plane& mosaic, int threshold)
        : m_threshold(threshold), m_rows(mosaic.rows), m_cols(mosaic.cols), m_out(mosaic),
          m_horizontal(m_rows + 4, m_cols + 4), m_vertical(m_horizontal), m_direction(mosaic)
    {
        // The whole computation runs on values from the forward table; run() takes them back at
        // the end.
        for (int y = 0; y < m_rows; ++y)
            for (int x = 0; x < m_cols; ++x)
                (isGreen(y, x) ? m_out.green : m_out.own(y))(y, x) =
                    PqxDomains::logTables().forwardLut[static_cast<std::size_t>(mosaic(y, x))];
    }

    Image run()
    {
        // Each stage trails the one it reads from, because it needs results from the rows below
        // its own cell: decideGreen the gradients, fillGreenSites the chosen greens,
        // fillColorSites the colours at green sites. The loop goes 8 rows too far so that the last
        // stage still reaches the bottom, and forCells skips rows outside of the image.
        for (int row = 0; row < m_rows + 8; row += 2) {
            forCells(row, &PlainPqx::estimateGreen);
            forCells(row - 4, &PlainPqx::decideGreen);
            forCells(row - 6, &PlainPqx::fillGreenSites);
            forCells(row - 8, &PlainPqx::fillColorSites);
        }
        for (Plane* plane : {&m_out.red, &m_out.green, &m_out.blue})
            for (int& sample : plane->samples)
                sample = PqxDomains::logTables().backwardLut[static_cast<std::size_t>(sample)];
        return m_out.image();
    }

private:
    void forCells(int row, void (PlainPqx::*work)(int y, int x))
    {
        if (row < 0 || row >= m_rows)
            return;
        // Visits the red and the blue site of each cell. It touches row + 1 and x + 1 without a
        // check, so the image must have even sides.
        for (int x = 0; x < m_cols; x += 2) {
            (this->*work)(row, x + 1);
            (this->*work)(row + 1, x);
        }
    }

    int at(const Plane& plane, int y, int x) const
    {
        // Beyond either end the index moves by an even amount or changes its sign, so it lands on
        // the same colour: -1 becomes 1 and `size` becomes size - 4. The image needs at least 4
        // rows and columns.
        const auto inside = [](int k, int size) { return k < 0 ? -k : k >= size ? k - 4 : k; };
        return plane(inside(y, m_rows), inside(x, m_cols));
    }

    /// `a` are the wanted values on both sides, `b` those of the guide.
    static int interpolate(int a1, int a2, int b1, int centre, int b2, bool isGreen)
    {
        // If the guide rises or falls steadily, the value takes the same relative place between a1
        // and a2. A guide of 10, 15, 30 with values 100 and 200 gives 125. The strict comparison
        // also rules out b1 == b2, and so a division by zero.
        if (centre > std::min(b1, b2) && centre < std::max(b1, b2))
            return static_cast<int>(a1 + double(centre - b1) / (b2 - b1) * (a2 - a1) + 0.5);
        const int mean = (a1 + a2 + 1) >> 1;
        // At a peak or valley of the guide, half of its deviation is added to the mean. A guide of
        // 10, 50, 30 with values 100 and 200 gives 165. Dark greens get only a quarter of the
        // deviation, and none below a mean of 511.
        int value = (2 * (centre + a1 + a2) + 2 - b1 - b2) >> 2;
        if (isGreen && mean < 511)
            value = mean;
        else if (isGreen && mean < 1023)
            value = mean + ((centre - ((b1 + b2 + 1) >> 1)) >> 2);
        return std::clamp(value, 0, 65535);
    }
    int greenAlong(int y, int x, int dy, int dx)
    {
        const Plane& own = m_out.own(y);
        return interpolate(at(m_out.green, y - dy, x - dx), at(m_out.green, y + dy, x + dx),
                           at(own, y - 2 * dy, x - 2 * dx), own(y, x), at(own, y + 2 * dy, x + 2 * dx), true);
    }
    int colorAlong(const Plane& target, const Plane& guide, int y, int x, int dy, int dx) const
    {
        return interpolate(at(target, y - dy, x - dx), at(target, y + dy, x + dx), at(guide, y - dy, x - dx),
                           guide(y, x), at(guide, y + dy, x + dx), false);
    }

    // x ^ 1 is the green site of the same pair of columns: column 5 uses 4, and 4 uses 5. Red and
    // blue are free there until fillGreenSites writes them.
    int& waitingHorizontal(int y, int x) { return m_out.red(y, x ^ 1); }
    int& waitingVertical(int y, int x) { return m_out.blue(y, x ^ 1); }

    void estimateGreen(int y, int x)
    {
        const Plane& own = m_out.own(y);
        waitingHorizontal(y, x) = greenAlong(y, x, 0, 1);
        waitingVertical(y, x) = greenAlong(y, x, 1, 0);
        // A gradient is the change of colour minus green since the last site of that colour. The
        // first sites have no predecessor and compare with 0.
        const int left = x < 2 ? 0 : own(y, x - 2) - waitingHorizontal(y, x - 2);
        // A column has red or blue sites only in every second row, so the entry stored last is
        // from two rows above. It must be read before the end of this method replaces it.
        const int above = y < 2 ? 0 : m_lastVertical[static_cast<std::size_t>(x)];
        const int vertical = own(y, x) - waitingVertical(y, x);
        m_horizontal(y + 2, x + 2) = std::abs(own(y, x) - waitingHorizontal(y, x) - left);
        m_vertical(y + 2, x + 2) = std::abs(vertical - above);
        m_lastVertical[static_cast<std::size_t>(x)] = vertical;
    }

    /// Rows outside of the image count as 0.
    int gradientSum(const Plane& gradients, int y, int x) const
    {
        int sum = 0;
        // Covers the 13 red and blue sites in a square of 5 by 5: three in each even row of the
        // square, two in each odd one.
        for (int dy = -2; dy <= 2; ++dy)
            for (int dx = dy & 1 ? -1 : -2; dx <= 2; dx += 2) {
                // Columns outside are folded back by an even step. At x = 0 the site two to the
                // left becomes the site itself, which then counts twice.
                const int column = x + dx < 0 ? x + dx + 2 : x + dx >= m_cols ? x + dx - 4 : x + dx;
                sum += gradients(y + dy + 2, column + 2);
            }
        return sum;
    }
    void decideGreen(int y, int x)
    {
        const int horizontal = gradientSum(m_horizontal, y, x);
        const int vertical = gradientSum(m_vertical, y, x);
        const int greenH = waitingHorizontal(y, x);
        const int greenV = waitingVertical(y, x);
        // 2 means that neither direction is clearly smoother. The choice is kept because
        // fillColorSites uses it again for the missing colour.
        const int direction = std::abs(vertical - horizontal) < m_threshold ? 2 : vertical >= horizontal ? 0 : 1;
        m_out.green(y, x) = direction == 2 ? average(greenH, greenV) : direction == 0 ? greenH : greenV;
        m_direction(y, x) = direction;
    }

    void fillGreenSites(int y, int x)
    {
        const int site = x ^ 1;
        // Overwrites the waiting green estimates of this pair, so decideGreen must be done with
        // the row.
        m_out.own(y)(y, site) = colorAlong(m_out.own(y), m_out.green, y, site, 0, 1);
        m_out.other(y)(y, site) = colorAlong(m_out.other(y), m_out.green, y, site, 1, 0);
    }
    void fillColorSites(int y, int x)
    {
        // The guide is the site's own colour, not green. It is known at the neighbouring green
        // sites only after fillGreenSites.
        const int horizontal = colorAlong(m_out.other(y), m_out.own(y), y, x, 0, 1);
        const int vertical = colorAlong(m_out.other(y), m_out.own(y), y, x, 1, 0);
        const int direction = m_direction(y, x);
        m_out.other(y)(y, x) = direction == 2 ? average(horizontal, vertical) : direction == 0 ? horizontal : vertical;
    }

    int m_threshold;
    int m_rows;
    int m_cols;
    Picture m_out;
    Plane m_horizontal; ///< gradients, with two more rows and columns on each side
    Plane m_vertical;
    Plane m_direction;
    // Its size comes from m_cols, and members are initialised in the order of declaration, so it
    // has to stay below it.
    std::vector<int> m_lastVertical = std::vector<int>(static_cast<std::size_t>(m_cols));
};

}

Image plainPqxMix(const Image& mosaic, int threshold)
{
    return PlainPqx(Plane(mosaic.plane(0)), threshold).run();
}

Image plainLaplacian(const Image& mosaic, int threshold)
{
    const Plane m(mosaic.plane(0));
    Picture out(m);
    fillGreen(m, out.green, [&](int y, int x) {
        const int horizontal = std::abs(m(y, x - 2) + m(y, x + 2) - 2 * m(y, x));
        const int vertical = std::abs(m(y - 2, x) + m(y + 2, x) - 2 * m(y, x));
        // The mean of four needs both second differences under the threshold; otherwise the
        // smaller one decides, and a tie takes the column.
        if (horizontal < threshold && vertical < threshold)
            return (m(y - 1, x) + m(y + 1, x) + m(y, x - 1) + m(y, x + 1) + 2) / 4;
        return horizontal < vertical ? average(m(y, x - 1), m(y, x + 1)) : average(m(y - 1, x), m(y + 1, x));
    });
    fillColors(m, out, [](int colorA, int colorB, int greenA, int greenB, int green) {
        // Adds half of the second difference of green, with both divisions cut off towards zero.
        // Colours 100 and 101 with greens 50, 60 and 53 give 100 + 8 = 108.
        return std::clamp((colorA + colorB) / 2 - (greenA - 2 * green + greenB) / 2, 0, 65535);
    });
    return out.image();
}

Image plainHighSpeed(const Image& mosaic, const HighSpeedFilters& filters)
{
    const Plane m(mosaic.plane(0));
    Picture out(Plane(2 * m.rows / 3, 2 * m.cols / 3));
    // Limits an index without changing its parity, and so its colour: for a size of 8, 9 becomes
    // 7, 8 becomes 6 and -1 becomes 1. The size must be even.
    const auto inside = [](int k, int size) { return std::clamp(k, k & 1, size - 2 + (k & 1)); };
    const auto filtered = [&](const HighSpeedFilters::Filter& filter, int top, int left, int spacing) {
        const int reach = (filters.taps - 2) / 2;
        std::int64_t sum = 0;
        for (int y = 0; y < filters.taps / spacing; ++y)
            for (int x = 0; x < filters.taps / spacing; ++x)
                sum += std::int64_t{filter[static_cast<std::size_t>(y)][static_cast<std::size_t>(x)]} *
                       m(inside(top + spacing * y - reach, m.rows), inside(left + spacing * x - reach, m.cols));
        // The weights of a filter add up to about 4096, so 12 bits bring the sum back to the range
        // of samples. Negative weights can push it past either end.
        return static_cast<int>(std::clamp<std::int64_t>(sum >> 12, 0, 65535));
    };
    // Red and blue move on by one of their sites after each output pixel but one in four.
    const auto position = [](int pixel, int pause) { return 2 * (pixel - (pixel + 3 - pause) / 4); };
    // Four output pixels cover six mosaic samples, after which the pattern repeats, so 4 by 4
    // filters are enough.
    const auto phase = [](int y, int x) { return static_cast<std::size_t>(y % 4 * 4 + x % 4); };
    Plane& unshifted = filters.phaseFlip() ? out.red : out.blue;
    Plane& shifted = filters.phaseFlip() ? out.blue : out.red;
    for (int y = 0; y < out.green.rows; ++y)
        for (int x = 0; x < out.green.cols; ++x) {
            out.green(y, x) = filtered(filters.green[phase(y, x)], 3 * y / 2, 3 * x / 2, 1);
            // For pixels 0 to 4, position gives 0, 0, 2, 4, 6 with pause 0 and 0, 2, 4, 4, 6 with
            // pause 2. The colour that is read depends on the taps: with 8 of them the reach is 3
            // and an even start row leads to odd, blue rows, with 6 the reach is 2 and the rows
            // stay red.
            unshifted(y, x) = filtered(filters.redBlue[phase(y, x)], position(y, 2), position(x, 0) + 1, 2);
            // Rows and columns swap their pauses here, which lie two pixels apart, so the filter
            // is taken two phases further on.
            shifted(y, x) = filtered(filters.redBlue[phase(y + 2, x + 2)], position(y, 0) + 1, position(x, 2), 2);
        }
    return out.image();
}

Image withMirroredBorder(const Image& mosaic, int border)
{
    // The edge sample is not repeated: -1 becomes 1 and `size` becomes size - 2, which keeps the
    // colours in step. The index is folded only once, so the border must be smaller than both
    // sides of the mosaic.
    const auto mirrored = [](int k, int size) { return k < 0 ? -k : k >= size ? 2 * (size - 1) - k : k; };
    Image result(1, mosaic.rows() + 2 * border, mosaic.cols() + 2 * border, {}, Memory::StandardMemAllocator());
    for (int y = 0; y < result.rows(); ++y)
        for (int x = 0; x < result.cols(); ++x)
            result.plane(0).rowAddress(y)[x] =
                mosaic.plane(0).rowAddress(mirrored(y - border, mosaic.rows()))[mirrored(x - border, mosaic.cols())];
    return result;
}

Image withoutBorder(const Image& image, int border)
{
    // Both sides shrink by twice the border: 18 rows with a border of 4 leave 10, starting at row
    // 4.
    return Image(image, Tobrik::AOI{border, image.rows() - 2 * border, border, image.cols() - 2 * border});
}

}

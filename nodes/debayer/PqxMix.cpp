/*
 * Interpolates colour from samples converted by a table, weighing a horizontal against a vertical
 * estimate at each site. PqxStripe moves rows through six stages: reading, two estimates of green,
 * gradients of colour minus green, the choice of green, colours at green sites, and the last
 * colour with the output. Earlier stages run some rows ahead, so that the rows a later one needs
 * below are complete. The share chosen for green is kept and used again for the last colour. Each
 * stripe has its own buffers.
 */
#include "nodes/debayer/PqxMix.h"

#include "foundation/TargetClones.h"
#include "nodes/debayer/PqxLogTables.h"

#include <algorithm>

namespace Kova
{
namespace
{

using Samples = std::vector<std::uint16_t>;

/// Beyond the last row or column, the cell before the last is repeated.
int pqxEdge(int index, int size)
{
    // Odd stays odd and even stays even, so the colour order of the mosaic is kept: with size 10,
    // index -1 reads 1, and 10 and 11 read 6 and 7. A size below 4 would give a negative index.
    return index < 0 ? -index : index >= size ? index - 4 : index;
}

/// The place of the centre between two neighbours of its own kind, carried over to the values on both sides. Where the
/// centre does not lie between them, it is the peak value. The choice is a mask, not a branch around the division.
int interpolate(int value1, int value2, int neighbour1, int centre, int neighbour2, int peakValue)
{
    // The sign survives the & only if both differences are negative, and the shift spreads it to a
    // mask of 0 or -1. A centre equal to a neighbour therefore counts as not between.
    const int isBetween =
        ((std::min(neighbour1, neighbour2) - centre) & (centre - std::max(neighbour1, neighbour2))) >> 31;
    const int distance = (centre - neighbour1) & isBetween;
    // If the centre is not between, this is 1 and avoids a division by zero; otherwise 1 and -1
    // cancel. Values 100 and 200, neighbours 10 and 30 and centre 15 give 5 / 20, so 125.
    const int range = ((neighbour2 - neighbour1) & isBetween) + 1 + isBetween;
    const int between = static_cast<int>(value1 + static_cast<double>(distance) / range * (value2 - value1) + 0.5);
    return (between & isBetween) | (std::min(std::max(peakValue, 0), 65535) & ~isBetween);
}

// The mean of the values plus half of the centre's excess over the mean of its neighbours: values
// 100 and 200, centre 50 and neighbours 10 and 10 give 170. The result can leave the 16-bit range;
// interpolate limits it.
int correctedMean(int value1, int value2, int neighbour1, int centre, int neighbour2)
{
    return (2 * (centre + value1 + value2) + 2 - neighbour1 - neighbour2) >> 2;
}

int greenBetween(int green1, int green2, int color1, int centre, int color2)
{
    const int mean = (green1 + green2 + 1) >> 1;
    const int slightlyCorrected = mean + ((centre - ((color1 + color2 + 1) >> 1)) >> 2);
    // The correction grows with brightness: none below 511, a quarter of the centre's excess below
    // 1023, then half of it.
    const int peakValue = mean < 511    ? mean
                          : mean < 1023 ? slightlyCorrected
                                        : correctedMean(green1, green2, color1, centre, color2);
    return interpolate(green1, green2, color1, centre, color2, peakValue);
}

int colorBetween(int color1, int color2, int guide1, int centre, int guide2)
{
    return interpolate(color1, color2, guide1, centre, guide2, correctedMean(color1, color2, guide1, centre, guide2));
}

KOVARAW_CLONES
void estimateGreen(const Window& mosaic, std::uint16_t* __restrict horizontal, std::uint16_t* __restrict vertical,
                   int sites)
{
    const Window m = mosaic;
    for (int i = 0; i < sites; ++i) {
        const int centre = m(i, 0, 0);
        horizontal[i] =
            static_cast<std::uint16_t>(greenBetween(m(i, 0, -1), m(i, 0, 1), m(i, 0, -2), centre, m(i, 0, 2)));
        vertical[i] =
            static_cast<std::uint16_t>(greenBetween(m(i, -1, 0), m(i, 1, 0), m(i, -2, 0), centre, m(i, 2, 0)));
    }
}

/// How much the difference between colour and green changes from one site to the next.
KOVARAW_CLONES
void findGradient(const std::uint16_t* color, const std::uint16_t* green, const std::uint16_t* lastColor,
                  const std::uint16_t* lastGreen, int* __restrict gradient, int sites)
{
    for (int i = 0; i < sites; ++i)
        gradient[i] = std::abs((color[i] - green[i]) - (lastColor[i] - lastGreen[i]));
}

/// Gradients at the colour sites of the last rows. Rows outside of the image count as 0.
class GradientRows
{
public:
    GradientRows(int rows, int cols) : m_rows(rows), m_samples(Site::Color, rows + 4, cols, 16) {}

    int* operator[](int y) { return m_samples[y + 2]; }
    // Has to follow the filling of row y, because sum reads one site past both ends. After the
    // last row it also clears the two rows below, which around reaches from there. At least two
    // sites are needed.
    void finish(int y)
    {
        const int sites = m_samples.sites();
        int* row = (*this)[y];
        row[-1] = row[0];
        row[sites] = row[sites - 2];
        if (y == m_rows - 1)
            for (const int outside : {m_rows, m_rows + 1})
                std::fill_n((*this)[outside] - 1, sites + 2, 0);
    }

    /// The sum around each site: the nearest three in its own row and two rows away, two in the rows next to it.
    struct Neighbourhood
    {
        const int* column[3];
        const int* beside[2];

        int sum(int i) const
        {
            const auto three = [i](const int* row) { return row[i - 1] + row[i] + row[i + 1]; };
            return three(column[0]) + three(column[1]) + three(column[2]) + beside[0][i] + beside[0][i + 1] +
                   beside[1][i] + beside[1][i + 1];
        }
    };
    Neighbourhood around(int y) const
    {
        const int row = y + 2;
        return {{m_samples[row - 2], m_samples[row], m_samples[row + 2]},
                {m_samples.beside(row - 1), m_samples.beside(row + 1)}};
    }

private:
    int m_rows;
    SiteRows<int> m_samples;
};

/// A value for each direction. The share of the horizontal one is 0, 1 or 2 halves.
int mix(int horizontalShare, int horizontal, int vertical)
{
    // The 1 rounds a half up and has no effect on a pure direction: 100 and 103 give 102 with
    // share 1, and 100 with share 2.
    return (horizontalShare * horizontal + (2 - horizontalShare) * vertical + 1) >> 1;
}

KOVARAW_CLONES
void decideGreen(const GradientRows::Neighbourhood& horizontal, const GradientRows::Neighbourhood& vertical,
                 const std::uint16_t* greenH, const std::uint16_t* greenV, int threshold,
                 std::uint16_t* __restrict green, std::uint16_t* __restrict horizontalShare, int sites)
{
    const GradientRows::Neighbourhood h = horizontal;
    const GradientRows::Neighbourhood v = vertical;
    for (int i = 0; i < sites; ++i) {
        const int horizontalSum = h.sum(i);
        const int verticalSum = v.sum(i);
        const int smoother = verticalSum >= horizontalSum ? 2 : 0;
        // Sums closer than the threshold give the mean of both estimates. A horizontal sum of 300
        // and a vertical one of 900 take the horizontal value with threshold 500, but the mean
        // with 700.
        const int share = std::abs(verticalSum - horizontalSum) < threshold ? 1 : smoother;
        green[i] = static_cast<std::uint16_t>(mix(share, greenH[i], greenV[i]));
        horizontalShare[i] = static_cast<std::uint16_t>(share);
    }
}

// Takes colours from the mosaic and their guides from green: the centre is measured, the
// neighbours are what decideGreen chose.
KOVARAW_CLONES
void interpolateAtGreen(const Window& mosaic, const Window& green, std::uint16_t* __restrict own,
                        std::uint16_t* __restrict other, int sites)
{
    const Window m = mosaic;
    const Window g = green;
    for (int i = 0; i < sites; ++i) {
        const int centre = g(i, 0, 0);
        own[i] = static_cast<std::uint16_t>(colorBetween(m(i, 0, -1), m(i, 0, 1), g(i, 0, -1), centre, g(i, 0, 1)));
        other[i] = static_cast<std::uint16_t>(colorBetween(m(i, -1, 0), m(i, 1, 0), g(i, -1, 0), centre, g(i, 1, 0)));
    }
}

/// `own` and `other` are the colours at green sites. From row to row they change places.
KOVARAW_CLONES
void interpolateAtColor(const Window& ownAtGreen, const Window& otherAtGreen, const std::uint16_t* color,
                        const std::uint16_t* horizontalShare, std::uint16_t* __restrict other, int sites)
{
    const Window own = ownAtGreen;
    const Window wanted = otherAtGreen;
    for (int i = 0; i < sites; ++i) {
        // The guide here is the row's own colour, not green. In a red row blue is looked for: left
        // and right it is in wanted, but above and below, in blue rows, it is in own.
        const int horizontal = colorBetween(wanted(i, 0, -1), wanted(i, 0, 1), own(i, 0, -1), color[i], own(i, 0, 1));
        const int vertical = colorBetween(own(i, -1, 0), own(i, 1, 0), wanted(i, -1, 0), color[i], wanted(i, 1, 0));
        other[i] = static_cast<std::uint16_t>(mix(horizontalShare[i], horizontal, vertical));
    }
}

class PqxStripe
{
public:
    explicit PqxStripe(const DebayerTask& task)
        : m_task(task), m_mosaic(task, keptRows, pqxEdge), m_greenH(siteRows(Site::Color)),
          m_greenV(siteRows(Site::Color)), m_gradientH(task.rows(), task.cols()), m_gradientV(m_gradientH),
          m_green(siteRows(Site::Color)), m_horizontalShare(siteRows(Site::Color)), m_ownAtGreen(siteRows(Site::Green)),
          m_otherAtGreen(siteRows(Site::Green)), m_sites(m_green.sites()), m_none(static_cast<std::size_t>(m_sites))
    {}

    void run(const Stripe& stripe)
    {
        // The stages with lead 6 and 2 look two rows down, those with 1 and 0 one row, so the
        // stage before has to be that far ahead.
        walkRows(stripe, m_task.rows(),
                 {{8, [&](int y) { read(y); }},
                  {6,
                   [&](int y) {
                       estimateGreen(Window(m_mosaic.color, m_mosaic.green, y), m_greenH[y], m_greenV[y], m_sites);
                   }},
                  {4, [&](int y) { fillGradients(y); }},
                  {2, [&](int y) { fillGreen(y); }},
                  {1, [&](int y) { fillGreenSites(y); }},
                  {0, [&](int y) { write(y); }}});
    }

private:
    static constexpr int keptRows = 16;

    SiteRows<std::uint16_t> siteRows(Site kind) const
    {
        return SiteRows<std::uint16_t>(kind, m_task.rows(), m_task.cols(), keptRows, pqxEdge);
    }

    static void convert(const std::array<std::uint16_t, 65536>& table, const std::uint16_t* in, std::uint16_t* out,
                        int count)
    {
        for (int i = 0; i < count; ++i)
            out[i] = table[in[i]];
    }

    void read(int y)
    {
        m_mosaic.read(y);
        // Starts at -1 and covers two more samples, since windows also read past both ends. The
        // conversion is in place, so a second one without a new reading would distort the row.
        for (SiteRows<std::uint16_t>* rows : {&m_mosaic.green, &m_mosaic.color})
            convert(m_tables.forward, (*rows)[y] - 1, (*rows)[y] - 1, m_sites + 2);
    }

    void fillGradients(int y)
    {
        const std::uint16_t* color = m_mosaic.color[y];
        const std::uint16_t* greenH = m_greenH[y];
        int* horizontal = m_gradientH[y];
        // Shifted by one, so that a site is compared with the one to its left. The first has none
        // and takes its own difference, as if the one before were 0.
        findGradient(color + 1, greenH + 1, color, greenH, horizontal + 1, m_sites - 1);
        horizontal[0] = std::abs(color[0] - greenH[0]);
        m_gradientH.finish(y);

        // The row above has the other colour, so the comparison goes two rows up; rows 0 and 1
        // compare with zeros.
        const bool isFirst = y < 2;
        findGradient(color, m_greenV[y], isFirst ? m_none.data() : m_mosaic.color[y - 2],
                     isFirst ? m_none.data() : m_greenV[y - 2], m_gradientV[y], m_sites);
        m_gradientV.finish(y);
    }

    void fillGreen(int y)
    {
        decideGreen(m_gradientH.around(y), m_gradientV.around(y), m_greenH[y], m_greenV[y], m_task.settings.threshold,
                    m_green[y], m_horizontalShare[y], m_sites);
        m_green.finish(y);
    }

    void fillGreenSites(int y)
    {
        interpolateAtGreen(Window(m_mosaic.green, m_mosaic.color, y), Window(m_mosaic.green, m_green, y),
                           m_ownAtGreen[y], m_otherAtGreen[y], m_sites);
        m_ownAtGreen.finish(y);
        m_otherAtGreen.finish(y);
    }

    void write(int y)
    {
        interpolateAtColor(Window(m_green, m_ownAtGreen, y), Window(m_green, m_otherAtGreen, y), m_mosaic.color[y],
                           m_horizontalShare[y], m_otherAtColor.data(), m_sites);
        // Converts into separate buffers, because the next row still reads the logarithmic colours
        // at this row's green sites.
        const auto linear = [&](const std::uint16_t* samples, Samples& result) {
            convert(m_tables.backward, samples, result.data(), m_sites);
            return result.data();
        };
        writeRow(m_task.output, y,
                 {{linear(m_mosaic.green[y], m_linear[0]), linear(m_green[y], m_linear[1])},
                  {linear(m_ownAtGreen[y], m_linear[2]), linear(m_mosaic.color[y], m_linear[3])},
                  {linear(m_otherAtGreen[y], m_linear[4]), linear(m_otherAtColor.data(), m_linear[5])}});
    }

    const DebayerTask& m_task;
    const PqxLogTables& m_tables = PqxLogTables::instance();
    MosaicRows m_mosaic;
    SiteRows<std::uint16_t> m_greenH; ///< estimates along the row, and along the column
    SiteRows<std::uint16_t> m_greenV;
    GradientRows m_gradientH;
    GradientRows m_gradientV;
    SiteRows<std::uint16_t> m_green;
    SiteRows<std::uint16_t> m_horizontalShare;
    SiteRows<std::uint16_t> m_ownAtGreen;
    SiteRows<std::uint16_t> m_otherAtGreen;
    // Members are initialised in the order of declaration: m_sites needs m_green, m_none needs
    // m_sites, and the buffers below copy m_none.
    int m_sites;
    Samples m_none;
    Samples m_otherAtColor = m_none;
    std::array<Samples, 6> m_linear{m_none, m_none, m_none, m_none, m_none, m_none};
};

}

StripeJob pqxMix(const DebayerTask& task)
{
    // PqxStripe keeps only a reference to the task, and the job's own copy outlives it.
    return [task](const Stripe& stripe) { PqxStripe(task).run(stripe); };
}

}

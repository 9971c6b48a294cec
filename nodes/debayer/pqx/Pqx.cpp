/*
 * Debayers a mosaic stripe by stripe with PQX variants that share one class template and differ in
 * interpolators, sample domain, guide and edge rule. Rows pass through six steps at fixed leads:
 * samples are read, green is estimated along row and column, both estimates get gradients, the
 * smoother direction is kept, red and blue are filled in at green sites, and the colour still
 * lacking at red and blue sites is found as the row is written. The steps meet only in the rows
 * that the stripe object keeps.
 */
#include "nodes/debayer/pqx/Pqx.h"

#include "foundation/TargetClones.h"
#include "nodes/debayer/pqx/GradientRows.h"
#include "nodes/debayer/pqx/PqxDomains.h"
#include "nodes/debayer/pqx/PqxInterpolators.h"

#include <array>
#include <optional>
#include <type_traits>

namespace Kova
{
namespace
{

using namespace pqx;
using Samples = std::vector<std::uint16_t>;

enum class Edges
{
    Windows,
    /// A neighbour outside of the image is replaced by the one on the other side of the site.
    Opposite
};

/// The rule of `Edges::Opposite` for neighbours two away. For those one away it is `mirrored`.
int oppositeSite(int index, int size)
{
    // With a size of 10, index -2 becomes 2 and 11 becomes 7. Moving by 4 turns a step of 2
    // outwards into one of 2 inwards, so this fits no other distance.
    return index < 0 ? index + 4 : index >= size ? index - 4 : index;
}

/// What guides red and blue at green sites.
enum class Guide
{
    FinishedGreen,
    Mosaic
};

/// Along row and column at the sites of a window, guided by the sites of the same kind two away.
template <Interpolator interpolate>
KOVARAW_CLONES void interpolateInMosaic(const Window& mosaic, std::uint16_t* __restrict horizontal,
                                        std::uint16_t* __restrict vertical, int sites)
{
    const Window m = mosaic;
    for (int i = 0; i < sites; ++i) {
        const int centre = m(i, 0, 0);
        horizontal[i] =
            static_cast<std::uint16_t>(interpolate({m(i, 0, -1), m(i, 0, 1), m(i, 0, -2), centre, m(i, 0, 2)}));
        vertical[i] =
            static_cast<std::uint16_t>(interpolate({m(i, -1, 0), m(i, 1, 0), m(i, -2, 0), centre, m(i, 2, 0)}));
    }
}

/// How much the difference between colour and green changes from one site to the next.
KOVARAW_CLONES
void findGradient(const std::uint16_t* color, const std::uint16_t* green, const std::uint16_t* lastColor,
                  const std::uint16_t* lastGreen, int* __restrict gradient, int sites)
{
    // Colour 100 over green 80, after 90 over 85, gives |20 - 5| = 15. The result is 131070 at
    // most.
    for (int i = 0; i < sites; ++i)
        gradient[i] = std::abs((color[i] - green[i]) - (lastColor[i] - lastGreen[i]));
}

/// A value for each direction. The share of the horizontal one is 0, 1 or 2 halves.
int mix(int horizontalShare, int horizontal, int vertical)
{
    // A share of 2 or 0 returns one value unchanged, as the added 1 is lost in the shift. A share
    // of 1 rounds the mean up, so 10 and 13 become 12.
    return (horizontalShare * horizontal + (2 - horizontalShare) * vertical + 1) >> 1;
}

// Compares the sums of 13 gradients per direction and takes the estimate with the smaller sum, or
// the mean of both where the sums are closer than the threshold. With 300 along the row and 500
// along the column, a threshold of 100 keeps the horizontal estimate and one of 250 mixes them.
// The share is stored because write() mixes the missing colour in the same way.
KOVARAW_CLONES
void decideGreen(const Neighbourhood& horizontal, const Neighbourhood& vertical, const std::uint16_t* greenH,
                 const std::uint16_t* greenV, int threshold, std::uint16_t* __restrict green,
                 std::uint16_t* __restrict horizontalShare, int sites)
{
    const Neighbourhood h = horizontal;
    const Neighbourhood v = vertical;
    for (int i = 0; i < sites; ++i) {
        const int horizontalSum = h.sum(i);
        const int verticalSum = v.sum(i);
        const int smoother = verticalSum >= horizontalSum ? 2 : 0;
        const int share = std::abs(verticalSum - horizontalSum) < threshold ? 1 : smoother;
        green[i] = static_cast<std::uint16_t>(mix(share, greenH[i], greenV[i]));
        horizontalShare[i] = static_cast<std::uint16_t>(share);
    }
}

template <Interpolator interpolate>
KOVARAW_CLONES void interpolateAtGreen(const Window& mosaic, const Window& green, std::uint16_t* __restrict own,
                                       std::uint16_t* __restrict other, int sites)
{
    const Window m = mosaic;
    const Window g = green;
    for (int i = 0; i < sites; ++i) {
        const int centre = g(i, 0, 0);
        own[i] = static_cast<std::uint16_t>(interpolate({m(i, 0, -1), m(i, 0, 1), g(i, 0, -1), centre, g(i, 0, 1)}));
        other[i] = static_cast<std::uint16_t>(interpolate({m(i, -1, 0), m(i, 1, 0), g(i, -1, 0), centre, g(i, 1, 0)}));
    }
}

/// `own` and `other` are the colours at green sites. From row to row they change places.
template <Interpolator interpolate>
KOVARAW_CLONES void interpolateAtColor(const Window& ownAtGreen, const Window& otherAtGreen, const std::uint16_t* color,
                                       const std::uint16_t* horizontalShare, std::uint16_t* __restrict other, int sites)
{
    const Window own = ownAtGreen;
    const Window wanted = otherAtGreen;
    for (int i = 0; i < sites; ++i) {
        const int horizontal = interpolate({wanted(i, 0, -1), wanted(i, 0, 1), own(i, 0, -1), color[i], own(i, 0, 1)});
        // One row up or down, `own` holds the wanted colour and `wanted` that of this site, so the
        // windows swap roles. The guide must have the colour of the centre.
        const int vertical = interpolate({own(i, -1, 0), own(i, 1, 0), wanted(i, -1, 0), color[i], wanted(i, 1, 0)});
        other[i] = static_cast<std::uint16_t>(mix(horizontalShare[i], horizontal, vertical));
    }
}

// Input and output may be the same row, as in read(). The table needs an entry for every value
// that occurs.
void convert(const std::uint16_t* table, const std::uint16_t* in, std::uint16_t* out, int count)
{
    for (int i = 0; i < count; ++i)
        out[i] = table[in[i]];
}

template <Interpolator greenBetween, Interpolator colorBetween, int domain, Guide guide = Guide::FinishedGreen,
          Edges edges = Edges::Windows>
class PqxStripe
{
public:
    // The closure copies the task because m_task is only a reference. Each stripe gets its own
    // object, so stripes share no rows.
    static StripeJob job(const DebayerTask& task)
    {
        return [task](const Stripe& stripe) { PqxStripe(task).run(stripe); };
    }

private:
    static constexpr EdgeRule nearEdge = edges == Edges::Windows ? windowEdge : mirrored;
    using Gradients = std::conditional_t<edges == Edges::Windows, GradientRows, ReflectedGradientRows>;

    explicit PqxStripe(const DebayerTask& task) : m_task(task)
    {
        // Neighbours two away follow another rule than those one away, and a set of rows has one
        // rule, so the colour rows are kept twice.
        if (edges == Edges::Opposite)
            m_farColor = siteRows(Site::Color, oppositeSite);
    }

    void run(const Stripe& stripe)
    {
        // Each number is the lead of a step over write(), in rows. estimateGreen() reads samples
        // and fillGreen() gradients up to two rows further down, fillGreenSites() and write()
        // reach one row down, so these leads can't move closer together. The rows in use span y -
        // 1 to y + 8, which keptRows has to cover.
        walkRows(stripe, m_task.rows(),
                 {{8, [&](int y) { read(y); }},
                  {6, [&](int y) { estimateGreen(y); }},
                  {4, [&](int y) { fillGradients(y); }},
                  {2, [&](int y) { fillGreen(y); }},
                  {1, [&](int y) { fillGreenSites(y); }},
                  {0, [&](int y) { write(y); }}});
    }

    SiteRows<std::uint16_t> siteRows(Site kind, EdgeRule rule = nearEdge) const
    {
        return SiteRows<std::uint16_t>(kind, m_task.rows(), m_task.cols(), keptRows, rule);
    }

    void read(int y)
    {
        m_mosaic.read(y);
        // The site before the first and the one after the last are converted too, as interpolation
        // at the row ends reads them.
        if constexpr (domain == PqxDomains::logarithmic)
            for (SiteRows<std::uint16_t>* rows : {&m_mosaic.green, &m_mosaic.color})
                convert(PqxDomains::logTables().forwardLut.data(), (*rows)[y] - 1, (*rows)[y] - 1, m_sites + 2);
        if constexpr (edges == Edges::Opposite)
            m_farColor->copyRow(m_mosaic.color, y);
    }

    void estimateGreen(int y)
    {
        // Later steps read these estimates only at the sites themselves, so the rows need no
        // finish().
        interpolateInMosaic<greenBetween>(Window(m_farColor ? *m_farColor : m_mosaic.color, m_mosaic.green, y),
                                          m_greenH[y], m_greenV[y], m_sites);
    }

    void fillGradients(int y)
    {
        const std::uint16_t* color = m_mosaic.color[y];
        const std::uint16_t* greenH = m_greenH[y];
        int* horizontal = m_gradientH[y];
        findGradient(color + 1, greenH + 1, color, greenH, horizontal + 1, m_sites - 1);
        horizontal[0] = std::abs(color[0] - greenH[0]);
        // Has to precede finish(), which copies the row for neighbours one away.
        if (edges == Edges::Opposite && y % 2 == 0)
            horizontal[m_sites - 1] = 0;
        m_gradientH.finish(y);

        // Rows 0 and 1 have nothing two rows above, so m_none makes their gradient |colour -
        // green|, as for site 0 of each row.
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
        const Window mosaic(m_mosaic.green, m_mosaic.color, y);
        if constexpr (guide == Guide::Mosaic)
            interpolateInMosaic<colorBetween>(mosaic, m_ownAtGreen[y], m_otherAtGreen[y], m_sites);
        else
            interpolateAtGreen<colorBetween>(mosaic, Window(m_mosaic.green, m_green, y), m_ownAtGreen[y],
                                             m_otherAtGreen[y], m_sites);
        m_ownAtGreen.finish(y);
        m_otherAtGreen.finish(y);
    }

    void write(int y)
    {
        // interpolateAtColor() reads only neighbours one away from these windows, so m_green just
        // fills the place of the sites at even distances.
        interpolateAtColor<colorBetween>(Window(m_green, m_ownAtGreen, y), Window(m_green, m_otherAtGreen, y),
                                         m_mosaic.color[y], m_horizontalShare[y], m_otherAtColor.data(), m_sites);
        // Linear rows are handed on without a copy. Others need a buffer each, as writeRow() gets
        // all six at once.
        const auto linear = [&](const std::uint16_t* samples, Samples& result) -> const std::uint16_t* {
            if (domain == PqxDomains::linear)
                return samples;
            convert(PqxDomains::logTables().backwardLut.data(), samples, result.data(), m_sites);
            return result.data();
        };
        writeRow(m_task.output, y,
                 {{linear(m_mosaic.green[y], m_linear[0]), linear(m_green[y], m_linear[1])},
                  {linear(m_ownAtGreen[y], m_linear[2]), linear(m_mosaic.color[y], m_linear[3])},
                  {linear(m_otherAtGreen[y], m_linear[4]), linear(m_otherAtColor.data(), m_linear[5])}});
    }

    // Members are initialised in this order, and it matters: siteRows() reads m_task, m_sites
    // needs m_green, and the buffers need m_sites.
    const DebayerTask& m_task;
    MosaicRows m_mosaic{m_task, keptRows, nearEdge};
    std::optional<SiteRows<std::uint16_t>> m_farColor;        ///< where neighbours two away have a rule of their own
    SiteRows<std::uint16_t> m_greenH = siteRows(Site::Color); ///< estimates along the row, and along the column
    SiteRows<std::uint16_t> m_greenV = m_greenH;
    Gradients m_gradientH{m_task.rows(), m_task.cols()};
    Gradients m_gradientV = m_gradientH;
    SiteRows<std::uint16_t> m_green = m_greenH;
    SiteRows<std::uint16_t> m_horizontalShare = m_greenH;
    SiteRows<std::uint16_t> m_ownAtGreen = siteRows(Site::Green);
    SiteRows<std::uint16_t> m_otherAtGreen = m_ownAtGreen;
    int m_sites = m_green.sites();
    // Stays all zero, as fillGradients() takes it for the rows above the image.
    Samples m_none = Samples(static_cast<std::size_t>(m_sites));
    Samples m_otherAtColor = m_none;
    std::array<Samples, 6> m_linear{m_none, m_none, m_none, m_none, m_none, m_none};
};

}

StripeJob pqx1A(const DebayerTask& task)
{
    return PqxStripe<correctedMean, correctedMean, PqxDomains::logarithmic>::job(task);
}

StripeJob pqx1B(const DebayerTask& task)
{
    return PqxStripe<correctedUnlessPeak, correctedMean, PqxDomains::logarithmic>::job(task);
}

// The corrected mean serves only where the guide is not strictly between its neighbours. Elsewhere
// a guide of 10, 15, 20 between values of 100 and 200 gives 150.
StripeJob pqxMix1A(const DebayerTask& task)
{
    return PqxStripe<inProportion<correctedMean>, inProportion<correctedMean>, PqxDomains::logarithmic>::job(task);
}

StripeJob pqxMix1B(const DebayerTask& task)
{
    return PqxStripe<inProportion<correctedByBrightness>, inProportion<correctedMean>, PqxDomains::logarithmic>::job(
        task);
}

// Where the guide peaks, red and blue are corrected by 5/12 of its bend instead of 1/4. Values of
// 100 with a guide of 80, 100, 80 give 117, where correctedMean gives 110.
StripeJob pqxMix1C(const DebayerTask& task)
{
    return PqxStripe<inProportion<correctedByBrightness>, inProportion<stronglyCorrectedMean>, PqxDomains::linear>::job(
        task);
}

// The one variant that needs m_farColor and ReflectedGradientRows. At peaks, values of 100 with a
// guide of 80, 100, 80 stop at 120, a fifth more.
StripeJob pqxSharp(const DebayerTask& task)
{
    return PqxStripe<inProportion<scaledMean>, inProportion<scaledMean>, PqxDomains::linear, Guide::FinishedGreen,
                     Edges::Opposite>::job(task);
}

// Red and blue at green sites don't depend on the direction chosen for green here. At colour sites
// they still do, through the share.
StripeJob pqxHw(const DebayerTask& task)
{
    return PqxStripe<correctedMean, correctedMean, PqxDomains::linear, Guide::Mosaic>::job(task);
}

}

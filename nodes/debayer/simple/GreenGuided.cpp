/*
 * Runs any method given as a pair of functions, one for green and one for red and blue, over a
 * stripe. Rows are read three ahead of the output; one row ahead, green is completed and then
 * guides the row's own colour at green sites; the last step adds the other colour from the rows
 * above and below and writes. Borders that are not mirrored get plain averages or copies instead
 * of the method's results.
 */
#include "nodes/debayer/simple/GreenGuided.h"

namespace Kova
{
namespace
{

int average(int a, int b)
{
    // Halves go up: 10 and 11 give 11.
    return (a + b + 1) >> 1;
}

class GreenGuidedStripe
{
public:
    GreenGuidedStripe(const DebayerTask& task, const GreenGuidedMethod& method)
        : m_task(task), m_method(method), m_mosaic(task), m_green(Site::Color, task.rows(), task.cols()),
          m_ownAtGreen(Site::Green, task.rows(), task.cols()), m_sites(m_green.sites()),
          m_otherAtGreen(static_cast<std::size_t>(m_sites)), m_otherAtColor(m_otherAtGreen)
    {}

    void run(const Stripe& stripe)
    {
        walkRows(stripe, m_task.rows(),
                 {{3, [&](int y) { read(y); }},
                  {1,
                   [&](int y) {
                       // Green comes first, since the next call reads it at the red and blue sites
                       // of the same row.
                       fillGreen(y);
                       fillOwnAtGreen(y);
                   }},
                  {0, [&](int y) { write(y); }}});
    }

private:
    // Unless the mosaic is mirrored at the borders, the two outermost rows and columns follow simpler rules.
    bool isBorderRow(int y, int width) const
    {
        return !m_task.settings.mirrorsBorder && (y < width || y >= m_task.rows() - width);
    }

    void read(int y)
    {
        m_mosaic.read(y);
        if (isBorderRow(y, 2)) {
            // Entries i and i + 1 are the greens left and right of colour site i. Border rows are
            // done while reading, so that a method which reads its own greens already finds them
            // in the rows below.
            const std::uint16_t* beside = m_mosaic.green.beside(y);
            std::uint16_t* green = m_green[y];
            for (int i = 0; i < m_sites; ++i)
                green[i] = static_cast<std::uint16_t>(average(beside[i], beside[i + 1]));
        } else if (m_method.readsOwnGreens) {
            // Red and blue stand in for green until `fillGreen` replaces them, so the method sees
            // finished greens above and raw colours below.
            m_green.copyRow(m_mosaic.color, y);
        }
    }

    void fillOutermostGreens(int y)
    {
        if (!m_task.settings.mirrorsBorder)
            for (const int i : {0, m_sites - 1})
                m_green[y][i] = static_cast<std::uint16_t>(average(m_mosaic.green[y - 1][i], m_mosaic.green[y + 1][i]));
    }

    void fillGreen(int y)
    {
        if (!isBorderRow(y, 2)) {
            // Such a method reads the end sites while it fills the row, so they must be green
            // beforehand. The call after it covers methods that write every site, ends included.
            if (m_method.readsOwnGreens)
                fillOutermostGreens(y);
            m_method.interpolateGreen(Window(m_method.readsOwnGreens ? m_green : m_mosaic.color, m_mosaic.green, y),
                                      m_green[y], m_sites, m_task.settings.threshold, m_method.limit);
            fillOutermostGreens(y);
        }
        m_green.finish(y);
    }

    void fillOwnAtGreen(int y)
    {
        const std::uint16_t* color = m_mosaic.color.beside(y);
        const std::uint16_t* green = m_green.beside(y);
        // The pointers one entry apart make the left and right neighbours play the part of the two
        // rows in `BetweenRows`.
        m_method.interpolateColor({color, color + 1, green, green + 1, m_mosaic.green[y]}, m_ownAtGreen[y], m_sites,
                                  m_method.limit);
        if (!m_task.settings.mirrorsBorder) {
            // Even rows start with a green site and odd rows end with one. It has a colour on one
            // side only, which is copied.
            const int outermost = y & 1 ? m_sites - 1 : 0;
            m_ownAtGreen[y][outermost] = m_mosaic.color[y][outermost];
        }
    }

    void write(int y)
    {
        PictureRow row{{m_mosaic.green[y], m_green[y]}, {m_ownAtGreen[y], m_mosaic.color[y]}, {}};
        if (isBorderRow(y, 1)) {
            // Nothing is interpolated here: the other colour is copied from the row before. Row 0
            // thus asks for row -1, which the row buffers have to supply.
            row.other = {m_mosaic.color[y - 1], m_ownAtGreen[y - 1]};
        } else {
            m_method.interpolateColor(
                {m_mosaic.color[y - 1], m_mosaic.color[y + 1], m_green[y - 1], m_green[y + 1], m_mosaic.green[y]},
                m_otherAtGreen.data(), m_sites, m_method.limit);
            // At red and blue sites, the neighbours above and below are green sites, whose own
            // colour `fillOwnAtGreen` has computed. Here the outer greens are measured and the
            // middle one is interpolated, the reverse of the call before.
            m_method.interpolateColor(
                {m_ownAtGreen[y - 1], m_ownAtGreen[y + 1], m_mosaic.green[y - 1], m_mosaic.green[y + 1], m_green[y]},
                m_otherAtColor.data(), m_sites, m_method.limit);
            row.other = {m_otherAtGreen.data(), m_otherAtColor.data()};
        }
        writeRow(m_task.output, y, row);
    }

    // The members are initialised in this order, and the later ones take their size from `m_green`
    // and `m_sites`.
    const DebayerTask& m_task;
    const GreenGuidedMethod& m_method;
    MosaicRows m_mosaic;
    SiteRows<std::uint16_t> m_green;
    SiteRows<std::uint16_t> m_ownAtGreen; ///< the colour of the row's other sites
    int m_sites;
    std::vector<std::uint16_t> m_otherAtGreen;
    std::vector<std::uint16_t> m_otherAtColor;
};

}

StripeJob greenGuided(const DebayerTask& task, const GreenGuidedMethod& method)
{
    // The stripe object refers to the task and method captured here and lives only for this call,
    // so each stripe has its own buffers.
    return [task, method](const Stripe& stripe) { GreenGuidedStripe(task, method).run(stripe); };
}

void greenGuidedInPlace(Image& image, int mosaicPlane, int threshold, const GreenGuidedMethod& method)
{
    DebayerSettings settings;
    settings.threshold = threshold;
    // A single stripe has read each row before it writes it.
    greenGuided({image.plane(mosaicPlane), settings, 16, 0, image}, method)({0, image.rows()});
}

}

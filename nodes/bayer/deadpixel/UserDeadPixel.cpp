/*
 * Repairs or marks the sites that a user's list names, taken from a file or from XML text.
 * `prepare` reads the list again only after a parameter has changed, and keeps it both as a
 * sequence to work through and as a set to look up. `compute` relies on both: it divides the
 * sequence among stripes and uses the set to keep listed sites out of each other's repair. Listed
 * positions are in sensor coordinates and are shifted into those of the image.
 */
#include "nodes/bayer/deadpixel/UserDeadPixel.h"

#include "nodes/bayer/deadpixel/SiteView.h"

#include <cstdlib>

namespace Kova
{
namespace
{

/// The nearest sites of the same colour, by column and row.
constexpr UserPixelMask::Site greenNeighbours[] = {{0, -2},  {0, 2}, {-2, 0}, {2, 0},
                                                   {-1, -1}, {1, 1}, {1, -1}, {-1, 1}};
constexpr UserPixelMask::Site redBlueNeighbours[] = {{0, -2},  {0, 2}, {-2, 0}, {2, 0},
                                                     {-2, -2}, {2, 2}, {2, -2}, {-2, 2}};

std::uint64_t keyOf(std::int64_t x, std::int64_t y)
{
    // Row in the upper half, column in the lower: x 3 and y 2 give 0x200000003. The cast to 32
    // bits keeps the sign of a negative x out of the row's half.
    return static_cast<std::uint64_t>(y) << 32 | static_cast<std::uint32_t>(x);
}

}

const ParameterTable<UserDeadPixel>& UserDeadPixel::parameters()
{
    using Self = UserDeadPixel;
    static const ParameterTable<Self> table{
        Parameter<Self>("deadPixelMapFilename", &Self::m_fileName, "").marks(&Self::m_fileChanged),
        Parameter<Self>("deadPixelMapXml", &Self::m_xml, "").marks(&Self::m_xmlChanged),
        {"mode", "mode", &Self::m_mode, Choices{{{"Correct", 0}, {"Mark", 1}}}, "Correct"},
    };
    return table;
}

UserPixelMask UserDeadPixel::readMask() const
{
    // The file is used if it was the last source to change or if there is no XML; with neither the
    // mask is empty.
    if (!m_fileName.empty() && (m_prefersFile || m_xml.empty()))
        return UserPixelMask::readFromFile(m_fileName);
    return m_xml.empty() ? UserPixelMask() : UserPixelMask::readFromXml(m_xml);
}

void UserDeadPixel::prepare(Frame& /*frame*/, const ImageShape& /*input*/)
{
    if (m_fileChanged || m_xmlChanged) {
        // Must be read before the flags are reset. If both sources changed, the file wins.
        m_prefersFile = m_fileChanged;
        m_fileChanged = m_xmlChanged = false;
        m_maskIsStale = true;
    }
    if (!m_maskIsStale)
        return;
    const UserPixelMask mask = readMask();
    m_sites.clear();
    m_listed.clear();
    // Duplicates are dropped while the order is kept, so no two stripes write the same site.
    for (const Site& site : mask.sites)
        if (m_listed.insert(keyOf(site.x, site.y)).second)
            m_sites.push_back(site);
    // Cleared only at the end: if reading throws, the next call tries again although the change
    // flags are already reset.
    m_maskIsStale = false;
}

void UserDeadPixel::compute(const Image& input, Image& output, Frame& frame) const
{
    if (input.isEmpty())
        return;
    const Mosaic& mosaic = input.plane(0);
    if (!output.plane(0).sharesPixelsWith(mosaic))
        copy(output, input);

    // Stripes can run in any order, even if output and input share their pixels, since a repair
    // reads no listed site and only listed sites are written.
    const Site offset = UserPixelMask::sensorOffset(mosaic.cols(), mosaic.rows());
    frame.parallel.stripes(static_cast<int>(m_sites.size()), [&](const Stripe& range) {
        for (int i = range.start; i < range.end(); ++i) {
            const Site& listed = m_sites[static_cast<std::size_t>(i)];
            // Subtracted in 64 bits, so extreme listed positions can't overflow before the range
            // check, which skips sites outside the image.
            const std::int64_t x = std::int64_t{listed.x} - offset.x;
            const std::int64_t y = std::int64_t{listed.y} - offset.y;
            if (x < 0 || y < 0 || x >= mosaic.cols() || y >= mosaic.rows())
                continue;
            const Site site{static_cast<int>(x), static_cast<int>(y)};
            output.plane(0).rowAddress(site.y)[site.x] =
                m_mode == Mode::Mark ? markedSample : repaired(mosaic, site, offset);
        }
    });
}

/// That one of the sound neighbours which is nearest to their mean.
std::uint16_t UserDeadPixel::repaired(const Mosaic& mosaic, Site site, Site offset) const
{
    // Green where column and row are both even or both odd: (3, 5) is green, (3, 4) isn't.
    const bool isGreen = site.x % 2 == site.y % 2;
    int values[8];
    int count = 0;
    int sum = 0;
    for (const Site& step : isGreen ? greenNeighbours : redBlueNeighbours) {
        const int x = site.x + step.x;
        const int y = site.y + step.y;
        // The offset is added back because the set holds sensor coordinates.
        if (x < 0 || y < 0 || x >= mosaic.cols() || y >= mosaic.rows() ||
            m_listed.count(keyOf(std::int64_t{x} + offset.x, std::int64_t{y} + offset.y)))
            continue;
        sum += values[count++] = mosaic.rowAddress(y)[x];
    }
    int best = markedSample;
    // Without a usable neighbour the loop doesn't run, which avoids dividing by 0 and leaves the
    // mark. For 100, 110 and 300 the mean is 170, and 110 is chosen as the nearest; the earlier
    // one wins a tie.
    for (int i = 0, smallest = 65536; i < count; ++i) {
        const int difference = std::abs(sum / count - values[i]);
        if (difference < smallest) {
            smallest = difference;
            best = values[i];
        }
    }
    return static_cast<std::uint16_t>(best);
}

}

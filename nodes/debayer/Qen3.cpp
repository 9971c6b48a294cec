/*
 * Interpolates a stripe in three steps: green at red and blue sites, then the colour those sites
 * lack, then red and blue at green sites. The first and last blend a horizontal and a vertical
 * estimate by how much the picture varies each way. Each step reads rows of the ones before it, so
 * walkRows runs them staggered by their leads. The row buffers belong to one call of
 * debayerStripe, and stripes share just the task and settings, which they only read. The type that
 * a weight object returns selects the blend.
 */
#include "nodes/debayer/Qen.h"

#include "foundation/TargetClones.h"

namespace Kova
{
namespace
{

// Two to this power is the number of differences in each green sum, 16, with the doubled centre
// pair counted twice.
constexpr int greenUnitBits = 4;
// Likewise 4 = 1 + 2 + 1 for the sums at green sites.
constexpr int colourUnitBits = 2;

// Weight 1 takes the horizontal estimate, 0 the vertical one. The cast drops the fraction, so the
// last argument decides: weight 0.25 between 103 and 100 is 100.75, which gives 101 with 0.5 and
// 100 with 0.0.
int blend(double weight, int horizontal, int vertical, double rounding)
{
    return static_cast<int>(vertical + weight * (horizontal - vertical) + rounding);
}
// Here the weight counts in units of 1/32768, and halves move away from the vertical estimate:
// 16384 turns 101 and 100 into 101, but 99 and 100 into 99. The unnamed parameter lets both
// overloads take the same call.
int blend(int weight, int horizontal, int vertical, double /*rounding*/)
{
    return roundShift<Halves::AwayFromZero>(weight * (horizontal - vertical), 15) + vertical;
}

// Samples two columns apart have the same colour, so the contrast between colours does not count
// as activity.
int rowDifferences(const Window& m, int i, int dy)
{
    return difference(m, i, dy, -2, dy, 0) + difference(m, i, dy, 0, dy, 2) + difference(m, i, dy, -1, dy, 1);
}
int columnDifferences(const Window& m, int i, int dx)
{
    return difference(m, i, -2, dx, 0, dx) + difference(m, i, 0, dx, 2, dx) + difference(m, i, -1, dx, 1, dx);
}

template <class Weight>
KOVARAW_CLONES void interpolateGreen(const Window& mosaic, std::uint16_t* __restrict green, int sites, int maximum,
                                     int shift, const DarkArea& darkness, const Weight& weight)
{
    const Window m = mosaic;
    const DarkArea darkArea = darkness;
    for (int i = 0; i < sites; ++i) {
        const int horizontal = estimateGreen<Halves::AwayFromZero>(m(i, 0, 0), m(i, 0, -1), m(i, 0, 1), m(i, 0, -2),
                                                                   m(i, 0, 2), darkArea, shift, maximum);
        const int vertical = estimateGreen<Halves::AwayFromZero>(m(i, 0, 0), m(i, -1, 0), m(i, 1, 0), m(i, -2, 0),
                                                                 m(i, 2, 0), darkArea, shift, maximum);
        // The middle row already contains the last pair, the nearest greens, which thus counts
        // double.
        const int horizontalSum = rowDifferences(m, i, -2) + rowDifferences(m, i, -1) + rowDifferences(m, i, 0) +
                                  rowDifferences(m, i, 1) + rowDifferences(m, i, 2) + difference(m, i, 0, -1, 0, 1);
        const int verticalSum = columnDifferences(m, i, -2) + columnDifferences(m, i, -1) + columnDifferences(m, i, 0) +
                                columnDifferences(m, i, 1) + columnDifferences(m, i, 2) + difference(m, i, -1, 0, 1, 0);
        green[i] = static_cast<std::uint16_t>(
            limited(blend(weight(horizontalSum, verticalSum), horizontal, vertical, 0.5), maximum));
    }
}

/// Red and blue at green sites, by a direction of their own. `sides` is the colour of the neighbours in the row.
template <class Weight>
KOVARAW_CLONES void interpolateAtGreen(const Window& green, const Window& mosaic, const Window& interpolated,
                                       std::uint16_t* __restrict own, std::uint16_t* __restrict other, int sites,
                                       int maximum, int shift, const DarkArea& darkness, const Weight& weight)
{
    const Window g = green;
    const Window m = mosaic;
    const Window o = interpolated;
    const DarkArea darkArea = darkness;
    // Neighbours 100 and 103 have the mean 102. Outside of dark areas and with shift 2, detail 20
    // adds (20 + 2) >> 2 = 5, and detail -10 adds (-10 + 2 - 1) >> 2 = -3.
    const auto estimate = [&](int neighbour1, int neighbour2, int detail) {
        const int mean = (neighbour1 + neighbour2 + 1) >> 1;
        return limited(mean +
                           roundShift<Halves::AwayFromZero>(darkArea.weaken<Halves::AwayFromZero>(detail, mean), shift),
                       maximum);
    };
    for (int i = 0; i < sites; ++i) {
        // The diagonal greens are measured, the four nearest ones interpolated, so the green rows
        // above and below must be finished by now.
        const int horizontalSum =
            difference(g, i, -1, -1, -1, 1) + 2 * difference(g, i, 0, -1, 0, 1) + difference(g, i, 1, -1, 1, 1);
        const int verticalSum =
            difference(g, i, -1, -1, 1, -1) + 2 * difference(g, i, -1, 0, 1, 0) + difference(g, i, -1, 1, 1, 1);
        // One weight serves both colours, so they follow the same direction.
        const auto w = weight(horizontalSum, verticalSum);
        // Twice the difference between this green and the mean of its neighbours: a shift of 1
        // adds all of it, 2 adds half.
        const int horizontal = 2 * g(i, 0, 0) - g(i, 0, -1) - g(i, 0, 1);
        const int vertical = 2 * g(i, 0, 0) - g(i, -1, 0) - g(i, 1, 0);
        // Above and below, the mosaic holds the other colour, and this row's own colour has been interpolated.
        own[i] = static_cast<std::uint16_t>(limited(
            blend(w, estimate(m(i, 0, -1), m(i, 0, 1), horizontal), estimate(o(i, -1, 0), o(i, 1, 0), vertical), 0.0),
            maximum));
        // For the other colour the sources change places: left and right are interpolated, above
        // and below come from the mosaic.
        other[i] = static_cast<std::uint16_t>(limited(
            blend(w, estimate(o(i, 0, -1), o(i, 0, 1), horizontal), estimate(m(i, -1, 0), m(i, 1, 0), vertical), 0.0),
            maximum));
    }
}

template <class GreenWeight, class ColourWeight>
void debayerStripe(const DebayerTask& task, const QenSettings& settings, const Stripe& stripe,
                   const GreenWeight& greenWeight, const ColourWeight& colourWeight)
{
    const int maximum = task.maximum();
    const DarkArea greenDarkArea(settings.darkAreaGreenBits);
    const DarkArea colourDarkArea(settings.darkAreaRedBlueBits);
    MosaicRows mosaic(task);
    SiteRows<std::uint16_t> green(Site::Colour, task.rows(), task.cols());
    // Needs several rows, because write also reads those above and below its own.
    SiteRows<std::uint16_t> otherAtColour(Site::Colour, task.rows(), task.cols());
    const int sites = green.sites();
    std::vector<std::uint16_t> own(static_cast<std::size_t>(sites));
    std::vector<std::uint16_t> other(own);

    const auto fillGreen = [&](int y) {
        interpolateGreen(Window(mosaic.colour, mosaic.green, y), green[y], sites, maximum, settings.highPassGreenShift,
                         greenDarkArea, greenWeight);
        // Without the extra site at both ends, windows at the first and last sites would read
        // leftover samples.
        green.finish(y);
    };
    const auto fillOther = [&](int y) {
        // Odd rows hold blue, so red is what their colour sites lack.
        interpolateAtColour<Halves::AwayFromZero>(
            Window(mosaic.colour, mosaic.green, y), Window(green, mosaic.green, y), otherAtColour[y], sites, maximum,
            y & 1 ? settings.highPassRedAtBlueShift : settings.highPassBlueAtRedShift);
        otherAtColour.finish(y);
    };
    const auto write = [&](int y) {
        interpolateAtGreen(Window(mosaic.green, green, y), Window(mosaic.green, mosaic.colour, y),
                           Window(mosaic.green, otherAtColour, y), own.data(), other.data(), sites, maximum,
                           settings.highPassAtGreenShift, colourDarkArea, colourWeight);
        // Each pair gives the samples at green sites, then those at colour sites: for green, the
        // row's own colour and the other one.
        writeRow(task.output, y,
                 {{mosaic.green[y], green[y]}, {own.data(), mosaic.colour[y]}, {other.data(), otherAtColour[y]}});
    };
    // Each lead is that of the reading step plus its reach: 1 for write, 1 + 1 for fillOther, 2 +
    // 2 for fillGreen. In the pass for row 10, mosaic row 14 is read, green row 12 and the other
    // colour of row 11 are filled, then row 10 is written.
    walkRows(stripe, task.rows(), {{4, [&](int y) { mosaic.read(y); }}, {2, fillGreen}, {1, fillOther}, {0, write}});
}

}

StripeJob qen3(const DebayerTask& task)
{
    const int bitDepth = task.settings.bitDepth;
    QenSettings settings = task.settings.qen3;
    // Every negative resolution becomes 0, which selects QenRatio below.
    settings.resolution = std::max(settings.resolution, 0);
    // Checked here so that bad settings throw before a stripe runs.
    checkQen(bitDepth, settings);
    if (settings.resolution == 0)
        return [=](const Stripe& stripe) {
            debayerStripe(task, settings, stripe, QenRatio<greenUnitBits>(), QenRatio<colourUnitBits>());
        };
    return [=](const Stripe& stripe) {
        debayerStripe(task, settings, stripe, QenFixedRatio<greenUnitBits>(bitDepth, settings.resolution),
                      QenFixedRatio<colourUnitBits>(bitDepth, settings.resolution));
    };
}

}

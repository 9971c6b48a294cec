/*
 * Interpolates a stripe in two steps: green at red and blue sites, blended from a horizontal and a
 * vertical estimate, then red and blue together with the output. At green sites these come from
 * the two mosaic neighbours of the wanted colour, corrected by green detail, without weighing
 * directions. The dark area applies to green only. Settings are completed and checked once, when
 * the job is made.
 */
#include "nodes/debayer/Qen.h"

#include "foundation/TargetClones.h"

namespace Kova
{
namespace
{

// Two to this power is the number of differences in each sum, 8: the centre pair, counted twice,
// and six more.
constexpr int unitBits = 3;

// The cast drops the fraction: weight 0.5 between 101 and 100 gives 100, where the integer blend
// gives 101.
int blend(double weight, int horizontal, int vertical)
{
    return static_cast<int>(vertical + weight * (horizontal - vertical));
}
// The weight counts in units of 1/32768 and 16384 is half of one, so halves go up: weight 16384
// between 99 and 100 gives 0 + 100.
int blend(int weight, int horizontal, int vertical)
{
    return ((weight * (horizontal - vertical) + 16384) >> 15) + vertical;
}

template <class Weight>
KOVARAW_CLONES void interpolateGreen(const Window& mosaic, std::uint16_t* __restrict green, int sites, int maximum,
                                     int shift, const DarkArea& darkness, const Weight& weight)
{
    const Window m = mosaic;
    const DarkArea darkArea = darkness;
    for (int i = 0; i < sites; ++i) {
        const int horizontal = estimateGreen<Halves::Up>(m(i, 0, 0), m(i, 0, -1), m(i, 0, 1), m(i, 0, -2), m(i, 0, 2),
                                                         darkArea, shift, maximum);
        const int vertical = estimateGreen<Halves::Up>(m(i, 0, 0), m(i, -1, 0), m(i, 1, 0), m(i, -2, 0), m(i, 2, 0),
                                                       darkArea, shift, maximum);
        // Every sample here is green, as its row and column offsets add up to an odd number. The
        // vertical sum is the same pattern with rows and columns exchanged.
        const int horizontalSum = 2 * difference(m, i, 0, -1, 0, 1) + difference(m, i, -1, -2, -1, 0) +
                                  difference(m, i, -1, 0, -1, 2) + difference(m, i, 1, -2, 1, 0) +
                                  difference(m, i, 1, 0, 1, 2) + difference(m, i, -2, -1, -2, 1) +
                                  difference(m, i, 2, -1, 2, 1);
        const int verticalSum = 2 * difference(m, i, -1, 0, 1, 0) + difference(m, i, -2, -1, 0, -1) +
                                difference(m, i, 0, -1, 2, -1) + difference(m, i, -2, 1, 0, 1) +
                                difference(m, i, 0, 1, 2, 1) + difference(m, i, -1, -2, 1, -2) +
                                difference(m, i, -1, 2, 1, 2);
        // Both estimates are already limited, and a weight between 0 and 1 can't lead outside of
        // them, so the blend needs no limit of its own.
        green[i] = static_cast<std::uint16_t>(blend(weight(horizontalSum, verticalSum), horizontal, vertical));
    }
}

// The row's own colour lies left and right, the other one above and below, so each has a single
// direction to come from. Green must be finished in the rows above and below.
KOVARAW_CLONES
void interpolateAtGreen(const Window& mosaic, const Window& green, std::uint16_t* __restrict own,
                        std::uint16_t* __restrict other, int sites, int maximum, int shift)
{
    const Window m = mosaic;
    const Window g = green;
    for (int i = 0; i < sites; ++i) {
        const int centre = 2 * g(i, 0, 0);
        // Halves go up for negative detail too: -10 with shift 2 gives (-10 + 2) >> 2 = -2.
        const int horizontal = roundShift<Halves::Up>(centre - g(i, 0, -1) - g(i, 0, 1), shift);
        const int vertical = roundShift<Halves::Up>(centre - g(i, -1, 0) - g(i, 1, 0), shift);
        own[i] = static_cast<std::uint16_t>(limited(((m(i, 0, -1) + m(i, 0, 1) + 1) >> 1) + horizontal, maximum));
        other[i] = static_cast<std::uint16_t>(limited(((m(i, -1, 0) + m(i, 1, 0) + 1) >> 1) + vertical, maximum));
    }
}

void debayerStripe(const DebayerTask& task, const QenSettings& settings, const Stripe& stripe)
{
    const int maximum = task.maximum();
    const DarkArea darkArea(settings.darkAreaGreenBits);
    MosaicRows mosaic(task);
    SiteRows<std::uint16_t> green(Site::Colour, task.rows(), task.cols());
    const int sites = green.sites();
    std::vector<std::uint16_t> own(static_cast<std::size_t>(sites));
    std::vector<std::uint16_t> other(own);
    // One row is enough, since it is written out at once and no other row reads it.
    std::vector<std::uint16_t> otherAtColour(own);

    const auto fillGreen = [&](int y) {
        const Window m(mosaic.colour, mosaic.green, y);
        // Choosing the weight type here keeps the decision out of the loop over sites.
        if (settings.resolution == 0)
            interpolateGreen(m, green[y], sites, maximum, settings.highPassGreenShift, darkArea, QenRatio<unitBits>());
        else
            interpolateGreen(m, green[y], sites, maximum, settings.highPassGreenShift, darkArea,
                             QenFixedRatio<unitBits>(task.settings.bitDepth, settings.resolution));
        green.finish(y);
    };
    const auto write = [&](int y) {
        interpolateAtGreen(Window(mosaic.green, mosaic.colour, y), Window(mosaic.green, green, y), own.data(),
                           other.data(), sites, maximum, settings.highPassAtGreenShift);
        interpolateAtColour<Halves::Up>(Window(mosaic.colour, mosaic.green, y), Window(green, mosaic.green, y),
                                        otherAtColour.data(), sites, maximum,
                                        y & 1 ? settings.highPassRedAtBlueShift : settings.highPassBlueAtRedShift);
        writeRow(task.output, y,
                 {{mosaic.green[y], green[y]}, {own.data(), mosaic.colour[y]}, {other.data(), otherAtColour.data()}});
    };
    // write reads green one row away, and that green needs the mosaic two rows further, hence 1
    // and 1 + 2. In the pass for row 10, mosaic row 13 is read and green row 11 filled first.
    walkRows(stripe, task.rows(), {{3, [&](int y) { mosaic.read(y); }}, {1, fillGreen}, {0, write}});
}

}

StripeJob qenHw(const DebayerTask& task)
{
    QenSettings settings = task.settings.qenHw;
    // One shift serves both colours. The caller's value for blue at red is replaced before the
    // check, so it can't be the cause of an error.
    settings.highPassBlueAtRedShift = settings.highPassRedAtBlueShift;
    // A negative resolution stands for 5 bit here, while 0 stays and selects QenRatio.
    if (settings.resolution < 0)
        settings.resolution = 5;
    checkQen(task.settings.bitDepth, settings);
    return [=](const Stripe& stripe) { debayerStripe(task, settings, stripe); };
}

}

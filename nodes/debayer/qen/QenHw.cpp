/*
 * Interpolates green from both directions, weighted by their activity, and then takes red and blue
 * at green sites straight from the two measured neighbours, corrected by the curvature of green.
 * As no red or blue value depends on an interpolated one, three stages suffice: reading, green,
 * and a last one that computes the remaining colours and writes the row. Only mosaic and green
 * rows are kept for neighbouring rows; the other buffers serve one row at a time. The entry points
 * choose the edge rule, the kind of weight and, where the sums are small enough, arithmetic in 16
 * bits.
 */
#include "nodes/debayer/qen/Qen.h"

#include "foundation/TargetClones.h"

namespace Kova
{
namespace
{

// The weight expects sums of 2^3 = 8 differences, the number that `interpolateGreen` has to supply
// in each direction.
constexpr int unitBits = 3;

// Without a rounding term, the cast truncates: a weight of 0.5 between 100 and 101 gives 100.
int blend(double weight, int horizontal, int vertical)
{
    return static_cast<int>(vertical + weight * (horizontal - vertical));
}
int blend(int weight, int horizontal, int vertical)
{
    return blendFixed<Halves::Up>(weight, horizontal, vertical);
}

template <class Pass, class Dark, class Weight>
KOVARAW_CLONES void interpolateGreen(const Window& mosaic, std::uint16_t* __restrict green, int sites,
                                     const Pass& highPass, const Dark& darkArea, const Weight& weight)
{
    using Int = typename Pass::Int;
    const Window m = mosaic;
    const Pass pass = highPass;
    const Dark dark = darkArea;
    for (int i = 0; i < sites; ++i) {
        const int centre = 2 * m(i, 0, 0);
        const Int horizontal = estimate(m(i, 0, -1), m(i, 0, 1), centre - m(i, 0, -2) - m(i, 0, 2), pass, dark);
        const Int vertical = estimate(m(i, -1, 0), m(i, 1, 0), centre - m(i, -2, 0) - m(i, 2, 0), pass, dark);
        const Activity activity = greenActivity<Int>(m, i);
        // The rows two above and two below complete the eight differences. The sum stays in the
        // type of the pass, so its largest value decides whether narrow lanes can be used.
        const auto horizontalSum = static_cast<Int>(activity.horizontal + difference<Int>(m, i, -2, -1, -2, 1) +
                                                    difference<Int>(m, i, 2, -1, 2, 1));
        const auto verticalSum = static_cast<Int>(activity.vertical + difference<Int>(m, i, -1, -2, 1, -2) +
                                                  difference<Int>(m, i, -1, 2, 1, 2));
        // The share lies between 0 and 1, so the result lies between the two estimates and needs
        // no limit of its own.
        green[i] = static_cast<std::uint16_t>(blend(weight(horizontalSum, verticalSum), horizontal, vertical));
    }
}

template <class Pass>
KOVARAW_CLONES void interpolateAtGreen(const Window& mosaic, const Window& green, std::uint16_t* __restrict own,
                                       std::uint16_t* __restrict other, int sites, const Pass& highPass)
{
    using Int = typename Pass::Int;
    const Window m = mosaic;
    const Window g = green;
    const Pass pass = highPass;
    for (int i = 0; i < sites; ++i) {
        // Serves both directions: (0, 1) looks left and right, where the row's own colour is, and
        // (1, 0) looks up and down, where the other one is. With neighbours of 100 and 103 the
        // mean is 204 >> 1 = 102, halves going up; the second derivative of green is then added
        // through the pass.
        const auto along = [&](int dy, int dx) {
            const auto mean = static_cast<Int>((m(i, -dy, -dx) + m(i, dy, dx) + 1) >> 1);
            const auto detail = static_cast<Int>(2 * g(i, 0, 0) - g(i, -dy, -dx) - g(i, dy, dx));
            return static_cast<std::uint16_t>(pass.add(mean, detail));
        };
        own[i] = along(0, 1);
        other[i] = along(1, 0);
    }
}

/// With samples of 12 bits every sum fits 16, and twice as many sites are computed at once.
bool fitsNarrowLanes(int bitDepth, const QenSettings& settings)
{
    // Eight differences of at most 4095 add up to 32760, and the 4 that `QenRatio` adds for
    // rounding makes 32764, just within the 32767 of a signed 16-bit number. One more bit per
    // sample, or more differences in the sum, would overflow.
    return bitDepth <= 12 && settings.darkAreaGreenBits <= 14 &&
           std::max({settings.highPassGreenShift, settings.highPassAtGreenShift, settings.highPassRedAtBlueShift}) <=
               15;
}

template <class Pass = HighPass<Halves::Up>, class Dark = DarkArea<Halves::Up>, class Weight>
void debayerStripe(const DebayerTask& task, const QenSettings& settings, EdgeRule edges, const Stripe& stripe,
                   const Weight& weight)
{
    const int maximum = task.maximum();
    const Dark darkArea(settings.darkAreaGreenBits);
    MosaicRows mosaic(task, usualKeptRows, edges);
    SiteRows<std::uint16_t> green(Site::Color, task.rows(), task.cols(), usualKeptRows, edges);
    const int sites = green.sites();
    std::vector<std::uint16_t> own(static_cast<std::size_t>(sites));
    std::vector<std::uint16_t> other(own);
    // A single row is enough, as nothing looks at this colour from the rows above or below.
    std::vector<std::uint16_t> otherAtColor(own);

    const auto fillGreen = [&](int y) {
        interpolateGreen(Window(mosaic.color, mosaic.green, y), green[y], sites,
                         Pass{settings.highPassGreenShift, maximum}, darkArea, weight);
        green.finish(y);
    };
    const auto write = [&](int y) {
        interpolateAtGreen(Window(mosaic.green, mosaic.color, y), Window(mosaic.green, green, y), own.data(),
                           other.data(), sites, Pass{settings.highPassAtGreenShift, maximum});
        // Red and blue sites share one shift here, whatever the parity of the row.
        interpolateAtColor(Window(mosaic.color, mosaic.green, y), Window(green, mosaic.green, y), otherAtColor.data(),
                           sites, Pass{settings.highPassRedAtBlueShift, maximum});
        writeRow(task.output, y,
                 {{mosaic.green[y], green[y]}, {own.data(), mosaic.color[y]}, {other.data(), otherAtColor.data()}});
    };
    // Green reads the mosaic two rows below its own, and the last stage reads green one row below,
    // which gives leads of 3, 1 and 0.
    walkRows(stripe, task.rows(), {{3, [&](int y) { mosaic.read(y); }}, {1, fillGreen}, {0, write}});
}

}

StripeJob qenHw(const DebayerTask& task)
{
    return [task](const Stripe& stripe) {
        const QenSettings& settings = task.settings.qenHw;
        const auto run = [&](const auto& weight) { debayerStripe(task, settings, mirrored, stripe, weight); };
        // Narrow lanes go only with the floating ratio, which accepts sums of any integer type;
        // the fixed-point ratios take int and keep the default pass.
        if (settings.usedResolution() == 0 && fitsNarrowLanes(task.bitDepth, settings))
            debayerStripe<NarrowHighPass, NarrowDarkArea>(task, settings, mirrored, stripe, QenRatio<unitBits>());
        else if (settings.usedResolution() == 0)
            run(QenRatio<unitBits>());
        else
            withFixedRatios<unitBits>(task.bitDepth, settings.usedResolution(), run);
    };
}

StripeJob qenHwReference(const DebayerTask& task)
{
    QenSettings fixed{};
    // Each shift is one greater than its counterpart in `qen3Reference`, which halves the
    // correction.
    fixed.highPassGreenShift = 3;
    fixed.highPassAtGreenShift = 2;
    fixed.highPassRedAtBlueShift = 3;
    return [task, fixed](const Stripe& stripe) {
        const auto run = [&](const auto& weight) { debayerStripe(task, fixed, nearestAlike, stripe, weight); };
        withFixedRatios<unitBits>(task.bitDepth, task.settings.qenHw.usedResolution(), run);
    };
}

}

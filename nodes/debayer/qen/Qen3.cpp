/*
 * Builds full colour by estimating each missing value along the row and along the column, and
 * blending the two in favour of the calmer direction. `debayerStripe` sends rows through four
 * stages: reading, green at red and blue sites, the other colour at those sites, and finally both
 * colours at green sites. Each stage leaves its rows in buffers that later stages read with
 * neighbours above and below, so it has to run ahead of them. The two entry points differ in
 * settings, edge rule and third stage; the type of the weight they pass in selects floating or
 * fixed-point blending.
 */
#include "nodes/debayer/qen/Qen.h"

#include "foundation/TargetClones.h"

namespace Kova
{
namespace
{

// Base-two logarithm of the number of differences in each sum of `interpolateGreen`. The weights
// scale by it, so it must change together with those sums.
constexpr int greenUnitBits = 4;
constexpr int colorUnitBits = 2;

// Chosen when the weight is a double. A weight of 0.25 with estimates of 100 and 200 gives 200 +
// 0.25 * (100 - 200) = 175. The cast drops the fraction, so a `rounding` of 0.5 rounds positive
// results to nearest and 0.0 truncates them.
template <Halves>
int blend(double weight, int horizontal, int vertical, double rounding)
{
    return static_cast<int>(vertical + weight * (horizontal - vertical) + rounding);
}
// Chosen when the weight is an integer with 15 fractional bits. `halves` settles the rounding
// here, which is why the last argument goes unused.
template <Halves halves>
int blend(int weight, int horizontal, int vertical, double /*rounding*/)
{
    return blendFixed<halves>(weight, horizontal, vertical);
}

// Compares sites two columns apart, which have the same colour in the mosaic. Neighbours one
// column apart would differ by colour even on a flat surface.
int rowDifferences(const Window& m, int i, int dy)
{
    return difference(m, i, dy, -2, dy, 0) + difference(m, i, dy, 0, dy, 2) + difference(m, i, dy, -1, dy, 1);
}
int columnDifferences(const Window& m, int i, int dx)
{
    return difference(m, i, -2, dx, 0, dx) + difference(m, i, 0, dx, 2, dx) + difference(m, i, -1, dx, 1, dx);
}

template <Halves halves, class Weight>
KOVARAW_CLONES void interpolateGreen(const Window& mosaic, std::uint16_t* __restrict green, int sites,
                                     const HighPass<halves>& highPass, const DarkArea<halves>& darkArea,
                                     const Weight& weight)
{
    const Window m = mosaic;
    const HighPass<halves> pass = highPass;
    const DarkArea<halves> dark = darkArea;
    for (int i = 0; i < sites; ++i) {
        // Taking away the samples two sites off on both sides leaves the second derivative of the
        // site's own colour. On an even ramp of 90, 100, 110 it is 200 - 90 - 110 = 0, so only
        // curvature corrects the green estimate.
        const int centre = 2 * m(i, 0, 0);
        const int horizontal = estimate(m(i, 0, -1), m(i, 0, 1), centre - m(i, 0, -2) - m(i, 0, 2), pass, dark);
        const int vertical = estimate(m(i, -1, 0), m(i, 1, 0), centre - m(i, -2, 0) - m(i, 2, 0), pass, dark);
        // Five rows of three differences, plus the central one a second time, make 16 =
        // 2^greenUnitBits.
        const int horizontalSum = rowDifferences(m, i, -2) + rowDifferences(m, i, -1) + rowDifferences(m, i, 0) +
                                  rowDifferences(m, i, 1) + rowDifferences(m, i, 2) + difference(m, i, 0, -1, 0, 1);
        const int verticalSum = columnDifferences(m, i, -2) + columnDifferences(m, i, -1) + columnDifferences(m, i, 0) +
                                columnDifferences(m, i, 1) + columnDifferences(m, i, 2) + difference(m, i, -1, 0, 1, 0);
        green[i] = static_cast<std::uint16_t>(
            pass.limited(blend<halves>(weight(horizontalSum, verticalSum), horizontal, vertical, 0.5)));
    }
}

/// Red and blue at green sites, by a direction of their own. Above and below a site, the mosaic holds the other colour
/// than beside it; `interpolated` fills the gaps.
template <Halves halves, class Weight>
KOVARAW_CLONES void interpolateAtGreen(const Window& green, const Window& mosaic, const Window& interpolated,
                                       std::uint16_t* __restrict own, std::uint16_t* __restrict other, int sites,
                                       const HighPass<halves>& highPass, const DarkArea<halves>& darkArea,
                                       const Weight& weight)
{
    const Window g = green;
    const Window m = mosaic;
    const Window o = interpolated;
    const HighPass<halves> pass = highPass;
    const DarkArea<halves> dark = darkArea;
    for (int i = 0; i < sites; ++i) {
        // The middle line counts twice, which makes 1 + 2 + 1 = 4 = 2^colorUnitBits differences.
        // With `QenRatio`, sums of 12 across and 4 down become measures of 4 and 2, and the
        // horizontal share is 8 / (64 + 8), about 0.11.
        const int horizontalSum =
            difference(g, i, -1, -1, -1, 1) + 2 * difference(g, i, 0, -1, 0, 1) + difference(g, i, 1, -1, 1, 1);
        const int verticalSum =
            difference(g, i, -1, -1, 1, -1) + 2 * difference(g, i, -1, 0, 1, 0) + difference(g, i, -1, 1, 1, 1);
        // One share serves both colours, so that red and blue follow the same direction at a site.
        const auto share = weight(horizontalSum, verticalSum);
        const int horizontal = 2 * g(i, 0, 0) - g(i, 0, -1) - g(i, 0, 1);
        const int vertical = 2 * g(i, 0, 0) - g(i, -1, 0) - g(i, 1, 0);
        // The row's own colour is measured to the left and right, but above and below it exists
        // only as the result of the previous stage. For `other` it is the reverse, hence the
        // swapped windows.
        own[i] = static_cast<std::uint16_t>(
            pass.limited(blend<halves>(share, estimate(m(i, 0, -1), m(i, 0, 1), horizontal, pass, dark),
                                       estimate(o(i, -1, 0), o(i, 1, 0), vertical, pass, dark), 0.0)));
        other[i] = static_cast<std::uint16_t>(
            pass.limited(blend<halves>(share, estimate(o(i, 0, -1), o(i, 0, 1), horizontal, pass, dark),
                                       estimate(m(i, -1, 0), m(i, 1, 0), vertical, pass, dark), 0.0)));
    }
}

/// The colour that red and blue sites lack: their green, and the mean difference from it on the diagonals.
KOVARAW_CLONES
void addColorDifference(const Window& mosaic, const Window& green, std::uint16_t* __restrict other, int sites,
                        const HighPass<Halves::Up>& highPass)
{
    const Window m = mosaic;
    const Window g = green;
    const HighPass<Halves::Up> pass = highPass;
    // The sums cover four diagonal neighbours, so a shift of 2 turns their difference into a mean.
    // With colours adding up to 440, greens to 400 and a green of 100 here, the result is 100 + 40
    // / 4 = 110.
    for (int i = 0; i < sites; ++i)
        other[i] = static_cast<std::uint16_t>(pass.add(g(i, 0, 0), diagonalSum(m, i) - diagonalSum(g, i)));
}

/// Where QEN-3 and its reference method differ, beside their settings.
template <Halves halves>
struct Form
{
    // Applies to the mosaic and to the interpolated rows alike.
    EdgeRule edges;
    void (*otherAtColor)(const Window& mosaic, const Window& green, std::uint16_t* other, int sites,
                         const HighPass<halves>& highPass);
};

template <Halves halves, class GreenWeight, class ColorWeight>
void debayerStripe(const DebayerTask& task, const QenSettings& settings, const Form<halves>& form, const Stripe& stripe,
                   const GreenWeight& greenWeight, const ColorWeight& colorWeight)
{
    const int maximum = task.maximum();
    const DarkArea<halves> greenDarkArea(settings.darkAreaGreenBits);
    const DarkArea<halves> colorDarkArea(settings.darkAreaRedBlueBits);
    MosaicRows mosaic(task, usualKeptRows, form.edges);
    SiteRows<std::uint16_t> green(Site::Color, task.rows(), task.cols(), usualKeptRows, form.edges);
    SiteRows<std::uint16_t> otherAtColor(green);
    const int sites = green.sites();
    std::vector<std::uint16_t> own(static_cast<std::size_t>(sites));
    std::vector<std::uint16_t> other(own);

    // In a `Window`, the first rows supply the sites of the centre's kind and the second those at
    // odd distances from it. Here the centres are red or blue, in `write` they are green.
    const auto fillGreen = [&](int y) {
        interpolateGreen(Window(mosaic.color, mosaic.green, y), green[y], sites, {settings.highPassGreenShift, maximum},
                         greenDarkArea, greenWeight);
        green.finish(y);
    };
    const auto fillOther = [&](int y) {
        // Odd rows hold blue sites, which lack red; even rows hold red sites, which lack blue.
        const int shift = y & 1 ? settings.highPassRedAtBlueShift : settings.highPassBlueAtRedShift;
        form.otherAtColor(Window(mosaic.color, mosaic.green, y), Window(green, mosaic.green, y), otherAtColor[y], sites,
                          {shift, maximum});
        otherAtColor.finish(y);
    };
    const auto write = [&](int y) {
        interpolateAtGreen(Window(mosaic.green, green, y), Window(mosaic.green, mosaic.color, y),
                           Window(mosaic.green, otherAtColor, y), own.data(), other.data(), sites,
                           {settings.highPassAtGreenShift, maximum}, colorDarkArea, colorWeight);
        writeRow(task.output, y,
                 {{mosaic.green[y], green[y]}, {own.data(), mosaic.color[y]}, {other.data(), otherAtColor[y]}});
    };
    // The numbers are each stage's lead over the row being written. Green looks two rows down, so
    // reading leads it by two; the last two stages look one row down, so each follows its source
    // by one. A wider filter needs larger leads.
    walkRows(stripe, task.rows(), {{4, [&](int y) { mosaic.read(y); }}, {2, fillGreen}, {1, fillOther}, {0, write}});
}

}

StripeJob qen3(const DebayerTask& task)
{
    // The job keeps its own copy of the task, and the settings referred to below live in that
    // copy.
    return [task](const Stripe& stripe) {
        const Form<Halves::AwayFromZero> form{mirrored, interpolateAtColor};
        const QenSettings& settings = task.settings.qen3;
        const auto run = [&](const auto&... weights) { debayerStripe(task, settings, form, stripe, weights...); };
        // The order of the two functors matters: green sums hold 16 differences and colour sums 4,
        // and each functor scales for its own count.
        if (settings.usedResolution() == 0)
            run(QenRatio<greenUnitBits>(), QenRatio<colorUnitBits>());
        else
            withFixedRatios<greenUnitBits, colorUnitBits>(task.bitDepth, settings.usedResolution(), run);
    };
}

StripeJob qen3Reference(const DebayerTask& task)
{
    QenSettings fixed{};
    fixed.darkAreaGreenBits = fixed.darkAreaRedBlueBits = 10;
    fixed.highPassGreenShift = 2;
    fixed.highPassAtGreenShift = 1;
    fixed.highPassRedAtBlueShift = fixed.highPassBlueAtRedShift = 2;
    return [task, fixed](const Stripe& stripe) {
        const Form<Halves::Up> form{nearestAlike, addColorDifference};
        const auto run = [&](const auto&... weights) { debayerStripe(task, fixed, form, stripe, weights...); };
        // Only the resolution still comes from the settings. A resolution of 0 gives computed
        // fixed-point weights here, not the floating ones that `qen3` uses.
        withFixedRatios<greenUnitBits, colorUnitBits>(task.bitDepth, task.settings.qen3.usedResolution(), run);
    };
}

}

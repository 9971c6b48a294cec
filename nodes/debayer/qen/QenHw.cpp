#include "nodes/debayer/qen/Qen.h"

#include "foundation/TargetClones.h"

namespace Kova
{
namespace
{

using HwHighPass = HighPass<Halves::Up>;
using HwDarkArea = DarkArea<Halves::Up>;
constexpr int unitBits = 3;

int blend(double weight, int horizontal, int vertical)
{
    return static_cast<int>(vertical + weight * (horizontal - vertical));
}
int blend(int weight, int horizontal, int vertical)
{
    return blendFixed<Halves::Up>(weight, horizontal, vertical);
}

template <class Weight>
KOVARAW_CLONES void interpolateGreen(const Window& mosaic, std::uint16_t* __restrict green, int sites,
                                     const HwHighPass& highPass, const HwDarkArea& darkArea, const Weight& weight)
{
    const Window m = mosaic;
    const HwHighPass pass = highPass;
    const HwDarkArea dark = darkArea;
    for (int i = 0; i < sites; ++i) {
        const int centre = 2 * m(i, 0, 0);
        const int horizontal = estimate(m(i, 0, -1), m(i, 0, 1), centre - m(i, 0, -2) - m(i, 0, 2), pass, dark);
        const int vertical = estimate(m(i, -1, 0), m(i, 1, 0), centre - m(i, -2, 0) - m(i, 2, 0), pass, dark);
        const Activity activity = greenActivity(m, i);
        const int horizontalSum = activity.horizontal + difference(m, i, -2, -1, -2, 1) + difference(m, i, 2, -1, 2, 1);
        const int verticalSum = activity.vertical + difference(m, i, -1, -2, 1, -2) + difference(m, i, -1, 2, 1, 2);
        green[i] = static_cast<std::uint16_t>(blend(weight(horizontalSum, verticalSum), horizontal, vertical));
    }
}

KOVARAW_CLONES
void interpolateAtGreen(const Window& mosaic, const Window& green, std::uint16_t* __restrict own,
                        std::uint16_t* __restrict other, int sites, const HwHighPass& highPass)
{
    const Window m = mosaic;
    const Window g = green;
    const HwHighPass pass = highPass;
    for (int i = 0; i < sites; ++i) {
        const int centre = 2 * g(i, 0, 0);
        own[i] = static_cast<std::uint16_t>(
            pass.add((m(i, 0, -1) + m(i, 0, 1) + 1) >> 1, centre - g(i, 0, -1) - g(i, 0, 1)));
        other[i] = static_cast<std::uint16_t>(
            pass.add((m(i, -1, 0) + m(i, 1, 0) + 1) >> 1, centre - g(i, -1, 0) - g(i, 1, 0)));
    }
}

template <class Weight>
void debayerStripe(const DebayerTask& task, const QenSettings& settings, EdgeRule edges, const Stripe& stripe,
                   const Weight& weight)
{
    const int maximum = task.maximum();
    const HwDarkArea darkArea(settings.darkAreaGreenBits);
    MosaicRows mosaic(task, usualKeptRows, edges);
    SiteRows<std::uint16_t> green(Site::Color, task.rows(), task.cols(), usualKeptRows, edges);
    const int sites = green.sites();
    std::vector<std::uint16_t> own(static_cast<std::size_t>(sites));
    std::vector<std::uint16_t> other(own);
    std::vector<std::uint16_t> otherAtColor(own);

    const auto fillGreen = [&](int y) {
        interpolateGreen(Window(mosaic.color, mosaic.green, y), green[y], sites, {settings.highPassGreenShift, maximum},
                         darkArea, weight);
        green.finish(y);
    };
    const auto write = [&](int y) {
        interpolateAtGreen(Window(mosaic.green, mosaic.color, y), Window(mosaic.green, green, y), own.data(),
                           other.data(), sites, {settings.highPassAtGreenShift, maximum});
        interpolateAtColor(Window(mosaic.color, mosaic.green, y), Window(green, mosaic.green, y), otherAtColor.data(),
                           sites, HwHighPass{settings.highPassRedAtBlueShift, maximum});
        writeRow(task.output, y,
                 {{mosaic.green[y], green[y]}, {own.data(), mosaic.color[y]}, {other.data(), otherAtColor.data()}});
    };
    walkRows(stripe, task.rows(), {{3, [&](int y) { mosaic.read(y); }}, {1, fillGreen}, {0, write}});
}

}

StripeJob qenHw(const DebayerTask& task)
{
    return [task](const Stripe& stripe) {
        const QenSettings& settings = task.settings.qenHw;
        const auto run = [&](const auto& weight) { debayerStripe(task, settings, mirrored, stripe, weight); };
        if (settings.usedResolution() == 0)
            run(QenRatio<unitBits>());
        else
            withFixedRatios<unitBits>(task.bitDepth, settings.usedResolution(), run);
    };
}

StripeJob qenHwReference(const DebayerTask& task)
{
    QenSettings fixed{};
    fixed.highPassGreenShift = 3;
    fixed.highPassAtGreenShift = 2;
    fixed.highPassRedAtBlueShift = 3;
    return [task, fixed](const Stripe& stripe) {
        const auto run = [&](const auto& weight) { debayerStripe(task, fixed, nearestAlike, stripe, weight); };
        withFixedRatios<unitBits>(task.bitDepth, task.settings.qenHw.usedResolution(), run);
    };
}

}

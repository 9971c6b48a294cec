/*
 * Averages the nearest samples of each missing colour, without looking at directions. A stripe has
 * its own row reader and buffers, so stripes share just the task. For each output row, one
 * function fills the green sites and the other the coloured sites, and writeRow joins them with
 * the measured samples.
 */
#include "nodes/debayer/simple/Linear.h"

#include "foundation/TargetClones.h"

namespace Kova
{
namespace
{

KOVARAW_CLONES
void interpolateAtGreen(const Window& mosaic, std::uint16_t* __restrict own, std::uint16_t* __restrict other, int sites)
{
    const Window m = mosaic;
    for (int i = 0; i < sites; ++i) {
        // The colour of this row lies left and right of a green site, the other one above and
        // below. Halves are cut: 10 and 13 give 11.
        own[i] = static_cast<std::uint16_t>((m(i, 0, -1) + m(i, 0, 1)) >> 1);
        other[i] = static_cast<std::uint16_t>((m(i, -1, 0) + m(i, 1, 0)) >> 1);
    }
}

KOVARAW_CLONES
void interpolateAtColor(const Window& mosaic, std::uint16_t* __restrict green, std::uint16_t* __restrict other,
                        int sites)
{
    const Window m = mosaic;
    for (int i = 0; i < sites; ++i) {
        green[i] = static_cast<std::uint16_t>((m(i, -1, 0) + m(i, 1, 0) + m(i, 0, -1) + m(i, 0, 1)) >> 2);
        other[i] = static_cast<std::uint16_t>(diagonalSum(m, i) >> 2);
    }
}

void linearStripe(const DebayerTask& task, const Stripe& stripe)
{
    MosaicRows mosaic(task);
    const int sites = mosaic.green.sites();
    std::vector<std::uint16_t> own(static_cast<std::size_t>(sites));
    std::vector<std::uint16_t> other(own);
    std::vector<std::uint16_t> green(own);
    std::vector<std::uint16_t> otherAtColor(own);

    const auto write = [&](int y) {
        interpolateAtGreen(Window(mosaic.green, mosaic.color, y), own.data(), other.data(), sites);
        interpolateAtColor(Window(mosaic.color, mosaic.green, y), green.data(), otherAtColor.data(), sites);
        // Each pair is one output plane, green sites first, coloured sites second. The measured
        // rows go in unchanged.
        writeRow(task.output, y,
                 {{mosaic.green[y], green.data()}, {own.data(), mosaic.color[y]}, {other.data(), otherAtColor.data()}});
    };
    // Writing row y looks at row y + 1, so reading runs one row ahead.
    walkRows(stripe, task.rows(), {{1, [&](int y) { mosaic.read(y); }}, {0, write}});
}

}

StripeJob linear(const DebayerTask& task)
{
    // The task is captured by value, because the job runs after this function has returned.
    return [task](const Stripe& stripe) { linearStripe(task, stripe); };
}

}

/*
 * Makes colour from plain averages in two ways. The job of linear keeps the size: linearStripe
 * reads one row ahead, averages the nearest neighbours into buffers of its own and writes each row
 * from them. The job of bilinear joins 2 by 2 samples without looking at other cells and applies a
 * gain per colour. Both jobs hold a copy of the task, so they do not depend on the caller's
 * object.
 */
#include "nodes/debayer/Linear.h"

#include "foundation/TargetClones.h"

#include <algorithm>

namespace Kova
{
namespace
{

// The colour in the same row as green, own, comes from left and right; other comes from above and
// below. Halves are cut off: 10 and 13 give 11.
KOVARAW_CLONES
void interpolateAtGreen(const Window& mosaic, std::uint16_t* __restrict own, std::uint16_t* __restrict other, int sites)
{
    const Window m = mosaic;
    for (int i = 0; i < sites; ++i) {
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
        other[i] = static_cast<std::uint16_t>((m(i, -1, -1) + m(i, -1, 1) + m(i, 1, -1) + m(i, 1, 1)) >> 2);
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
        writeRow(task.output, y,
                 {{mosaic.green[y], green.data()}, {own.data(), mosaic.color[y]}, {other.data(), otherAtColor.data()}});
    };
    // Row y also needs row y + 1, hence the lead of 1 for reading.
    walkRows(stripe, task.rows(), {{1, [&](int y) { mosaic.read(y); }}, {0, write}});
}

/// value * factor + constant, which keeps the black level where it is.
struct Gain
{
    // The constant includes 0.5 for rounding, as the later cast cuts off. With gain 2 and black
    // level 64 it is -63.5: 64 stays 64, and 164 becomes 264. If samples is 2, the input is a sum,
    // and the factor also takes the mean.
    Gain(double gain, int blackLevel, float samples)
        : factor(static_cast<float>(gain) / samples),
          constant(static_cast<float>((1.0 - static_cast<float>(gain)) * blackLevel + 0.5))
    {}
    std::uint16_t operator()(int value) const
    {
        const float balanced = static_cast<float>(value) * factor + constant;
        // The limits come first, because a larger value would wrap in 16 bits.
        return static_cast<std::uint16_t>(static_cast<int>(std::min(std::max(0.0F, balanced), 65535.0F)));
    }

    float factor;
    float constant;
};

// Green lies at the even columns of red and the odd columns of blue.
struct CellRows
{
    const std::uint16_t* red;  ///< the row with red at odd columns
    const std::uint16_t* blue; ///< the row with blue at even columns
    int maximum;
    int shift;
};

struct Gains
{
    Gain red;
    Gain green;
    Gain blue;
};

KOVARAW_CLONES
void joinCells(const CellRows& rows, const Gains& gains, std::uint16_t* __restrict red, std::uint16_t* __restrict green,
               std::uint16_t* __restrict blue, int cells)
{
    const CellRows r = rows;
    const Gains g = gains;
    // Limiting comes before the shift: with maximum 4095 and shift 4, code 5000 becomes 65520,
    // just as 4095 does.
    const auto sample = [&](int code) { return std::min(code, r.maximum) << r.shift; };
    for (int i = 0; i < cells; ++i) {
        red[i] = g.red(sample(r.red[2 * i + 1]));
        green[i] = g.green(sample(r.red[2 * i]) + sample(r.blue[2 * i + 1]));
        blue[i] = g.blue(sample(r.blue[2 * i]));
    }
}

}

StripeJob linear(const DebayerTask& task)
{
    return [task](const Stripe& stripe) { linearStripe(task, stripe); };
}

StripeJob bilinear(const DebayerTask& task)
{
    const DebayerSettings& s = task.settings;
    const Gains gains{Gain(s.redGain, s.blackLevel, 1), Gain(s.greenGain, s.blackLevel, 2),
                      Gain(s.blueGain, s.blackLevel, 1)};
    return [task, gains](const Stripe& stripe) {
        Image& out = task.output;
        for (int y = stripe.start; y < stripe.end(); ++y)
            joinCells({task.mosaic.rowAddress(2 * y), task.mosaic.rowAddress(2 * y + 1), task.maximum(), task.shift},
                      gains, out.plane(0).rowAddress(y), out.plane(1).rowAddress(y), out.plane(2).rowAddress(y),
                      out.cols());
    };
}

}

/*
 * Converts the mosaic cell by cell, with no look at neighbouring cells, so that output rows are
 * independent and need no buffers. `CellRow` gathers the four samples of a cell from two mosaic
 * rows, a small rule turns them into one pixel, and `writeCells` stores that pixel once or twice
 * per row in the first three planes. The methods differ mainly in their rule for the two greens.
 * Jobs limit and shift the samples as the task says, while the two functions that work on whole
 * images take them as they are.
 */
#include "nodes/debayer/simple/Cells.h"

#include "foundation/TargetClones.h"

#include <algorithm>

namespace Kova
{
namespace
{

// The two greens stay apart because the rules treat them differently: averaged, weighted, or one
// of them dropped.
struct Cell
{
    int red;
    int greenBesideRed;
    int blue;
    int greenBesideBlue;
};

// Row `row` of cells covers mosaic rows 2 * row and 2 * row + 1. It holds plain pointers, so the
// mosaic must outlive it.
class CellRow
{
public:
    // The defaults leave 16-bit samples unchanged.
    CellRow(const Tobrik::matrix<std::uint16_t>& mosaic, int row, int maximum = 65535, int shift = 0)
        : m_red(mosaic.rowAddress(2 * row)), m_blue(mosaic.rowAddress(2 * row + 1)), m_maximum(maximum), m_shift(shift)
    {}
    CellRow(const DebayerTask& task, int row) : CellRow(task.mosaic, row, task.maximum(), task.shift) {}

    Cell operator[](int i) const
    {
        return {sample(m_red[2 * i + 1]), sample(m_red[2 * i]), sample(m_blue[2 * i]), sample(m_blue[2 * i + 1])};
    }

private:
    // The limit applies to the code before the shift. With a maximum of 4095 and a shift of 4, a
    // code of 5000 becomes 4095 << 4 = 65520, where shifting first would exceed 16 bits.
    int sample(int code) const { return std::min(code, m_maximum) << m_shift; }

    const std::uint16_t* m_red;  ///< the row with red at odd columns
    const std::uint16_t* m_blue; ///< the row with blue at even columns
    int m_maximum;
    int m_shift;
};

struct Pixel
{
    int red;
    int green;
    int blue;
};

/// Makes `width` equal pixels side by side from each cell.
template <int width, class ToPixel>
KOVARAW_CLONES void joinCells(const CellRow& cellRow, const ToPixel& rule, std::uint16_t* __restrict red,
                              std::uint16_t* __restrict green, std::uint16_t* __restrict blue, int count)
{
    const CellRow cells = cellRow;
    const ToPixel toPixel = rule;
    for (int i = 0; i < count; ++i) {
        const Pixel pixel = toPixel(cells[i]);
        for (int copy = 0; copy < width; ++copy) {
            red[width * i + copy] = static_cast<std::uint16_t>(pixel.red);
            green[width * i + copy] = static_cast<std::uint16_t>(pixel.green);
            blue[width * i + copy] = static_cast<std::uint16_t>(pixel.blue);
        }
    }
}

// The division turns the number of output columns into a number of cells, which is what
// `joinCells` counts.
template <int width = 1, class ToPixel>
void writeCells(Image& output, int y, const CellRow& cells, const ToPixel& toPixel)
{
    joinCells<width>(cells, toPixel, output.plane(0).rowAddress(y), output.plane(1).rowAddress(y),
                     output.plane(2).rowAddress(y), output.cols() / width);
}

/// value * factor + constant, which keeps the black level where it is.
struct Gain
{
    // `samples` is how many samples the caller adds up, so the factor also takes their mean. With
    // a gain of 2 and a black level of 256, the constant is -256 + 0.5, and a value of 256 gives
    // 512 - 255.5 = 256.5, cut to 256. The 0.5 makes the cast round to nearest.
    Gain(double gain, int blackLevel, float samples)
        : factor(static_cast<float>(gain) / samples),
          constant(static_cast<float>((1.0 - static_cast<float>(gain)) * blackLevel + 0.5))
    {}
    std::uint16_t operator()(int value) const
    {
        const float balanced = static_cast<float>(value) * factor + constant;
        // Limited while still a float: a large gain would otherwise wrap around in 16 bits, and a
        // value below black could turn negative.
        return static_cast<std::uint16_t>(static_cast<int>(std::min(std::max(0.0F, balanced), 65535.0F)));
    }

    float factor;
    float constant;
};

constexpr auto withFirstGreen = [](const Cell& cell) { return Pixel{cell.red, cell.greenBesideRed, cell.blue}; };

void checkHalfSize(const Image& output, const Image& input)
{
    // Doubling the output size instead of halving the input also rejects mosaics with an odd
    // number of rows or columns.
    if (2 * output.rows() != input.rows() || 2 * output.cols() != input.cols())
        throw ErrorValue("cannot debayer : output image size (%dx%d) is not half of input image size (%dx%d)",
                         output.cols(), output.rows(), input.cols(), input.rows());
}

}

StripeJob bilinear(const DebayerTask& task)
{
    const DebayerSettings& s = task.settings;
    const Gain red(s.redGain, s.blackLevel, 1);
    // The rule below passes the sum of both greens, hence 2 samples.
    const Gain green(s.greenGain, s.blackLevel, 2);
    const Gain blue(s.blueGain, s.blackLevel, 1);
    const auto balance = [=](const Cell& cell) {
        return Pixel{red(cell.red), green(cell.greenBesideRed + cell.greenBesideBlue), blue(cell.blue)};
    };
    return [task, balance](const Stripe& stripe) {
        for (int y = stripe.start; y < stripe.end(); ++y)
            writeCells(task.output, y, CellRow(task, y), balance);
    };
}

void checkSeparate(const DebayerSettings& settings, const ErrorObject& /*node*/)
{
    const double weight = settings.redRowWeight;
    if (settings.alternatesWeight && weight != 0.0 && weight != 0.5 && weight != 1.0)
        throw ErrorValue("arbitrary alternating weight is currently not implemented");
    // Written as a negation so that NaN, for which every comparison fails, is rejected too.
    if (!(weight >= 0.0 && weight <= 1.0))
        throw ErrorValue("invalid value %f of weight of red/green pixels (must be between 0.0 and 1.0", weight);
}

StripeJob separate(const DebayerTask& task)
{
    return [task](const Stripe& stripe) {
        constexpr int bits = 13;
        constexpr int whole = 1 << bits;
        // The weight in units of 1/8192. As the two shares add up to `whole`, the weighted sum
        // stays below 65536 * 8192 = 2^29 and fits an int. A weight of 0.25 is 2048, and greens of
        // 100 and 200 give (100 * 2048 + 200 * 6144) >> 13 = 175.
        const int weight = static_cast<int>(task.settings.redRowWeight * whole);
        for (int y = stripe.start; y < stripe.end(); ++y) {
            // When alternating, even rows swap the shares: a weight of 1 takes the green beside
            // blue in even rows and the one beside red in odd rows.
            const int share = task.settings.alternatesWeight && y % 2 == 0 ? whole - weight : weight;
            writeCells(task.output, y, CellRow(task, y), [share](const Cell& cell) {
                const int green = (cell.greenBesideRed * share + cell.greenBesideBlue * (whole - share)) >> bits;
                return Pixel{cell.red, green, cell.blue};
            });
        }
    };
}

StripeJob verySimple(const DebayerTask& task)
{
    return [task](const Stripe& stripe) {
        // Two output rows read the same row of cells, and a stripe may start at the second of
        // them.
        for (int y = stripe.start; y < stripe.end(); ++y)
            writeCells<2>(task.output, y, CellRow(task, y / 2), withFirstGreen);
    };
}

void DebayerPlainHalf(Image& output, const Image& input)
{
    checkHalfSize(output, input);
    if (output.planeCount() < 3)
        throw ErrorValue("cannot debayer: output image has less than 3 color channels");
    for (int y = 0; y < output.rows(); ++y)
        writeCells(output, y, CellRow(input.plane(0), y), [](const Cell& cell) {
            return Pixel{cell.red, (cell.greenBesideRed + cell.greenBesideBlue + 1) / 2, cell.blue};
        });
}

void DebayerFourPlaneHalf(Image& output, const Image& input)
{
    checkHalfSize(output, input);
    if (output.planeCount() < 4)
        throw ErrorValue("cannot debayer: output image has less than 4 color channels");
    for (int y = 0; y < output.rows(); ++y) {
        const CellRow cells(input.plane(0), y);
        writeCells(output, y, cells, withFirstGreen);
        // `writeCells` fills only three planes, so the second green is stored in a pass of its
        // own.
        for (int x = 0; x < output.cols(); ++x)
            output.plane(3).rowAddress(y)[x] = static_cast<std::uint16_t>(cells[x].greenBesideBlue);
    }
}

}

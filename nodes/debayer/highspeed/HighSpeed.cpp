#include "nodes/debayer/highspeed/HighSpeed.h"

#include "foundation/TargetClones.h"
#include "nodes/debayer/highspeed/HighSpeedFilters.h"

#include <algorithm>
#include <array>

namespace Kova
{
namespace
{

/// A block of 6 x 6 pixels of the mosaic becomes one of 4 x 4.
constexpr int inputBlock = 6;
constexpr int outputBlock = 4;

/// For each row or column of an output block, the one of the input block that its window is placed by.
using Positions = std::array<int, outputBlock>;
constexpr Positions greenPositions{0, 1, 3, 4};
constexpr Positions evenPositions{0, 2, 4, 4};
constexpr Positions oddPositions{1, 1, 3, 5};

struct Tap
{
    int row; ///< counted from the first pixel of the block
    int column;
    int weight;
};
constexpr std::size_t tapsAtOnce = 4;

/// The taps of one plane for each pixel of an output block, filled up with zeros to a multiple of `tapsAtOnce`.
using BlockTaps = std::array<std::array<std::vector<Tap>, outputBlock>, outputBlock>;

/// Where the filters of a colour lie on the mosaic.
struct Lattice
{
    Positions rows;
    Positions columns;
    int spacing;
    std::size_t phaseShift; ///< in both directions
};

BlockTaps placeTaps(const std::array<HighSpeedFilters::Filter, HighSpeedFilters::phases>& filters, int size,
                    const Lattice& lattice)
{
    const int reach = size / 2 - 1;
    BlockTaps block;
    for (std::size_t y = 0; y < outputBlock; ++y)
        for (std::size_t x = 0; x < outputBlock; ++x) {
            const std::size_t phase =
                (y + lattice.phaseShift) % outputBlock * outputBlock + (x + lattice.phaseShift) % outputBlock;
            std::vector<Tap>& taps = block[y][x];
            for (int row = 0; row < size; ++row)
                for (int column = 0; column < size; ++column)
                    if (const int weight =
                            filters[phase][static_cast<std::size_t>(row)][static_cast<std::size_t>(column)])
                        taps.push_back({lattice.rows[y] + lattice.spacing * row - reach,
                                        lattice.columns[x] + lattice.spacing * column - reach, weight});
            while (taps.size() % tapsAtOnce != 0)
                taps.push_back({taps.back().row, taps.back().column, 0});
        }
    return block;
}

std::array<BlockTaps, 3> placeTaps(const HighSpeedFilters& filters)
{
    const Lattice first{evenPositions, oddPositions, 2, 0};
    const Lattice second{oddPositions, evenPositions, 2, 2};
    return {placeTaps(filters.redBlue, filters.taps, filters.phaseFlip() ? first : second),
            placeTaps(filters.green, filters.taps, {greenPositions, greenPositions, 1, 0}),
            placeTaps(filters.redBlue, filters.taps, filters.phaseFlip() ? second : first)};
}

KOVARAW_CLONES
void takeColumn(const std::uint16_t* in, std::uint16_t* __restrict out, int blocks, std::uint16_t maximum, int shift)
{
    for (int i = 0; i < blocks; ++i)
        out[i] = static_cast<std::uint16_t>(std::min(in[inputBlock * i], maximum) << shift);
}

/// The latest rows of the mosaic, each sorted by the columns of a block: from block to block a tap has stride 1.
class BlockRows
{
public:
    BlockRows(const DebayerTask& task, int keptRows)
        : m_task(task), m_kept(keptRows), m_stride(blocks() + 2 * marginBlocks),
          m_framed(static_cast<std::size_t>(inputBlock * m_stride)),
          m_samples(m_framed.size() * static_cast<std::size_t>(keptRows))
    {}

    int blocks() const { return (m_task.cols() + inputBlock - 1) / inputBlock; }

    void read(int y)
    {
        const int cols = m_task.cols();
        std::uint16_t* row = m_framed.data() + margin;
        std::copy_n(m_task.mosaic.rowAddress(y), cols, row);
        for (int x = -margin; x < 0; ++x)
            row[x] = row[nearestAlike(x, cols)];
        for (int x = cols; x < inputBlock * blocks() + margin; ++x)
            row[x] = row[nearestAlike(x, cols)];
        for (int x = -margin; x < inputBlock - margin; ++x)
            takeColumn(row + x, &m_samples[offset(y, x)], m_stride, static_cast<std::uint16_t>(m_task.maximum()),
                       m_task.shift);
    }

    /// The sample at (y, x), followed by those at the same place in the blocks further right.
    const std::uint16_t* at(int y, int x) const { return &m_samples[offset(nearestAlike(y, m_task.rows()), x)]; }

private:
    static constexpr int marginBlocks = 2;
    static constexpr int margin = marginBlocks * inputBlock;

    std::size_t offset(int y, int x) const
    {
        const int column = x + margin;
        return static_cast<std::size_t>((y % m_kept * inputBlock + column % inputBlock) * m_stride +
                                        column / inputBlock);
    }

    const DebayerTask& m_task;
    int m_kept;
    int m_stride;
    std::vector<std::uint16_t> m_framed;
    std::vector<std::uint16_t> m_samples;
};

/// The weights of one sign in a filter add up to less than 2^15, so sums fit into 32 bits.
KOVARAW_CLONES
void addTaps(const BlockRows& mosaic, int blockRow, const Tap* taps, int* __restrict sums, int blocks)
{
    const std::uint16_t* samples[tapsAtOnce];
    int weights[tapsAtOnce];
    for (std::size_t k = 0; k < tapsAtOnce; ++k) {
        samples[k] = mosaic.at(blockRow + taps[k].row, taps[k].column);
        weights[k] = taps[k].weight;
    }
    for (int i = 0; i < blocks; ++i)
        sums[i] += weights[0] * samples[0][i] + weights[1] * samples[1][i] + weights[2] * samples[2][i] +
                   weights[3] * samples[3][i];
}

/// `sums` holds the first pixels of all blocks, then the second ones, and so on.
KOVARAW_CLONES
void joinBlocks(const int* sums, std::uint16_t* __restrict out, int blocks)
{
    for (int i = 0; i < blocks; ++i)
        for (int x = 0; x < outputBlock; ++x)
            out[outputBlock * i + x] = static_cast<std::uint16_t>(
                std::min(std::max(sums[x * blocks + i] >> HighSpeedFilters::fractionBits, 0), 65535));
}

class HighSpeedStripe
{
public:
    HighSpeedStripe(const DebayerTask& task, const std::array<BlockTaps, 3>& taps)
        : m_task(task), m_taps(taps), m_reach(task.filters->taps / 2 + 1), m_mosaic(task, 2 * m_reach + 1),
          m_sums(static_cast<std::size_t>(outputBlock * m_mosaic.blocks())), m_row(m_sums.size())
    {}

    void run(const Stripe& stripe)
    {
        int next = stripe.start;
        const auto writeWhenDue = [&](int y) {
            if (y == mosaicRowOf(next))
                write(next++);
        };
        const int first = mosaicRowOf(stripe.start);
        walkRows({first, mosaicRowOf(stripe.end() - 1) + 1 - first}, m_task.rows(),
                 {{m_reach, [&](int y) { m_mosaic.read(y); }}, {0, writeWhenDue}});
    }

private:
    static int mosaicRowOf(int y)
    {
        return y / outputBlock * inputBlock + greenPositions[static_cast<std::size_t>(y % outputBlock)];
    }

    void write(int y)
    {
        const int blocks = m_mosaic.blocks();
        int plane = 0;
        for (const BlockTaps& planeTaps : m_taps) {
            std::fill(m_sums.begin(), m_sums.end(), 0);
            int* sums = m_sums.data();
            for (const std::vector<Tap>& taps : planeTaps[static_cast<std::size_t>(y % outputBlock)]) {
                for (std::size_t k = 0; k < taps.size(); k += tapsAtOnce)
                    addTaps(m_mosaic, y / outputBlock * inputBlock, &taps[k], sums, blocks);
                sums += blocks;
            }
            joinBlocks(m_sums.data(), m_row.data(), blocks);
            std::copy_n(m_row.data(), m_task.output.cols(), m_task.output.plane(plane++).rowAddress(y));
        }
    }

    const DebayerTask& m_task;
    const std::array<BlockTaps, 3>& m_taps;
    int m_reach;
    BlockRows m_mosaic;
    std::vector<int> m_sums;
    std::vector<std::uint16_t> m_row; ///< of whole blocks
};

}

StripeJob highSpeed(const DebayerTask& task)
{
    return [task, taps = placeTaps(*task.filters)](const Stripe& stripe) { HighSpeedStripe(task, taps).run(stripe); };
}

}

/*
 * Resamples planes in one sweep down the output rows. The constructor works out centres, windows
 * and coefficient tables, which the jobs of run then only read. Each job uses a Band, which
 * filters an input row horizontally when a vertical window first needs it, keeps it in a ring in
 * the thread's scratch memory, and combines rows of the ring into an output row. The filters
 * passed in handle the middle columns, the plain ones the edges.
 */
#include "nodes/scale/passes/ResamplingPass.h"

#include "foundation/TargetClones.h"
#include "foundation/memory/ReadAhead.h"

#include <algorithm>
#include <memory>
#include <numeric>

namespace Kova
{
namespace
{

/// The longest kernels.
constexpr int maxTaps = 15;
/// What the vector forms may read or write beyond the last sample of a row.
constexpr int slack = 96;
constexpr int samplesPerCacheLine = cacheLineSize / sizeof(Biased);

/// Between samples and biased samples, in both directions.
template <class From, class To>
KOVARAW_CLONES void flip(const From* from, To* to, int count)
{
    for (int i = 0; i < count; ++i)
        to[i] = static_cast<To>(from[i] ^ sampleBias);
}

}

// Without kernels there is one tap and no phase, and each output sample is centred on the input
// sample of the same index. The other methods test for phases == 0.
ResamplingPass::Lines::Lines(const LineSettings& settings, int length)
    : inputLength(length), outputLength(settings.kernels ? settings.outputLength : length),
      limitsRinging(settings.limitsRinging)
{
    const FilterSet* set = settings.kernels;
    if (set) {
        if (set->taps != 7 && set->taps != 9 && set->taps != 15)
            throw ErrorValue("unsupported filter size %d", set->taps);
        taps = set->taps;
        phases = set->phases;
        kernels.assign(set->coefficients.begin(), set->coefficients.end());
    }
    // In 64 bits, since the steps may add up beyond an int before the clamp. With 7 taps and a
    // length of 100 the centres stay within -3 and 102: the window at -3 covers -6 to 0, which is
    // the edge sample throughout.
    std::int64_t position = set ? settings.offset : 0;
    for (int i = 0; i < outputLength; ++i) {
        // Further out all samples of a window are the same.
        centres.push_back(static_cast<int>(std::clamp<std::int64_t>(position, -taps / 2, length - 1 + taps / 2)));
        position += set ? set->steps[static_cast<std::size_t>(i % phases)] : 1;
    }
}

/// The output rows from one to another of one plane. Filtered input rows wait in a ring until no window needs them.
class ResamplingPass::Band
{
public:
    // The ring has one row for each vertical tap, with a stride rounded up to whole cache lines.
    // The bands of a thread share the scratch vector, so only one of them may be in use at a time.
    Band(const ResamplingPass& pass, const Tobrik::matrix<std::uint16_t>& input, Tobrik::matrix<std::uint16_t>& output)
        : m_pass(pass), m_filter(pass.horizontalFilter()), m_input(input), m_output(output),
          m_ringStride((pass.cols() + slack + samplesPerCacheLine - 1) / samplesPerCacheLine * samplesPerCacheLine)
    {
        thread_local std::vector<Biased> scratch;
        const int taps = pass.m_vertical.taps;
        // Rows start where cache lines do: a register that straddles two takes twice as long to load.
        const auto length = static_cast<std::size_t>(taps * m_ringStride + input.cols() + 4 * maxTaps + slack);
        scratch.resize(length + samplesPerCacheLine);
        void* start = scratch.data();
        std::size_t space = scratch.size() * sizeof(Biased);
        m_ring = static_cast<Biased*>(std::align(cacheLineSize, length * sizeof(Biased), start, space));
        m_row = m_ring + taps * m_ringStride;
    }

    void run(const Stripe& stripe)
    {
        const Lines& lines = m_pass.m_vertical;
        const int lastRow = lines.inputLength - 1;
        // The first input row that may still need filtering. Each band starts afresh, so
        // neighbouring stripes each filter the rows that both need.
        int next = 0;
        for (int y = stripe.start; y < stripe.end(); ++y) {
            const int centre = lines.centres[static_cast<std::size_t>(y)];
            const int first = centre - lines.taps / 2;
            const Biased* window[maxTaps];
            for (int tap = 0; tap < lines.taps; ++tap) {
                // At the top, rows repeat: with 7 taps and centre 0 the window is rows 0, 0, 0, 0,
                // 1, 2, 3. A row below next must still be in the ring, which holds as long as the
                // centres don't go back.
                const int row = std::clamp(first + tap, 0, lastRow);
                if (row >= next) {
                    filterRow(row);
                    next = row + 1;
                }
                window[tap] = ringRow(row);
            }
            std::uint16_t* out = m_output.rowAddress(y);
            const bool isInner = first >= 0 && first + lines.taps <= lines.inputLength;
            if (lines.phases == 0)
                flip(window[0], out, m_pass.cols());
            else
                m_pass.m_filters.vertical(lines.kernel(y), lines.taps, window, out, m_pass.cols(),
                                          lines.limitsRinging && isInner);
        }
    }

private:
    // As many consecutive rows as there are taps get different places, so a new row replaces one
    // that lies before the window.
    Biased* ringRow(int row) const { return m_ring + row % m_pass.m_vertical.taps * m_ringStride; }

    void filterRow(int index)
    {
        const Lines& lines = m_pass.m_horizontal;
        const std::uint16_t* in = m_input.rowAddress(index);
        Biased* out = ringRow(index);
        if (lines.phases == 0)
            return flip(in, out, lines.inputLength);

        // Beyond the ends the edge samples go on.
        const int border = 2 * (lines.taps / 2);
        flip(in, m_row + border, lines.inputLength);
        // For 7 taps the border is 6: a centre may lie 3 samples outside the row, and its window
        // reaches 3 further.
        std::fill_n(m_row, border, m_row[border]);
        std::fill_n(m_row + border + lines.inputLength, border, m_row[border + lines.inputLength - 1]);

        m_filter.upcoming = m_input.rowAddress(std::min(index + 1, m_input.rows() - 1));
        m_pass.m_filters.horizontal(m_filter, m_row, out, m_pass.m_innerBegin, m_pass.m_innerEnd, lines.limitsRinging);
        // Vector forms work in whole groups and overwrite columns on both sides of the inner
        // range, so the edge columns must be filtered after them. These go without a limit on
        // ringing.
        const auto plain = rowFilters(InstructionSet::Plain)->horizontal;
        plain(m_filter, m_row, out, 0, m_pass.m_innerBegin, false);
        plain(m_filter, m_row, out, m_pass.m_innerEnd, lines.outputLength, false);
    }

    const ResamplingPass& m_pass;
    HorizontalFilter m_filter;
    const Tobrik::matrix<std::uint16_t>& m_input;
    Tobrik::matrix<std::uint16_t>& m_output;
    const std::ptrdiff_t m_ringStride;
    Biased* m_ring;
    Biased* m_row;
};

ResamplingPass::ResamplingPass(int inputRows, int inputCols, const LineSettings& horizontal,
                               const LineSettings& vertical, const RowFilters& filters)
    : m_horizontal(horizontal, inputCols), m_vertical(vertical, inputRows),
      // Vector forms load neighbouring windows from one place, which may lie too far before the row.
      m_filters(horizontal.offset < -m_horizontal.taps / 2 ? *rowFilters(InstructionSet::Plain) : filters)
{
    if (!horizontal.kernels)
        return;
    const int reach = m_horizontal.taps / 2;
    // As long as the centres don't decrease, these counts are also the bounds of the inner range.
    // For 7 taps and 100 columns it holds the centres 3 to 95.
    for (const int centre : m_horizontal.centres) {
        // The window starts at centre - reach, and m_row has 2 * reach samples before the first
        // one: together centre + reach.
        m_windows.push_back(centre + reach);
        m_innerBegin += centre < reach;
        m_innerEnd += centre < inputCols - reach - 1;
    }
    // In narrow rows the counts may cross: 5 columns and 7 taps count centres below 3 and below 1.
    // An empty range then lets the two plain calls cover each column once.
    m_innerEnd = std::max(m_innerEnd, m_innerBegin);
    if (m_filters.layout)
        makeGroups(horizontal.kernels->steps);
}

void ResamplingPass::makeGroups(const std::vector<int>& steps)
{
    const GroupLayout& layout = *m_filters.layout;
    const Lines& lines = m_horizontal;
    // The last group reads a full set of windows even past the last column, and finds the last
    // window repeated there.
    m_windows.resize(m_windows.size() + static_cast<std::size_t>(layout.outputs),
                     m_windows.empty() ? 0 : m_windows.back());
    // The number of groups after which phases and groups line up again: 6 phases in groups of 16
    // give 6 / 2 = 3.
    m_groupKinds = lines.phases / std::gcd(lines.phases, layout.outputs);

    std::vector<int> positions{0};
    for (int output = 0; output < m_groupKinds * layout.outputs; ++output)
        positions.push_back(positions.back() + steps[static_cast<std::size_t>(output % lines.phases)]);
    const auto eachOutput = [&](int kind, const auto& use) {
        for (int half = 0; half < 2; ++half)
            for (int place = 0; place < layout.outputs / 2; ++place)
                use(kind * layout.outputs + layout.outputAt(half, place));
    };
    // For each kind the table holds the pickers first, then the coefficients of one pair of taps
    // after another. HorizontalWindows relies on this order.
    for (int kind = 0; kind < m_groupKinds; ++kind) {
        eachOutput(kind, [&](int output) {
            const int distance = positions[static_cast<std::size_t>(output)] -
                                 positions[static_cast<std::size_t>(output / layout.block * layout.block)];
            m_groups.push_back(layout.picker(distance));
            m_hasWideBlocks |= distance + 2 > layout.samples;
        });
        for (int pair = 0; pair < pairCount(lines.taps); ++pair)
            eachOutput(kind, [&](int output) {
                m_groups.push_back(pairedCoefficients(lines.kernel(output), lines.taps, pair));
            });
    }
}

HorizontalFilter ResamplingPass::horizontalFilter() const
{
    return {m_horizontal.taps, m_horizontal.phases, m_horizontal.kernels.data(), m_windows.data(), m_groups.data(),
            m_groupKinds,      m_hasWideBlocks};
}

void ResamplingPass::run(const Image& input, Image& output, const ParallelProcessor& parallel, Work work) const
{
    const auto runBand = [&](int plane, const Stripe& stripe) {
        Band(*this, input.plane(plane), output.plane(plane)).run(stripe);
    };
    if (work == Work::Planes)
        return parallel.planes(output.planeCount(), [&](int plane) { runBand(plane, {0, rows()}); });
    parallel.stripes(rows(), [&](const Stripe& stripe) {
        for (int plane = 0; plane < output.planeCount(); ++plane)
            runBand(plane, stripe);
    });
}

}

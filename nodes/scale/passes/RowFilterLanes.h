/*
 * Filters rows in registers, a group of Lanes::outputs samples at a time. filterGroups and
 * filterVertically walk along a row and wrap each group in a windows class. filtered asks that
 * class for pairs of samples and their coefficients, sums them in two halves of 32-bit lanes and
 * packs these into one register, after which limited may pull back overshoots. The two directions
 * share this arithmetic and differ in how the pairs are made: by pickers from one row, or by
 * interleaving two rows.
 */
#pragma once

#include "nodes/scale/passes/RowFilters.h"

#include <cstring>

/// The inner loops over registers of one instruction set, which `Lanes` wraps. Include it where that set is switched
/// on; nothing here may come from elsewhere, or another file could end up with code for this set.

namespace Kova
{

/// The windows of one group of outputs, as pairs of samples with their coefficients.
template <class Lanes, int taps, bool isWide>
class HorizontalWindows
{
public:
    using Register = typename Lanes::Register;
    static constexpr int registerWords = Lanes::outputs / 2;
    // Two registers of pickers, then two of coefficients for each pair; the tables of makeGroups
    // must have this size.
    static constexpr int tableWords = 2 * (1 + pairCount(taps)) * registerWords;

    HorizontalWindows(const Biased* row, const int* windows, const std::uint32_t* table)
        : m_coefficients(table + 2 * registerWords)
    {
        for (int half = 0; half < 2; ++half) {
            const Register picker = Lanes::load(table + half * registerWords);
            for (int pair = 0; pair < pairCount(taps); ++pair) {
                const Biased* from = row + pairStart(taps, pair);
                // The pairs are kept because the sum, the slope and the extremes all use them.
                // isWide is a template parameter, so the inner loop has no branch for it.
                m_pairs[half][pair] =
                    isWide ? Lanes::pickWide(from, windows, half, picker) : Lanes::pick(from, windows, half, picker);
            }
        }
    }

    Register pair(int half, int pair) const { return m_pairs[half][pair]; }
    Register coefficients(int half, int pair) const
    {
        // The two halves of a pair stand side by side: pair 1, half 0 is 2 registers in.
        return Lanes::load(m_coefficients + (2 * pair + half) * registerWords);
    }
    void extremes(Register& minimum, Register& maximum) const
    {
        Register least[2];
        Register most[2];
        for (int half = 0; half < 2; ++half) {
            least[half] = most[half] = m_pairs[half][0];
            for (int pair = 1; pair < pairCount(taps); ++pair) {
                least[half] = Lanes::min(least[half], m_pairs[half][pair]);
                most[half] = Lanes::max(most[half], m_pairs[half][pair]);
            }
        }
        // A 32-bit lane holds two samples of one output. Splitting firsts from seconds leaves one
        // 16-bit lane per output, which has to be in the order in which filtered packs its sums.
        minimum = Lanes::min(Lanes::packFirsts(least[0], least[1]), Lanes::packSeconds(least[0], least[1]));
        maximum = Lanes::max(Lanes::packFirsts(most[0], most[1]), Lanes::packSeconds(most[0], most[1]));
    }

private:
    Register m_pairs[2][pairCount(taps)];
    const std::uint32_t* m_coefficients;
};

/// The same for columns x and following of a window of rows.
template <class Lanes, int taps>
class VerticalWindows
{
public:
    using Register = typename Lanes::Register;

    VerticalWindows(const Register* coefficients, const Biased* const* rows, int x)
        : m_coefficients(coefficients), m_rows(rows), m_x(x)
    {}

    // Puts the samples of two rows side by side, so that one multiplyAdd covers two taps of a
    // column. Packing the two halves in filtered brings the columns back in order, so no inOrder
    // follows as it does in filterGroups.
    Register pair(int half, int pair) const
    {
        const Register first = sample(pairStart(taps, pair));
        const Register second = sample(pairStart(taps, pair) + 1);
        return half == 0 ? Lanes::interleaveLow(first, second) : Lanes::interleaveHigh(first, second);
    }
    Register coefficients(int /*half*/, int pair) const { return m_coefficients[pair]; }
    void extremes(Register& minimum, Register& maximum) const
    {
        minimum = maximum = sample(0);
        for (int tap = 1; tap < taps; ++tap) {
            minimum = Lanes::min(minimum, sample(tap));
            maximum = Lanes::max(maximum, sample(tap));
        }
    }

private:
    Register sample(int tap) const { return Lanes::load(m_rows[tap] + m_x); }

    const Register* m_coefficients;
    const Biased* const* m_rows;
    int m_x;
};

/// The samples before the centre less those after it.
template <int taps>
struct SlopeKernel
{
    constexpr SlopeKernel()
    {
        // For 7 taps this gives 1, 1, 1, 0, -1, -1, -1. The sum is 0, so the bias of the samples
        // drops out of the slope.
        for (int tap = 0; tap < taps; ++tap)
            coefficients[tap] = static_cast<Biased>((tap < taps / 2) - (tap > taps / 2));
    }
    Biased coefficients[taps]{};
};

/// freedom * distance / 1023, rounded down, for a freedom of 0 to 1023 and a distance of -8192 to 8192.
template <class Lanes>
typename Lanes::Register shareOf(typename Lanes::Register freedom, typename Lanes::Register distance)
{
    // With a factor of 15 bits the estimate is right or one too high; the sign of the remainder tells which.
    const auto factor = Lanes::add(Lanes::template shiftLeft16<5>(freedom), Lanes::template shiftRight16<5>(freedom));
    const auto estimate = Lanes::multiplyRounded(factor, distance);
    // The low 16 bits of the products are enough, as their difference lies between -1023 and 1022.
    // For freedom 512 and distance 1 the factor is 16400, the estimate 1 and the remainder -511,
    // so 1 is taken off and 0 is left.
    const auto remainder =
        Lanes::subtract(Lanes::multiplyLow(freedom, distance), Lanes::multiplyLow(estimate, Lanes::all16(1023)));
    return Lanes::subtract(estimate, Lanes::template shiftRight16<15>(remainder));
}

/// Pulls what overshoots its window back towards the nearest extreme, the more the steeper the edge is. Plain form:
/// limitRinging. Groups without an overshoot take the same way: a branch for them can't be predicted, and costs more.
template <class Lanes, int taps, class Windows>
__attribute__((always_inline)) inline typename Lanes::Register limited(const Windows& windows,
                                                                       typename Lanes::Register value)
{
    using Register = typename Lanes::Register;
    constexpr SlopeKernel<taps> slopeKernel;
    Register slopes[2];
    for (int half = 0; half < 2; ++half) {
        slopes[half] = Lanes::all32(0);
        for (int pair = 0; pair < pairCount(taps); ++pair)
            slopes[half] = Lanes::multiplyAdd(
                slopes[half], windows.pair(half, pair),
                Lanes::all32(static_cast<int>(pairedCoefficients(slopeKernel.coefficients, taps, pair))));
    }
    const Register steepness = Lanes::template shiftRight16<2>(Lanes::packMagnitudes(slopes[0], slopes[1]));
    // What is left of 1023 after a quarter of the slope, but not less than 0: a slope of 2000
    // leaves 523. At 4092 and above nothing is left, and an overshoot ends at the extreme itself.
    const Register freedom = Lanes::excess(Lanes::all16(1023), steepness);

    Register minimum;
    Register maximum;
    windows.extremes(minimum, maximum);
    // Without an overshoot nearest is the value itself, so distance is 0 and the value comes out
    // unchanged. With a maximum of 16000, a value of 20000 and a freedom of 523, the value is
    // first cut to 18000, then 523 * 2000 / 1023 = 1022 is added to 16000.
    const Register nearest = Lanes::min16(Lanes::max16(value, Lanes::flip(minimum)), Lanes::flip(maximum));
    const Register sevenEighths = Lanes::multiplyHigh(nearest, Lanes::all16(65536 / 8 * 7));
    // Saturated, as nine eighths of a bright sample may not fit in 16 bits.
    const Register nineEighths = Lanes::addSaturated(nearest, Lanes::template shiftRight16<3>(nearest));
    const Register distance = Lanes::subtract(Lanes::min16(Lanes::max16(value, sevenEighths), nineEighths), nearest);
    return Lanes::add(nearest, shareOf<Lanes>(freedom, distance));
}

template <class Lanes, int taps, class Windows>
__attribute__((always_inline)) inline typename Lanes::Register filtered(const Windows& windows, bool limitsRinging)
{
    typename Lanes::Register sums[2];
    for (int half = 0; half < 2; ++half) {
        // The samples are biased but the result is not; sumBias makes up for that, as in
        // filterSample.
        sums[half] = Lanes::all32(sumBias);
        for (int pair = 0; pair < pairCount(taps); ++pair)
            sums[half] = Lanes::multiplyAdd(sums[half], windows.pair(half, pair), windows.coefficients(half, pair));
        sums[half] = Lanes::template shiftRight32<sumShift>(sums[half]);
    }
    const typename Lanes::Register value = Lanes::pack(sums[0], sums[1]);
    return limitsRinging ? limited<Lanes, taps>(windows, value) : value;
}

/// The filter comes as a copy, which no store can touch: so its fields stay in registers.
template <class Lanes, int taps, bool isWide>
void filterGroups(const HorizontalFilter filter, const Biased* row, Biased* out, int begin, int end, bool limitsRinging)
{
    using Windows = HorizontalWindows<Lanes, taps, isWide>;
    // Work starts at a whole group: with 16 outputs, a begin of 40 goes back to column 32 in group
    // 2. Columns outside the range are written too, so the caller needs room there and has to fill
    // in the edges afterwards.
    int kind = begin / Lanes::outputs % filter.groupKinds;
    for (int x = begin / Lanes::outputs * Lanes::outputs; x < end; x += Lanes::outputs) {
        for (int output = 0; output < Lanes::outputs; output += 16)
            __builtin_prefetch(filter.upcoming + filter.windows[x + output]);
        const Windows windows(row, filter.windows + x, filter.groups + kind * Windows::tableWords);
        // A group is computed in the order of the layout, and inOrder sorts it by column. The flip
        // makes the samples biased, as the vertical filter reads them.
        Lanes::store(out + x, Lanes::inOrder(Lanes::flip(filtered<Lanes, taps>(windows, limitsRinging))));
        kind = kind + 1 < filter.groupKinds ? kind + 1 : 0;
    }
}

template <class Lanes, int taps>
void filterHorizontally(const HorizontalFilter& filter, const Biased* row, Biased* out, int begin, int end,
                        bool limitsRinging)
{
    const auto run = filter.isWide ? filterGroups<Lanes, taps, true> : filterGroups<Lanes, taps, false>;
    run(filter, row, out, begin, end, limitsRinging);
}

template <class Lanes, int taps>
void filterVertically(const Biased* kernel, const Biased* const* rows, std::uint16_t* out, int width,
                      bool limitsRinging)
{
    typename Lanes::Register coefficients[pairCount(taps)];
    for (int pair = 0; pair < pairCount(taps); ++pair)
        coefficients[pair] = Lanes::all32(static_cast<int>(pairedCoefficients(kernel, taps, pair)));
    const Biased* window[taps];
    std::memcpy(window, rows, sizeof window);
    int x = 0;
    for (; x + Lanes::outputs <= width; x += Lanes::outputs) {
        readAhead(out + x);
        Lanes::store(out + x,
                     filtered<Lanes, taps>(VerticalWindows<Lanes, taps>(coefficients, window, x), limitsRinging));
    }
    // The last columns go through a buffer, so that nothing is written beyond the width of the
    // output row. The input rows are still read beyond it, which the slack of the ring allows for.
    // With 32 outputs and a width of 100, 4 samples are copied.
    if (x < width) {
        std::uint16_t rest[Lanes::outputs];
        Lanes::store(rest, filtered<Lanes, taps>(VerticalWindows<Lanes, taps>(coefficients, rows, x), limitsRinging));
        std::memcpy(out + x, rest, static_cast<std::size_t>(width - x) * sizeof(std::uint16_t));
    }
}

template <class Lanes>
constexpr RowFilters makeRowFilters(const GroupLayout& layout)
{
    // Lambdas without captures turn into plain function pointers. Of the layout only the address
    // is kept, so it must outlive the result.
    return {&layout,
            [](const HorizontalFilter& filter, const Biased* row, Biased* out, int begin, int end, bool limits) {
                // Any other size would run as 15; the constructor of Lines lets only 7, 9 and 15
                // through.
                const auto run = filter.taps == 7   ? filterHorizontally<Lanes, 7>
                                 : filter.taps == 9 ? filterHorizontally<Lanes, 9>
                                                    : filterHorizontally<Lanes, 15>;
                run(filter, row, out, begin, end, limits);
            },
            [](const Biased* kernel, int taps, const Biased* const* rows, std::uint16_t* out, int width, bool limits) {
                const auto run = taps == 7   ? filterVertically<Lanes, 7>
                                 : taps == 9 ? filterVertically<Lanes, 9>
                                             : filterVertically<Lanes, 15>;
                run(kernel, rows, out, width, limits);
            }};
}

}

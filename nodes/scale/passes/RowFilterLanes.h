#pragma once

#include "nodes/scale/passes/RowFilters.h"

#include <cstring>

/// The inner loops over registers of one instruction set, which `Lanes` wraps. Include it where that set is switched
/// on; nothing here may come from elsewhere, or another file could end up with code for this set.

namespace Kova
{

/// The windows of one group of outputs, as pairs of samples with their coefficients.
template <class Lanes, int taps>
class HorizontalWindows
{
public:
    using Register = typename Lanes::Register;
    static constexpr int registerWords = Lanes::outputs / 2;
    static constexpr int tableWords = 2 * (1 + pairCount(taps)) * registerWords;

    HorizontalWindows(const Biased* row, const int* windows, const std::uint32_t* table, bool isWide)
        : m_coefficients(table + 2 * registerWords)
    {
        for (int half = 0; half < 2; ++half) {
            const Register picker = Lanes::load(table + half * registerWords);
            for (int pair = 0; pair < pairCount(taps); ++pair) {
                const Biased* from = row + pairStart(taps, pair);
                m_pairs[half][pair] =
                    isWide ? Lanes::pickWide(from, windows, half, picker) : Lanes::pick(from, windows, half, picker);
            }
        }
    }

    Register pair(int half, int pair) const { return m_pairs[half][pair]; }
    Register coefficients(int half, int pair) const
    {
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
            least[half] = Lanes::min(least[half], Lanes::swapPairs(least[half]));
            most[half] = Lanes::max(most[half], Lanes::swapPairs(most[half]));
        }
        minimum = Lanes::packPairs(least[0], least[1]);
        maximum = Lanes::packPairs(most[0], most[1]);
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
        for (int tap = 0; tap < taps; ++tap)
            coefficients[tap] = static_cast<Biased>((tap < taps / 2) - (tap > taps / 2));
    }
    Biased coefficients[taps]{};
};

/// Pulls what overshoots its window back towards the nearest extreme, the more the steeper the edge is. Plain form:
/// limitRinging.
template <class Lanes, int taps, class Windows>
__attribute__((always_inline)) inline typename Lanes::Register limited(const Windows& windows,
                                                                       typename Lanes::Register value)
{
    using Register = typename Lanes::Register;
    Register minimum;
    Register maximum;
    windows.extremes(minimum, maximum);
    minimum = Lanes::flip(minimum);
    maximum = Lanes::flip(maximum);
    Register above = Lanes::excess(value, maximum);
    Register below = Lanes::excess(minimum, value);
    if (!Lanes::isAnySet(above, below))
        return value;

    constexpr SlopeKernel<taps> slopeKernel;
    Register steepness[2];
    for (int half = 0; half < 2; ++half) {
        Register slope = Lanes::all32(0);
        for (int pair = 0; pair < pairCount(taps); ++pair)
            slope = Lanes::multiplyAdd(
                slope, windows.pair(half, pair),
                Lanes::all32(static_cast<int>(pairedCoefficients(slopeKernel.coefficients, taps, pair))));
        steepness[half] = Lanes::quarterMagnitude(slope);
    }
    const Register freedom = Lanes::excess(Lanes::all16(1023), Lanes::pack(steepness[0], steepness[1]));

    // x / 8 rounded down above and up below, then freedom * x / 1023 in the same way.
    above = Lanes::min16(above, Lanes::template shiftRight16<3>(maximum));
    below = Lanes::min16(below, Lanes::add(Lanes::template shiftRight16<3>(minimum),
                                           Lanes::min16(Lanes::both(minimum, Lanes::all16(7)), Lanes::all16(1))));
    const auto share = [&](Register distance, int rounding) {
        const Register quotient = Lanes::multiplyHigh(Lanes::template shiftLeft16<6>(freedom), distance);
        const Register rest = Lanes::both(Lanes::multiplyLow(freedom, distance), Lanes::all16(1023));
        const Register sum = Lanes::add(Lanes::add(quotient, rest), Lanes::all16(rounding));
        const Register carry = Lanes::add(Lanes::add(sum, Lanes::template shiftRight16<10>(sum)), Lanes::all16(1));
        return Lanes::add(quotient, Lanes::template shiftRight16<10>(carry));
    };
    const Register extreme = Lanes::min16(Lanes::max16(value, minimum), maximum);
    return Lanes::subtract(Lanes::add(extreme, share(above, 0)), share(below, 1022));
}

template <class Lanes, int taps, class Windows>
__attribute__((always_inline)) inline typename Lanes::Register filtered(const Windows& windows, bool limitsRinging)
{
    typename Lanes::Register sums[2];
    for (int half = 0; half < 2; ++half) {
        sums[half] = Lanes::all32(sumBias);
        for (int pair = 0; pair < pairCount(taps); ++pair)
            sums[half] = Lanes::multiplyAdd(sums[half], windows.pair(half, pair), windows.coefficients(half, pair));
        sums[half] = Lanes::template shiftRight32<sumShift>(sums[half]);
    }
    const typename Lanes::Register value = Lanes::pack(sums[0], sums[1]);
    return limitsRinging ? limited<Lanes, taps>(windows, value) : value;
}

template <class Lanes, int taps>
void filterHorizontally(const HorizontalFilter& filter, const Biased* row, Biased* out, int begin, int end,
                        bool limitsRinging)
{
    using Windows = HorizontalWindows<Lanes, taps>;
    int kind = begin / Lanes::outputs % filter.groupKinds;
    for (int x = begin / Lanes::outputs * Lanes::outputs; x < end; x += Lanes::outputs) {
        const Windows windows(row, filter.windows + x, filter.groups + kind * Windows::tableWords, filter.isWide);
        Lanes::store(out + x, Lanes::inOrder(Lanes::flip(filtered<Lanes, taps>(windows, limitsRinging))));
        kind = kind + 1 < filter.groupKinds ? kind + 1 : 0;
    }
}

template <class Lanes, int taps>
void filterVertically(const Biased* kernel, const Biased* const* rows, std::uint16_t* out, int width,
                      bool limitsRinging)
{
    typename Lanes::Register coefficients[pairCount(taps)];
    for (int pair = 0; pair < pairCount(taps); ++pair)
        coefficients[pair] = Lanes::all32(static_cast<int>(pairedCoefficients(kernel, taps, pair)));
    int x = 0;
    for (; x + Lanes::outputs <= width; x += Lanes::outputs)
        Lanes::store(out + x,
                     filtered<Lanes, taps>(VerticalWindows<Lanes, taps>(coefficients, rows, x), limitsRinging));
    if (x < width) {
        std::uint16_t rest[Lanes::outputs];
        Lanes::store(rest, filtered<Lanes, taps>(VerticalWindows<Lanes, taps>(coefficients, rows, x), limitsRinging));
        std::memcpy(out + x, rest, static_cast<std::size_t>(width - x) * sizeof(std::uint16_t));
    }
}

template <class Lanes>
constexpr RowFilters makeRowFilters(const GroupLayout& layout)
{
    return {&layout,
            [](const HorizontalFilter& filter, const Biased* row, Biased* out, int begin, int end, bool limits) {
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

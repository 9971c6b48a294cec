/*
 * Holds the plain row filters and picks the filters that suit the processor. Both directions go
 * through filterSample and differ only in where the samples of a window come from; limitRinging
 * then pulls back the result if asked to. rowFilters answers null for a set that the processor
 * lacks, so fastestRowFilters can try the vector sets in turn and fall back on the plain one.
 */
#include "nodes/scale/passes/RowFilters.h"

#include <algorithm>
#include <cstdlib>

namespace Kova
{
namespace
{

/// Pulls a value that overshoots the samples it was made from back towards the nearest of them, the more the steeper
/// the edge is. The slope is the sum of the samples before the centre less that of the samples after it.
int limitRinging(int value, int minimum, int maximum, int slope)
{
    // With a minimum of 8000, a value of 6000 is first raised to 7000. A slope of 2000 gives a
    // pull of 500, so the result is (523 * 7000 + 500 * 8000) / 1023 = 7488.
    const int pull = std::min(std::abs(slope) / 4, 1023);
    if (value < minimum)
        return ((1023 - pull) * std::max(value, 7 * minimum / 8) + pull * minimum) / 1023;
    if (value > maximum)
        return ((1023 - pull) * std::min(value, 9 * maximum / 8) + pull * maximum) / 1023;
    return value;
}

/// One output sample; `sampleAt` answers the samples of its window.
template <class Window>
std::uint16_t filterSample(const Biased* kernel, int taps, bool limitsRinging, const Window& sampleAt)
{
    int sum = sumBias;
    for (int tap = 0; tap < taps; ++tap)
        sum += kernel[tap] * sampleAt(tap);
    const int value = std::clamp(sum >> sumShift, 0, 65535);
    if (!limitsRinging)
        return static_cast<std::uint16_t>(value);

    // Starts from the centre tap, which the loop leaves out as it takes the taps around it in
    // pairs; this needs an odd number of taps.
    int minimum = sampleAt(taps / 2);
    int maximum = minimum;
    int slope = 0;
    for (int tap = 0; tap < taps / 2; ++tap) {
        const int before = sampleAt(tap);
        const int after = sampleAt(taps - 1 - tap);
        minimum = std::min({minimum, before, after});
        maximum = std::max({maximum, before, after});
        slope += before - after;
    }
    // The extremes get their bias taken out to compare with the value; in the slope it has
    // cancelled out.
    return static_cast<std::uint16_t>(limitRinging(value, minimum + sampleBias, maximum + sampleBias, slope));
}

void filterHorizontally(const HorizontalFilter& filter, const Biased* row, Biased* out, int begin, int end,
                        bool limitsRinging)
{
    for (int x = begin; x < end; ++x) {
        const Biased* window = row + filter.windows[x];
        const Biased* kernel = filter.kernels + x % filter.phases * filter.taps;
        const std::uint16_t sample =
            filterSample(kernel, filter.taps, limitsRinging, [&](int tap) { return window[tap]; });
        // Biased again, as the vertical filter expects its rows.
        out[x] = static_cast<Biased>(sample - sampleBias);
    }
}

void filterVertically(const Biased* kernel, int taps, const Biased* const* rows, std::uint16_t* out, int width,
                      bool limitsRinging)
{
    for (int x = 0; x < width; ++x)
        out[x] = filterSample(kernel, taps, limitsRinging, [&](int tap) { return rows[tap][x]; });
}

// The null layout tells ResamplingPass to make no group tables.
constexpr RowFilters plainRowFilters{nullptr, filterHorizontally, filterVertically};

}

#if defined(__x86_64__)
extern const RowFilters avx2RowFilters;
extern const RowFilters avx512RowFilters;
#endif

const RowFilters* rowFilters(InstructionSet set)
{
    switch (set) {
#if defined(__x86_64__)
    case InstructionSet::Avx2:
        return __builtin_cpu_supports("avx2") ? &avx2RowFilters : nullptr;
    case InstructionSet::Avx512:
        return __builtin_cpu_supports("avx512bw") && __builtin_cpu_supports("avx512vnni") ? &avx512RowFilters : nullptr;
#endif
    case InstructionSet::Plain:
        return &plainRowFilters;
    default:
        return nullptr;
    }
}

const RowFilters& fastestRowFilters()
{
    // Where the code isn't built for x86-64, both answers are null and the plain filters remain.
    for (const InstructionSet set : {InstructionSet::Avx512, InstructionSet::Avx2})
        if (const RowFilters* filters = rowFilters(set))
            return *filters;
    return plainRowFilters;
}

}

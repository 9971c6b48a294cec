/*
 * Hands out pairs of nine-tap kernels, one soft and one sharp, for a fixed list of ratios, and
 * stored pairs of 9 or 15 taps for 1:1. A ratio leads to its steps and then to a cache, which is
 * filled on demand by designing the kernels as windowed sums of cosines. Steps and kernels belong
 * together, since each kernel is placed relative to the input sample that the steps before it have
 * reached. The cache is shared by all callers, behind a lock.
 */
#include "nodes/scale/kernels/TabledKernels.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <numeric>

namespace Kova
{
namespace
{

constexpr int taps = 9;
constexpr int centre = taps / 2;

/// Steps of the tabled ratios. Empty ones come from the position of each output sample.
const std::map<Ratio, std::vector<int>>& stepTable()
{
    // Where steps are given, they number y and add up to x, so that each round of phases starts x
    // input samples after the last: 5:3 has 2 + 1 + 2 = 5.
    static const std::map<Ratio, std::vector<int>> table{
        {{2, 3}, {1, 0, 1}},
        {{3, 4}, {1, 1, 1, 0}},
        {{4, 3}, {1, 2, 1}},
        {{5, 2}, {3, 2}},
        {{5, 3}, {2, 1, 2}},
        {{5, 4}, {1, 2, 1, 1}},
        {{5, 6}, {1, 1, 1, 1, 1, 0}},
        {{5, 8}, {1, 1, 0, 1, 0, 1, 1, 0}},
        {{7, 5}, {2, 1, 1, 2, 1}},
        {{8, 3}, {3, 2, 3}},
        {{8, 9}, {1, 1, 1, 1, 0, 1, 1, 1, 1}},
        {{10, 13}, {1, 1, 0, 1, 1, 1, 0, 1, 1, 1, 0, 1, 1}},
        {{15, 16}, {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0}},
        {{16, 9}, {2, 2, 2, 1, 2, 2, 2, 2, 1}},
        {{41, 15}, {3, 3, 3, 2, 3, 3, 2, 3, 3, 3, 2, 3, 3, 3, 2}},
        {{41, 16}, {3, 2, 3, 3, 2, 3, 2, 3, 2, 3, 2, 3, 3, 2, 3, 2}},
        {{36, 37}, {}},
        {{41, 24}, {}},
        {{41, 30}, {}},
        {{41, 32}, {}},
        {{41, 48}, {}},
        {{41, 60}, {}},
        {{41, 64}, {}},
        {{45, 64}, {}},
        {{80, 111}, {}},
        {{135, 148}, {}},
    };
    return table;
}

std::vector<int> stepsByPosition(Ratio ratio)
{
    std::vector<int> steps;
    // The input sample under the middle of an output sample, rounded down. For 41:24 the positions
    // 0, 2, 4 and 5 give the steps 2, 2 and 1. As position(y) is position(0) + x, these steps add
    // up to x too.
    const auto position = [&](int phase) { return (2 * phase + 1) * ratio.x / (2 * ratio.y); };
    for (int p = 0; p < ratio.y; ++p)
        steps.push_back(position(p + 1) - position(p));
    return steps;
}

/// A windowed low pass whose gain rises with the frequency, `boost` times at most.
class LowPass
{
public:
    LowPass(Ratio ratio, double boost, double halfWidth) : m_halfWidth(halfWidth)
    {
        // Shrinking narrows the band in proportion: 5:2 has a reach of 0.4 and thus frequencies up
        // to 0.168 cycles per input sample. Enlarging leaves the limit at 0.42.
        const double reach = std::min(1.0, static_cast<double>(ratio.y) / ratio.x);
        for (int j = 0; j < bands; ++j) {
            const double frequency = (j + 0.5) * (0.42 * reach) / bands;
            const double bend = frequency / (0.19 * reach);
            m_frequencies[j] = frequency;
            m_gains[j] = 1.0 + boost * (1.0 - std::exp(-bend * bend));
        }
    }

    double operator()(double x) const
    {
        const double u = x / m_halfWidth;
        if (std::fabs(u) >= 1.0)
            return 0.0;
        // The sum isn't normalised, since makeKernels divides by the total of the taps.
        double sum = 0.0;
        for (int j = 0; j < bands; ++j)
            sum += m_gains[j] * std::cos(2.0 * pi * m_frequencies[j] * x);
        return (0.5 + 0.5 * std::cos(pi * u)) * sum;
    }

private:
    static constexpr int bands = 64;
    static constexpr double pi = 3.141592653589793;

    double m_halfWidth;
    double m_frequencies[bands];
    double m_gains[bands];
};

std::vector<int> makeKernels(Ratio ratio, const std::vector<int>& steps, const LowPass& lowPass)
{
    std::vector<int> kernels;
    int reached = 0;
    for (int p = 0; p < ratio.y; reached += steps[static_cast<std::size_t>(p++)]) {
        // How far the middle of the output sample lies from the base sample, in input samples.
        // Phase 1 of 5:2 has 3.75 - 0.5 - 3 = 0.25, which puts its taps at -4.25 to 3.75.
        const double offset = (p + 0.5) * ratio.x / ratio.y - 0.5 - reached;
        double weights[taps];
        for (int i = 0; i < taps; ++i)
            weights[i] = lowPass(i - centre - offset);
        const double sum = std::accumulate(weights, weights + taps, 0.0);
        int rest = FilterSet::scale;
        for (const double weight : weights) {
            kernels.push_back(static_cast<int>(std::lround(weight * FilterSet::scale / sum)));
            rest -= kernels.back();
        }
        // Rounding nine taps can miss the scale by up to 4. The centre tap takes up the
        // difference, so that each phase adds up to exactly 4096.
        kernels[static_cast<std::size_t>(p * taps + centre)] += rest;
    }
    return kernels;
}

TabledKernels makeTabledKernels(Ratio ratio, std::vector<int> steps)
{
    if (steps.empty())
        steps = stepsByPosition(ratio);
    std::vector<int> soft = makeKernels(ratio, steps, LowPass(ratio, 0.0, 7.75));
    std::vector<int> sharp = makeKernels(ratio, steps, LowPass(ratio, ratio.x < ratio.y ? 1.0 : 1.3, 7.0));
    return {std::move(steps), std::move(soft), std::move(sharp)};
}

/// Filters without a change of size.
const TabledKernels& sameSizeKernels(int length)
{
    static const TabledKernels nine{
        {1}, {-201, 367, -532, 653, 3522, 653, -532, 367, -201}, {-96, 319, -1472, 790, 5014, 790, -1472, 319, -96}};
    static const TabledKernels fifteen{{1},
                                       {16, -54, 124, -225, 344, -458, 542, 3518, 542, -458, 344, -225, 124, -54, 16},
                                       {-62, 32, 37, -337, 369, -1291, 681, 5238, 681, -1291, 369, -337, 37, 32, -62}};
    if (length != 9 && length != 15)
        throw ErrorValue("unsupported kernel size %d for tabled 1:1/B filter", length);
    return length == 9 ? nine : fifteen;
}

}

const TabledKernels& tabledKernels(int length, Ratio ratio)
{
    if (ratio == Ratio{1, 1})
        return sameSizeKernels(length);
    // Ratios match by their exact terms: 8:6 isn't found as 4:3.
    const auto entry = stepTable().find(ratio);
    if (entry == stepTable().end())
        throw ErrorValue("no tabled filter array for %d:%d", ratio.x, ratio.y);
    if (length != taps)
        throw ErrorValue("unsupported kernel size %d for %d:%d filter", length, ratio.x, ratio.y);

    static std::mutex lock;
    static std::map<Ratio, TabledKernels> made{
        {{4, 3},
         {{1, 2, 1},
          {131,  -1,  -446, 756, 2497, 1485, -296, -194, 164,  70,  128,  -383, 121, 2147,
           2147, 121, -383, 128, 164,  -194, -296, 1485, 2497, 756, -446, -1,   131},
          {185,  -114, -1179, 705, 3824, 1994, -1027, -519, 227,  97,  147,   -957, -385, 3194,
           3195, -385, -957,  147, 227,  -519, -1027, 1994, 3824, 705, -1179, -114, 185}}}};
    // Held from the search to the insertion, so that no ratio is designed twice at once. The
    // returned reference outlasts the lock, since a map doesn't move its entries and none is
    // removed or changed here.
    const std::lock_guard<std::mutex> guard(lock);
    const auto known = made.find(ratio);
    return known != made.end() ? known->second
                               : made.emplace(ratio, makeTabledKernels(ratio, entry->second)).first->second;
}

}

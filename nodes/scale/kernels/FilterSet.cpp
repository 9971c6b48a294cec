/*
 * Makes the integer kernels of a filter set, one for each phase of a ratio, and the steps between
 * them. designKernels computes them with KernelDesigner, starting from a sharpness expected to
 * work and raising it while the kernels stay valid. setTabledKernels blends two stored sets
 * instead. Both pass each kernel to validateKernel, which demands a sum of exactly
 * FilterSet::scale and bounds the negative and positive parts.
 */
#include "nodes/scale/kernels/FilterSet.h"

#include "Portabel/CordalIP/InterpolationFunction.h"
#include "nodes/scale/kernels/TabledKernels.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numeric>

namespace Kova
{
namespace
{

// In input samples, for the distance between the centre of mass and its target.
constexpr double tolerance = 0.001;
/// How often the centre of a kernel is corrected at most.
constexpr int usualCorrections = 100;
// Bounds the work that a caller can ask for by maxIterations.
constexpr int mostCorrections = 1000;

// Treats both signs alike: 2.5 becomes 3 and -2.5 becomes -3, so a symmetric kernel stays
// symmetric.
int roundHalfAway(double value)
{
    return static_cast<int>(value >= 0.0 ? std::floor(value + 0.5) : std::ceil(value - 0.5));
}

double lanczosWeight(double x, double cutoff, double halfWidth)
{
    const double t = std::fabs(x * cutoff);
    // The window falls to zero at halfWidth; beyond it the product would rise again, so it is cut
    // off.
    return halfWidth > t ? Tobrik::sinc(t) * Tobrik::sinc(t / halfWidth) : 0.0;
}

/// Up to this sharpness all Lanczos kernels of a ratio pass validateKernel, given the usual corrections. To find it
/// takes a design for every sharpness, since some beyond it pass again.
int provenSharpness(int taps, Ratio ratio)
{
    // For 7, 9 and 15 taps.
    static const std::map<Ratio, std::array<int, 3>> table{
        {{1, 1}, {500, 391, 244}},    {{2, 1}, {500, 457, 321}},     {{2, 3}, {195, 177, 143}},
        {{3, 1}, {500, 443, 449}},    {{3, 2}, {450, 410, 315}},     {{3, 4}, {348, 243, 175}},
        {{4, 3}, {415, 388, 284}},    {{5, 2}, {500, 500, 359}},     {{5, 3}, {500, 421, 314}},
        {{5, 4}, {406, 362, 279}},    {{5, 6}, {395, 276, 227}},     {{5, 8}, {176, 155, 129}},
        {{7, 4}, {460, 433, 323}},    {{7, 5}, {455, 416, 284}},     {{8, 3}, {500, 430, 376}},
        {{8, 5}, {500, 408, 333}},    {{8, 9}, {335, 246, 144}},     {{9, 5}, {466, 442, 329}},
        {{10, 13}, {382, 297, 191}},  {{15, 4}, {500, 500, 428}},    {{15, 8}, {488, 486, 338}},
        {{15, 16}, {272, 212, 163}},  {{16, 9}, {462, 437, 327}},    {{36, 37}, {284, 234, 190}},
        {{41, 15}, {500, 437, 392}},  {{41, 16}, {500, 478, 348}},   {{41, 24}, {473, 433, 321}},
        {{41, 30}, {432, 399, 277}},  {{41, 32}, {401, 378, 285}},   {{41, 48}, {336, 265, 202}},
        {{41, 60}, {210, 185, 145}},  {{41, 64}, {180, 162, 132}},   {{45, 32}, {460, 420, 286}},
        {{45, 64}, {233, 197, 155}},  {{72, 37}, {482, 411, 320}},   {{80, 111}, {261, 210, 160}},
        {{135, 74}, {472, 462, 354}}, {{135, 148}, {269, 204, 149}}, {{160, 111}, {399, 370, 308}}};
    // Ratios are looked up as given, not reduced. Without an entry the design starts at 100 at
    // most, and designKernels tries the higher values one by one.
    const auto entry = table.find(ratio);
    if (entry == table.end() || (taps != 7 && taps != 9 && taps != 15))
        return 100;
    return entry->second[taps == 7 ? 0 : taps == 9 ? 1 : 2];
}

/// Designs one kernel at a time, whose centre of mass is to lie `target` samples after the centre tap.
class KernelDesigner
{
public:
    KernelDesigner(int taps, double cutoff, int sharpness, int maxIterations)
        : m_taps(taps), m_centre(taps / 2), m_cutoff(cutoff), m_sharpness(sharpness), m_maxIterations(maxIterations)
    {}

    void lanczos(int* kernel, double target) const
    {
        double cutoff = m_cutoff;
        int sharpness = m_sharpness;
        // A cutoff near 1 means little or no reduction. It is lowered and the lobes are
        // strengthened in turn: 1.0 ends as 1.0 * 0.7 * 1.25 = 0.875 with 100 more sharpness, 0.8
        // as 0.6 with 50 more.
        if (m_cutoff > 0.9) {
            cutoff *= 0.7;
            sharpness += 100;
        } else if (m_cutoff > 0.7) {
            cutoff *= 0.6;
            sharpness += 50;
        }
        cutoff *= 1.25;
        // Factor for the negative weights only: 150 makes them half as strong again. The maximum
        // keeps it above zero.
        const double lobeGain = std::max(sharpness, 1) / 100.0;
        double offset = target;
        // Rounding and lobe gain shift the centre of mass, so the offset is moved by a tenth of
        // the error and the kernel made anew. The error is measured after normalising, on the very
        // kernel that is returned; the offset changed last is then unused.
        for (int left = m_maxIterations;; --left) {
            sample(kernel, offset, lobeGain, [&](double x) { return lanczosWeight(x, cutoff, m_taps * 0.5); });
            normalise(kernel);
            const double error = centroid(kernel) - target;
            offset -= 0.1 * error;
            if (!(std::fabs(error) > tolerance) || left <= 0)
                return;
        }
    }

    void sinc(int* kernel, double target) const
    {
        const double cutoff = m_cutoff > 0.9 ? m_cutoff * 0.9 : m_cutoff;
        const auto make = [&](double offset) {
            sample(kernel, offset, std::max(m_sharpness, 1) / 100.0,
                   [&](double x) { return Tobrik::sinc(x * cutoff); });
        };
        double offset = target;
        make(offset);
        // Unlike lanczos, this samples once more after each correction, the last one included, and
        // normalises only at the end. The negated comparison also ends the loop when a sum of zero
        // makes the error NaN.
        for (int left = m_maxIterations;; --left) {
            const double error = centroid(kernel) - target;
            offset -= 0.1 * error;
            make(offset);
            if (!(std::fabs(error) > tolerance) || left <= 0)
                break;
        }
        normalise(kernel);
    }

private:
    template <class Weight>
    void sample(int* kernel, double offset, double lobeGain, const Weight& weight) const
    {
        for (int i = 0; i < m_taps; ++i) {
            // Distance of the tap from the wanted centre: with 7 taps and offset 0.25, tap 3 lies
            // at -0.25 and tap 4 at 0.75.
            const double value = weight((i - m_centre) - offset) * FilterSet::scale;
            kernel[i] = roundHalfAway(value < 0.0 ? value * lobeGain : value);
        }
    }
    void normalise(int* kernel) const
    {
        const int sum = std::accumulate(kernel, kernel + m_taps, 0);
        // A sum of 0 can't be scaled. All taps then become 0 and the centre gets the full scale
        // below, which passes the sample through.
        const double factor = sum != 0 ? static_cast<double>(FilterSet::scale) / sum : 0.0;
        for (int i = 0; i < m_taps; ++i)
            kernel[i] = roundHalfAway(kernel[i] * factor);
        // Rounding each tap can miss the scale by a few units. The centre tap takes the
        // difference, as validateKernel accepts no deviation.
        kernel[m_centre] += FilterSet::scale - std::accumulate(kernel, kernel + m_taps, 0);
    }
    // In samples after the centre tap: {0, 3, 1} gives (3 + 2) / 4 - 1 = 0.25.
    double centroid(const int* kernel) const
    {
        double moment = 0.0;
        for (int i = 0; i < m_taps; ++i)
            moment += i * kernel[i];
        return moment / std::accumulate(kernel, kernel + m_taps, 0) - m_centre;
    }

    int m_taps;
    int m_centre;
    double m_cutoff;
    int m_sharpness;
    int m_maxIterations;
};

}

void FilterSet::designKernels(int tapCount, Ratio ratio, int sharpness, int maxIterations, Design design)
{
    const int corrections = maxIterations < 0 ? usualCorrections : std::min(maxIterations, mostCorrections);
    const auto make = [&](int wanted) {
        const KernelDesigner designer(tapCount, static_cast<double>(ratio.y) / ratio.x, wanted, corrections);
        std::vector<int> kernels(static_cast<std::size_t>(ratio.y) * static_cast<std::size_t>(tapCount));
        for (int p = 0; p < ratio.y; ++p) {
            int* kernel = kernels.data() + p * tapCount;
            // Centre of output p on the input, counted from the whole sample at which its phase
            // starts. For 3:2 that is 0.25 for phase 0 and 2.25 - 0.5 - 1 = 0.75 for phase 1.
            const double target = ((p + 0.5) * ratio.x) / ratio.y - 0.5 - p * ratio.x / ratio.y;
            if (design == Design::Lanczos)
                designer.lanczos(kernel, target);
            else
                designer.sinc(kernel, target);
            // One invalid phase rejects the whole set, since all phases must share a sharpness.
            // The empty vector tells the caller.
            if (validateKernel(kernel, tapCount).isError())
                return std::vector<int>();
        }
        return kernels;
    };
    taps = tapCount;
    phases = ratio.y;
    // The proven values hold only for this design with this number of corrections; otherwise the
    // search starts at 100 at most.
    const bool isUsual = corrections == usualCorrections && design == Design::Lanczos;
    const int proven = std::min(sharpness, isUsual ? provenSharpness(tapCount, ratio) : 100);
    coefficients = make(proven);
    if (coefficients.empty())
        throw ErrorValue("no kernels with %d taps for %d:%d", tapCount, ratio.x, ratio.y);
    // Stops at the first sharpness that fails and keeps the last valid set, so the result may be
    // softer than asked for. Higher values that would pass again are not tried.
    for (int next = proven + 1; next <= sharpness; ++next) {
        std::vector<int> sharper = make(next);
        if (sharper.empty())
            break;
        coefficients = std::move(sharper);
    }
    steps.resize(static_cast<std::size_t>(phases));
    // Whole input samples to move on after each phase. For 3:2 they are 1 and 2, and over all
    // phases they add up to ratio.x.
    for (int p = 0; p < phases; ++p)
        steps[static_cast<std::size_t>(p)] = (p + 1) * ratio.x / ratio.y - p * ratio.x / ratio.y;
}

void FilterSet::setTabledKernels(int tapCount, Ratio ratio, int sharpness)
{
    const TabledKernels& ends = tabledKernels(tapCount, ratio);
    // Sharpness 0 gives the soft kernels, 200 the sharp ones, 100 their mean.
    const double weight = sharpness / 200.0;
    std::vector<int> blended;
    for (std::size_t i = 0; i < ends.soft.size(); ++i)
        blended.push_back(static_cast<int>((1.0 - weight) * ends.soft[i] + weight * ends.sharp[i]));
    for (int p = 0; p < ratio.y; ++p) {
        int* kernel = blended.data() + p * tapCount;
        // The cast above cuts towards zero, so a blended kernel can miss the scale; the middle tap
        // makes up for it. A middle of 0 is left alone, and the check below then decides.
        int& middle = kernel[tapCount / 2];
        if (middle != 0)
            middle += scale - std::accumulate(kernel, kernel + tapCount, 0);
        validateKernel(kernel, tapCount)
            .addContext("invalid kernel for %d:%d%s sharpness %d phase %d", ratio.x, ratio.y,
                        ratio.x == ratio.y ? "/B" : "", sharpness, p)
            .throwIfError();
    }
    // The members change only after all phases have passed, so a kernel that throws leaves the set
    // as it was.
    taps = tapCount;
    phases = ratio.y;
    coefficients = std::move(blended);
    steps = ends.steps;
}

// Returns the error instead of throwing, because designKernels takes it as the sign to stop, while
// setTabledKernels throws it.
ErrorValue validateKernel(const int* kernel, int taps)
{
    int negative = 0;
    int positive = 0;
    // Summed apart because each sign has its own limit: a kernel can have the right total and
    // still exceed one of them.
    for (int i = 0; i < taps; ++i)
        (kernel[i] < 0 ? negative : positive) += kernel[i];
    if (negative < -32767)
        return ErrorValue("unsupported kernel: abs(sum of negative coefficients)=%d exceeds limit of 32767", -negative);
    if (positive > 32767)
        return ErrorValue("unsupported kernel: abs(sum of positive coefficients)=%d exceeds limit of 32767", positive);
    if (negative + positive != FilterSet::scale)
        return ErrorValue("invalid kernel    : sum of coefficients = %d != filter scale = %d", negative + positive,
                          FilterSet::scale);
    return {};
}

}

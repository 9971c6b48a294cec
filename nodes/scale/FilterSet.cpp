/*
 * Makes the kernels of a resampler, one for each output phase, as integers that add up to
 * FilterSet::scale. designKernels samples a Lanczos or sinc curve and shifts it until the kernel's
 * centre of mass lies where the phase needs it, while setTabledKernels blends two tabled sets.
 * Both put their kernels through validateKernel but differ on failure: the design can fall back to
 * a lower sharpness, the tables throw.
 */
#include "nodes/scale/FilterSet.h"

#include "nodes/scale/TabledKernels.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Kova
{
namespace
{

constexpr double pi = 3.141592653589793;
constexpr double tolerance = 0.001;

int roundHalfAway(double value)
{
    return static_cast<int>(value >= 0.0 ? std::floor(value + 0.5) : std::ceil(value - 0.5));
}

double sinc(double x)
{
    return x == 0.0 ? 1.0 : std::sin(pi * x) / (pi * x);
}

double lanczosWeight(double x, double cutoff, double halfWidth)
{
    // halfWidth is in units of t, so a lower cutoff widens the curve: with 7 taps and a cutoff of
    // 0.5 it ends 3.5 / 0.5 = 7 samples from its centre.
    const double t = std::fabs(x * cutoff);
    return halfWidth > t ? sinc(t) * sinc(t / halfWidth) : 0.0;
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
        // Weak reductions and enlargements get a lower cutoff and deeper negative lobes. For 4:3
        // the cutoff becomes 0.75 * 0.6 * 1.25 = 0.5625, and a sharpness of 100 counts as 150.
        if (m_cutoff > 0.9) {
            cutoff *= 0.7;
            sharpness += 100;
        } else if (m_cutoff > 0.7) {
            cutoff *= 0.6;
            sharpness += 50;
        }
        cutoff *= 1.25;
        const double lobeGain = std::max(sharpness, 1) / 100.0;
        double offset = target;
        // Rounding and lobe gain move the centre of mass, so it is measured on the finished kernel
        // and a tenth of the error is taken off the offset. Even with no iterations allowed, the
        // kernel is made once.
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
            sample(kernel, offset, std::max(m_sharpness, 1) / 100.0, [&](double x) { return Kova::sinc(x * cutoff); });
        };
        double offset = target;
        make(offset);
        for (int left = m_maxIterations;; --left) {
            const double error = centroid(kernel) - target;
            offset -= 0.1 * error;
            // Unlike in lanczos, the kernel is remade before the loop can end, so it includes the
            // last correction, and it is brought to scale only afterwards.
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
            const double value = weight((i - m_centre) - offset) * FilterSet::scale;
            kernel[i] = roundHalfAway(value < 0.0 ? value * lobeGain : value);
        }
    }
    void normalise(int* kernel) const
    {
        const int sum = std::accumulate(kernel, kernel + m_taps, 0);
        const double factor = sum != 0 ? static_cast<double>(FilterSet::scale) / sum : 0.0;
        for (int i = 0; i < m_taps; ++i)
            kernel[i] = roundHalfAway(kernel[i] * factor);
        // Rounding can miss the scale by a few units. The centre tap takes the difference, because
        // validateKernel wants the exact sum.
        kernel[m_centre] += FilterSet::scale - std::accumulate(kernel, kernel + m_taps, 0);
    }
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
    const auto make = [&](int wanted) {
        const KernelDesigner designer(tapCount, static_cast<double>(ratio.y) / ratio.x, wanted,
                                      maxIterations < 0 ? 100 : maxIterations);
        std::vector<int> kernels(static_cast<std::size_t>(ratio.y) * static_cast<std::size_t>(tapCount));
        for (int p = 0; p < ratio.y; ++p) {
            int* kernel = kernels.data() + p * tapCount;
            // The last term divides integers and so takes off the whole input samples, which steps
            // account for. For 3:2 the targets are 0.75 - 0.5 - 0 = 0.25 and 2.25 - 0.5 - 1 =
            // 0.75.
            const double target = ((p + 0.5) * ratio.x) / ratio.y - 0.5 - p * ratio.x / ratio.y;
            if (design == Design::Lanczos)
                designer.lanczos(kernel, target);
            else
                designer.sinc(kernel, target);
            if (validateKernel(kernel, tapCount).isError())
                return std::vector<int>();
        }
        return kernels;
    };
    taps = tapCount;
    phases = ratio.y;
    coefficients = make(std::min(sharpness, 100));
    if (coefficients.empty())
        throw ErrorValue("no kernels with %d taps for %d:%d", tapCount, ratio.x, ratio.y);
    // Above 100 the sharpness rises one by one and the last valid set stays: if 131 fails, a
    // request for 150 gets the kernels of 130.
    for (int next = 101; next <= sharpness; ++next) {
        std::vector<int> sharper = make(next);
        if (sharper.empty())
            break;
        coefficients = std::move(sharper);
    }
    steps.resize(static_cast<std::size_t>(phases));
    // Input samples to advance after each phase; for 3:2 that is 1, then 2, together the 3 of the
    // ratio.
    for (int p = 0; p < phases; ++p)
        steps[static_cast<std::size_t>(p)] = (p + 1) * ratio.x / ratio.y - p * ratio.x / ratio.y;
}

void FilterSet::setTabledKernels(int tapCount, Ratio ratio, int sharpness)
{
    const TabledKernels& ends = tabledKernels(tapCount, ratio);
    // A sharpness of 0 gives the soft set, 200 the sharp one and 100 the mean. The cast below
    // drops fractions, so 10 and 21 give 15.
    const double weight = sharpness / 200.0;
    std::vector<int> blended;
    for (std::size_t i = 0; i < ends.soft.size(); ++i)
        blended.push_back(static_cast<int>((1.0 - weight) * ends.soft[i] + weight * ends.sharp[i]));
    for (int p = 0; p < ratio.y; ++p) {
        int* kernel = blended.data() + p * tapCount;
        int& middle = kernel[tapCount / 2];
        // The middle tap makes up for the dropped fractions. If it is zero it stays so, and the
        // kernel is refused unless its sum is already right.
        if (middle != 0)
            middle += scale - std::accumulate(kernel, kernel + tapCount, 0);
        validateKernel(kernel, tapCount)
            .addContext("invalid kernel for %d:%d sharpness %d phase %d", ratio.x, ratio.y, sharpness, p)
            .throwIfError();
    }
    // The members change only after all phases have passed, so a refused kernel leaves the set as
    // it was.
    taps = tapCount;
    phases = ratio.y;
    coefficients = std::move(blended);
    steps = ends.steps;
}

// Returns the error instead of throwing it, as designKernels takes a failure as the sign to stop
// raising the sharpness.
ErrorValue validateKernel(const int* kernel, int taps)
{
    int negative = 0;
    int positive = 0;
    for (int i = 0; i < taps; ++i)
        (kernel[i] < 0 ? negative : positive) += kernel[i];
    // With the negative and the positive sum each within 32767, no partial sum of the taps can
    // leave that range either.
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

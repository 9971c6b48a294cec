#pragma once

#include "foundation/ErrorValue.h"

#include <cstddef>
#include <vector>

namespace Kova
{

/// X input samples become Y output samples.
struct Ratio
{
    int x = 1;
    int y = 1;

    bool operator==(const Ratio& other) const { return x == other.x && y == other.y; }
    bool operator<(const Ratio& other) const { return x != other.x ? x < other.x : y < other.y; }
};

/// The kernels of a polyphase filter: output sample n uses kernel n mod `phases`, whose centre tap lies on the input
/// sample that the steps of the outputs before it have reached.
class FilterSet
{
public:
    enum class Design
    {
        Lanczos,
        Sinc
    };

    /// Every kernel adds up to this.
    static constexpr int scale = 4096;

    int taps = 0;
    int phases = 0;
    std::vector<int> coefficients; ///< one kernel after the other
    std::vector<int> steps;

    int centre() const { return taps / 2; }
    const int* kernel(int phase) const { return coefficients.data() + static_cast<std::ptrdiff_t>(phase) * taps; }

    /// Computes the kernels. A sharpness that would give kernels beyond the limits of validateKernel is lowered.
    /// Centring a kernel takes up to maxIterations corrections, at most 1000; a negative number means 100.
    void designKernels(int taps, Ratio ratio, int sharpness, int maxIterations = 100, Design design = Design::Lanczos);
    /// Blends the kernels from those for sharpness 0 and 200; throws where the ratio has none of this length.
    void setTabledKernels(int taps, Ratio ratio, int sharpness);
};

/// Whether a kernel adds up to the scale and filters 16-bit samples within 32 bits, whatever they are.
ErrorValue validateKernel(const int* kernel, int taps);

}

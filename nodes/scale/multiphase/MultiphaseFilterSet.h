#pragma once

#include "Portabel/CordalIP/CordalMatrix.h"
#include "Portabel/CordalIP/img.h"
#include "nodes/scale/kernels/FilterSet.h"

#include <cstdint>
#include <string>
#include <vector>

namespace Kova
{

/// A separable polyphase filter on its own, as filter-set files hold it: `instep` input samples become `outstep` output
/// samples. Output sample j uses row j mod `numphases` of the weights.
struct MultiphaseFilterSet
{
    int numtabs = 0;
    int numphases = 0;
    int instep = 0;
    int outstep = 0;
    int coordoffs = 0;              ///< of the first output sample, in 1 / outstep input samples
    double scalefactor = 1.0;       ///< files hold the weights times this
    Tobrik::matrix<double> filters; ///< the weights of a phase add up to 1
    std::vector<int> pivot;         ///< for each phase the weight that belongs to the base sample
    std::vector<int> steps;         ///< by which the base sample advances after each phase

    void setupFromFilterKernel(Ratio ratio, const FilterSet& kernels);
    /// Uses the kernel forwards and reversed in turn.
    void setup3to2(const std::vector<int>& kernel, int scale);

    /// Whether the set can be applied.
    ErrorValue check() const;
    /// An error that lists the differences; no error where there are none.
    static ErrorValue diff(const MultiphaseFilterSet& a, const MultiphaseFilterSet& b);

    std::string writeXml() const;
    static MultiphaseFilterSet readXml(const std::string& text);
    static MultiphaseFilterSet readFile(const std::string& path);

    int outputLength(int inputLength) const;
    /// The base sample of each of so many output samples.
    std::vector<std::int64_t> basePositions(int count) const;
};

/// Applies a filter set in the plainest way, with rounding after each direction: what the fast passes are checked
/// against. Gives the output its size.
void downscaleReference(Image& output, const Image& input, const MultiphaseFilterSet& filterSet);

}

#pragma once

#include "Portabel/CordalIP/CordalMatrix.h"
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

    // Where one pivot was given for all phases, both numbers hold it. Otherwise they are 0.
    bool PivotIsConstant = false;
    int ConstantPivot = 0;
    int StepPivot = 0;

    // A further shift of the input in whole pixels, for shaders only. It is neither compared nor written.
    int InCoordOffsetX = 0;
    int InCoordOffsetY = 0;

    void clear() { *this = {}; }
    /// Keeps the shift of the input. A failure leaves the set cleared.
    void setupFromFilterKernel(Ratio ratio, const FilterSet& kernels);
    /// Uses the kernel forwards and reversed in turn. Throws for the scale 0.
    void setup3to2(const std::vector<int>& kernel, int scale);
    /// One value for all `numphases` phases, or one for each; the latter aren't constant, even where they are equal.
    void setPivots(std::vector<int> values);
    /// `numphases` by `numtabs` weights times the scale, phase after phase.
    void setWeights(const std::vector<double>& scaledWeights, double scale);
    void setInCoordOffset(int x, int y);

    /// Throws unless the pivot is constant.
    int getPivot() const;

    /// Whether the set can be applied.
    ErrorValue check() const;
    /// An error that lists the differences; no error where there are none.
    static ErrorValue diff(const MultiphaseFilterSet& a, const MultiphaseFilterSet& b);

    /// With the set's own scale or a power of two the weights read back exactly, with others within a rounding.
    std::string writeXml(double scale) const;
    std::string writeXml() const { return writeXml(scalefactor); }
    /// What is read may still fail the check. A document without a set gives an empty one.
    static MultiphaseFilterSet readXml(const std::string& text);
    static MultiphaseFilterSet readFile(const std::string& path);

    // These two need a set that has passed the check.
    std::int64_t outputLength(int inputLength) const { return std::int64_t{inputLength} * outstep / instep; }
    /// The base sample of each of so many output samples.
    std::vector<std::int64_t> basePositions(int count) const;
};

}

/*
 * Fills, checks and compares polyphase filter sets, and works out where in the input each output
 * sample is based. The setup methods store the counts of phases and taps first, because setWeights
 * and setPivots measure their arguments against them. Weights are kept divided by their scale, as
 * one matrix row for each phase. The check comes between filling a set and applying it, since
 * basePositions divides by `outstep` and indexes the steps without looking.
 */
#include "nodes/scale/multiphase/MultiphaseFilterSet.h"

#include <algorithm>
#include <numeric>

namespace Kova
{
namespace
{

std::size_t index(int i)
{
    return static_cast<std::size_t>(i);
}

/// Collects the differences between two filter sets.
class Differences
{
public:
    template <class... Arguments>
    void add(const char* format, const Arguments&... arguments)
    {
        m_found = true;
        m_list.addContext(format, arguments...);
    }
    void compare(const char* name, int a, int b)
    {
        if (a != b)
            add("%s %d %d", name, a, b);
    }
    void compare(const char* name, const char* sizeName, const std::vector<int>& a, const std::vector<int>& b)
    {
        compare(sizeName, static_cast<int>(a.size()), static_cast<int>(b.size()));
        for (std::size_t i = 0; i < std::min(a.size(), b.size()); ++i)
            if (a[i] != b[i])
                add("%s[%d] %d %d", name, i, a[i], b[i]);
    }
    // The list starts out with its heading and is an error even when nothing was added, hence the
    // separate flag.
    ErrorValue result() const { return m_found ? m_list : ErrorValue(); }

private:
    ErrorValue m_list{"differences:"};
    bool m_found = false;
};

}

void MultiphaseFilterSet::setupFromFilterKernel(Ratio ratio, const FilterSet& kernels)
{
    ErrorValue result = asResult([&] {
        // The fields are set one by one instead of after a clear(), which would drop the shift of
        // the input. After a failure that shift is reset as well.
        numtabs = kernels.taps;
        numphases = kernels.phases;
        instep = ratio.x;
        outstep = ratio.y;
        coordoffs = 0;
        setWeights({kernels.coefficients.begin(), kernels.coefficients.end()}, FilterSet::scale);
        setPivots({kernels.centre()});
        steps = kernels.steps;
    });
    if (result.isError())
        clear();
    result.addContext("failed to setup MultiphaseFilterSet from FilterKernel").throwIfError();
}

void MultiphaseFilterSet::setup3to2(const std::vector<int>& kernel, int scale)
{
    clear();
    // setWeights divides by the scale without testing it. The set is already cleared when this
    // throws.
    if (scale == 0)
        throw ErrorValue("invalid filter scale 0");
    numtabs = static_cast<int>(kernel.size());
    numphases = 2;
    instep = 3;
    outstep = 2;
    // Half an input sample, which makes the bases (1 + 3j) / 2 = 0, 2, 3, 5 and so agree with the
    // steps 2 and 1. With 0 they would be 0, 1, 3, 4.
    coordoffs = 1;
    std::vector<double> weights(kernel.begin(), kernel.end());
    // The second phase mirrors the first: the middles of the two output samples lie at 0.25 and
    // 1.75, a quarter sample after base 0 and a quarter before base 2.
    weights.insert(weights.end(), kernel.rbegin(), kernel.rend());
    setWeights(weights, scale);
    setPivots({numtabs / 2});
    steps = {2, 1};
}

void MultiphaseFilterSet::setPivots(std::vector<int> values)
{
    // The number of values decides, so a single value counts as constant even for a set with one
    // phase.
    PivotIsConstant = values.size() == 1;
    if (!PivotIsConstant && values.size() != index(numphases))
        throw ErrorValue("pivot array has %d entries, expected either %d or 1 (for constant pivot)", values.size(),
                         numphases);
    ConstantPivot = StepPivot = PivotIsConstant ? values.front() : 0;
    pivot = std::move(values);
    // Spreads a constant pivot over all phases, so that readers can index by phase in either case.
    // With one value for each phase this changes nothing.
    pivot.resize(index(numphases), ConstantPivot);
}

void MultiphaseFilterSet::setWeights(const std::vector<double>& scaledWeights, double scale)
{
    // Multiplied in 64 bits, as the product of two ints may not fit an int.
    const std::int64_t expected = std::int64_t{numphases} * numtabs;
    if (static_cast<std::int64_t>(scaledWeights.size()) != expected)
        throw ErrorValue("read %d filter coefficients, expected %dx%d=%d", scaledWeights.size(), numphases, numtabs,
                         expected);
    // Two negative counts have a positive product and pass the test above: -2 x -3 matches 6
    // weights.
    if (numphases < 0 || numtabs < 0)
        throw ErrorValue("invalid filter set (%d filters of %d tabs)", numphases, numtabs);
    scalefactor = scale;
    filters = Tobrik::matrix<double>(numphases, numtabs);
    auto weight = scaledWeights.begin();
    for (int phase = 0; phase < filters.rows(); ++phase)
        for (int t = 0; t < numtabs; ++t)
            filters.rowAddress(phase)[t] = *weight++ / scale;
}

void MultiphaseFilterSet::setInCoordOffset(int x, int y)
{
    InCoordOffsetX = x;
    InCoordOffsetY = y;
}

int MultiphaseFilterSet::getPivot() const
{
    if (!PivotIsConstant)
        throw ErrorValue("MultiphaseFilterSet getPivot() called on filter set with alternating pivot");
    return ConstantPivot;
}

// Compares the counts with the sizes of the arrays and rules out zero divisors. The values of
// weights, pivots and steps aren't looked at. Negative counts are refused before index() turns
// `numphases` into an unsigned size.
ErrorValue MultiphaseFilterSet::check() const
{
    if (numphases == 0)
        return ErrorValue("filter set is empty");
    if (numphases < 0)
        return ErrorValue("invalid filter set (number of filters is %d)", numphases);
    if (numtabs < 1)
        return ErrorValue("invalid filter set (number of tabs is %d)", numtabs);
    if (instep == 0 || outstep == 0)
        return ErrorValue("invalid scale factor %d:%d", instep, outstep);
    if (filters.rows() != numphases)
        return ErrorValue("invalid kernel array (contains %d filters for %d filter kernels)", filters.rows(),
                          numphases);
    if (filters.cols() != numtabs)
        return ErrorValue("invalid kernel array (contains %d tab filters for %d tab filter kernels)", filters.cols(),
                          numtabs);
    if (pivot.size() != index(numphases))
        return ErrorValue("invalid pivot array  (contains %d entries for %d filter kernels)", pivot.size(), numphases);
    if (steps.size() != index(numphases))
        return ErrorValue("invalid step array (contains %d entries for %d filter kernels)", steps.size(), numphases);
    return {};
}

// Weights are compared exactly, after the division by their scale. The scale itself is left out,
// so sets that differ only in it count as equal.
ErrorValue MultiphaseFilterSet::diff(const MultiphaseFilterSet& a, const MultiphaseFilterSet& b)
{
    Differences differences;
    differences.compare("NumTabs", a.numtabs, b.numtabs);
    differences.compare("NumFilters", a.numphases, b.numphases);
    differences.compare("Instep", a.instep, b.instep);
    differences.compare("OutStep", a.outstep, b.outstep);
    differences.compare("StepPivot", a.StepPivot, b.StepPivot);
    differences.compare("PivotIsConstant", a.PivotIsConstant, b.PivotIsConstant);
    differences.compare("ConstantPivot", a.ConstantPivot, b.ConstantPivot);
    differences.compare("InCoordTweak", a.coordoffs, b.coordoffs);
    differences.compare("Step", "Step size", a.steps, b.steps);
    differences.compare("Pivot", "pivot size", a.pivot, b.pivot);
    if (a.filters.rows() != b.filters.rows() || a.filters.cols() != b.filters.cols())
        differences.add("kernel array dimensions %dx%d %dx%d", a.filters.rows(), a.filters.cols(), b.filters.rows(),
                        b.filters.cols());
    // Where the dimensions differ, the part that both matrices have is still compared.
    for (int r = 0; r < std::min(a.filters.rows(), b.filters.rows()); ++r)
        for (int c = 0; c < std::min(a.filters.cols(), b.filters.cols()); ++c)
            if (a.filters.rowAddress(r)[c] != b.filters.rowAddress(r)[c])
                differences.add("Kernel[%d][%d] %f %f", r, c, a.filters.rowAddress(r)[c], b.filters.rowAddress(r)[c]);
    return differences.result();
}

std::vector<std::int64_t> MultiphaseFilterSet::basePositions(int count) const
{
    // The steps are followed only if one round of them covers exactly `instep` inputs and
    // `outstep` outputs; otherwise the positions would drift from the ratio. It matters which way
    // is taken: 5:2 with the steps 3 and 2 has the bases 0, 3, 5, 8, while the division gives 0,
    // 2, 5, 7.
    const bool followsSteps = coordoffs == 0 && numphases == outstep &&
                              std::accumulate(steps.begin(), steps.end(), std::int64_t{0}) == instep;
    std::vector<std::int64_t> positions;
    std::int64_t reached = 0;
    for (int j = 0; j < count; ++j) {
        positions.push_back(followsSteps ? reached : (coordoffs + std::int64_t{j} * instep) / outstep);
        reached += steps[index(j % numphases)];
    }
    return positions;
}

}

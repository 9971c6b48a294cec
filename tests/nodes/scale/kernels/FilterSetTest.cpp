/*
 * Checks the filter kernels for scaling x samples to y: known coefficients, limits that hold for
 * each ratio, equal gain across phases, and how sharpness is held back. A FilterSet keeps one
 * kernel per output phase, all in one flat list, and the step to the next input position after
 * each phase. Filling a set again replaces what it held, which the tests use by passing one set
 * through many ratios. The last test covers DownSampleXtoY, which owns such a set and renews it
 * when its parameters change.
 */
#include "nodes/scale/ScaleRatios.h"
#include "nodes/scale/passes/DownSampleXtoY.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numeric>

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

using Coefficients = std::vector<int>;

TEST(FilterSet, KnownKernels)
{
    FilterSet set;
    set.designKernels(7, {4, 3}, 100);
    // Each line is one phase of seven taps, and its coefficients add up to 4096, which stands for
    // a gain of 1.
    EXPECT_EQ(set.coefficients, (Coefficients{-314, -530, 1166, 2714, 1745, -158, -527, //
                                              -54,  -652, 480,  2337, 2256, 377,  -648, //
                                              69,   -536, 13,   1770, 2443, 889,  -552}));
    // Three outputs use up four inputs, so the steps sum to 4.
    EXPECT_EQ(set.steps, (Coefficients{1, 1, 2}));
    set.designKernels(7, {2, 1}, 100);
    // 2:1 needs one phase only, so the list must shrink from 21 values to 7.
    EXPECT_EQ(set.coefficients, (Coefficients{116, -331, 18, 2050, 2336, 308, -401}));

    set.setTabledKernels(9, {4, 3}, 100);
    EXPECT_EQ(set.coefficients, (Coefficients{158, -57,  -812, 730,  3160, 1739, -661, -356, 195, //
                                              83,  137,  -670, -132, 2672, 2671, -132, -670, 137, //
                                              195, -356, -661, 1739, 3160, 730,  -812, -57,  158}));
    EXPECT_EQ(set.steps, (Coefficients{1, 2, 1}));
}

// For a ratio x:y there must be y phases, and their steps must add up to x; otherwise the position
// in the input would drift with each group of outputs.
void expectSound(const FilterSet& set, Ratio ratio, int sharpness)
{
    for (int phase = 0; phase < set.phases; ++phase)
        EXPECT_EQ(validateKernel(set.kernel(phase), set.taps).message(), "")
            << ratio.x << ":" << ratio.y << " taps " << set.taps << " sharpness " << sharpness;
    EXPECT_EQ(set.phases, ratio.y);
    EXPECT_EQ(std::accumulate(set.steps.begin(), set.steps.end(), 0), ratio.x);
}

TEST(FilterSet, EveryKernelFitsTheFilters)
{
    FilterSet set;
    for (const Ratio ratio : test::allRatios())
        for (const auto& [taps, sharpness] : {std::pair{7, 10}, {7, 500}, {9, 500}, {15, 500}}) {
            set.designKernels(taps, ratio, sharpness);
            expectSound(set, ratio, sharpness);
        }
    set.designKernels(9, {7, 5}, 100, 100, FilterSet::Design::Sinc);
    expectSound(set, {7, 5}, 100);
    for (const Ratio ratio : test::tabledRatios())
        for (const int sharpness : {10, 200, 500}) {
            set.setTabledKernels(9, ratio, sharpness);
            expectSound(set, ratio, sharpness);
        }
    for (const int sharpness : {10, 200, 500}) {
        set.setTabledKernels(15, {1, 1}, sharpness);
        expectSound(set, {1, 1}, sharpness);
    }
}

/// Phases that pass fine detail with unlike gains would lay a grid over the picture.
TEST(FilterSet, TabledPhasesHaveOneGain)
{
    FilterSet set;
    for (const Ratio ratio : test::tabledRatios()) {
        set.setTabledKernels(9, ratio, 100);
        // A quarter of the sampling rate of whichever side is coarser, in radians per input
        // sample. For 8:3 that is 0.25 * 3 / 8, or about 0.094 cycles per sample.
        const double frequency = 2.0 * M_PI * 0.25 * std::min(1.0, static_cast<double>(ratio.y) / ratio.x);
        std::vector<double> gains;
        for (int phase = 0; phase < set.phases; ++phase) {
            std::complex<double> response;
            for (int tap = 0; tap < set.taps; ++tap)
                response += set.kernel(phase)[tap] / 4096.0 * std::polar(1.0, frequency * tap);
            // Phases lie at different fractions of a sample, which turns the angle of the
            // response. Only its length is the gain, so the angle is dropped.
            gains.push_back(std::abs(response));
        }
        const auto [least, most] = std::minmax_element(gains.begin(), gains.end());
        EXPECT_LT(*most - *least, 0.05) << ratio.x << ":" << ratio.y;
    }
}

TEST(FilterSet, SharpnessStopsBeforeKernelsOverflow)
{
    for (const int taps : {7, 9, 15}) {
        FilterSet set;
        Coefficients previous;
        int greatest = 0;
        for (int sharpness = 100; sharpness <= 500; ++sharpness) {
            set.designKernels(taps, {5, 8}, sharpness);
            expectSound(set, {5, 8}, sharpness);
            // The last sharpness that still changes the kernels is where the limit lies. Values
            // above it must repeat the same kernels, and a pause further down does no harm because
            // a later change overwrites it.
            if (set.coefficients != previous)
                greatest = sharpness;
            previous = set.coefficients;
        }
        EXPECT_EQ(greatest, taps == 7 ? 176 : taps == 9 ? 155 : 129);
        set.designKernels(taps, {5, 8}, 500, 7); // searches, for a limit of its own
        expectSound(set, {5, 8}, 500);
    }
}

TEST(DownSampleXtoY, KeepsKernelsUntilTheirParametersChange)
{
    DownSampleXtoY sampler({3, 2});
    // Returns a copy, so the coefficients can be compared after the sampler has replaced its own.
    const auto coefficients = [&] { return sampler.getFilterSet().coefficients; };
    FilterSet usual;
    usual.designKernels(7, {3, 2}, 100);
    const Coefficients first = usual.coefficients;
    sampler.setFilterParameters(100, 7, false, 0);
    EXPECT_EQ(coefficients(), first);
    sampler.setFilterParameters(101, 7, false, 0);
    EXPECT_NE(coefficients(), first);
    // A sharpness of 5 is raised to the least one, 10, and gives the same kernels.
    sampler.setFilterParameters(5, 9, false, 100);
    const Coefficients least = coefficients();
    sampler.setFilterParameters(10, 9, false, 0);
    EXPECT_EQ(coefficients(), least);

    // A failure leaves the kernels, and is one again.
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(asResult([&] { sampler.setFilterParameters(100, 9, true, 100); }).message(),
                  "no tabled filter array for 3:2");
    EXPECT_EQ(coefficients(), least);
    EXPECT_EQ(asResult([] {
                  DownSampleXtoY({4, 3}).setFilterParameters(100, 7, true, 100);
              }).message(),
              "unsupported kernel size 7 for 4:3 filter");
    EXPECT_EQ(asResult([] {
                  DownSampleXtoY({1, 1}).setFilterParameters(100, 7, true, 100);
              }).message(),
              "unsupported kernel size 7 for tabled 1:1/B filter");
    // The tabled kernels don't hold back the sharpness here: 9000 is reported as an error that
    // names the phase.
    const std::string overflow = asResult([&] { usual.setTabledKernels(9, {1, 1}, 9000); }).message();
    EXPECT_EQ(overflow.find("invalid kernel for 1:1/B sharpness 9000 phase 0\n  - unsupported kernel: "), 0U)
        << overflow;
}

}
}

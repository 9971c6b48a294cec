/*
 * Checks ResamplingPass in layers. The vector forms and the split over threads have to equal a
 * plain single-threaded run sample for sample, the plain form has to come close to the multiphase
 * reference, and flat pictures have to stay flat. kernelsFor supplies the filters for a ratio, and
 * resample runs one complete pass with them over both directions. The ringing tests bypass the
 * pass and call the vertical row filter directly on hand-made rows, for each instruction set that
 * availableSets finds.
 */
#include "nodes/scale/passes/ResamplingPass.h"
#include "nodes/scale/ScaleRatios.h"
#include "nodes/scale/ScaleTestSupport.h"
#include "nodes/scale/multiphase/DownscaleReference.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

using test::greatestDifference;

using Work = ResamplingPass::Work;

// Multiplying first keeps precision: 171 samples at 4:3 give 513 / 4 = 128, whereas 171 / 4 * 3
// would give 126.
int scaled(int length, Ratio ratio)
{
    return length * ratio.y / ratio.x;
}

// The tests fill this by position, so reordering the fields would change what they ask for.
struct Options
{
    bool limitsRinging = false;
    int threads = 1;
    Work work = Work::Stripes;
    InstructionSet instructions = InstructionSet::Plain;
    int offset = 0;
};

Image resample(const Image& input, const FilterSet& kernels, Ratio ratio, const Options& options)
{
    const auto lines = [&](int length) {
        return LineSettings{&kernels, scaled(length, ratio), options.offset, options.limitsRinging};
    };
    // The line settings only point to the kernels, which therefore have to outlive the pass.
    // rowFilters gives null for a set that can't be used here, so callers may ask only for Plain
    // or for what availableSets returned.
    const ResamplingPass pass(input.rows(), input.cols(), lines(input.cols()), lines(input.rows()),
                              *rowFilters(options.instructions));
    Image output(input.planeCount(), pass.rows(), pass.cols(), {}, Memory::StandardMemAllocator());
    static ThreadPool pool;
    pool.setNumThreads(6);
    ParallelProcessor parallel;
    parallel.setThreadPool(&pool);
    parallel.setNumThreads(options.threads);
    pass.run(input, output, parallel, options.work);
    return output;
}

std::vector<FilterSet> kernelsFor(Ratio ratio)
{
    std::vector<FilterSet> sets(3);
    for (std::size_t i = 0; i < sets.size(); ++i)
        sets[i].designKernels(std::array<int, 3>{7, 9, 15}[i], ratio, 100);
    // Tabled kernels are requested only for ratios in this list; the others are tested with the
    // three designed lengths alone.
    const std::vector<Ratio>& tabled = test::tabledRatios();
    if (std::find(tabled.begin(), tabled.end(), ratio) != tabled.end())
        sets.emplace_back().setTabledKernels(9, ratio, 200);
    return sets;
}

std::vector<InstructionSet> availableSets()
{
    std::vector<InstructionSet> sets;
    for (const InstructionSet set : {InstructionSet::Plain, InstructionSet::Avx2, InstructionSet::Avx512})
        if (rowFilters(set))
            sets.push_back(set);
    return sets;
}

TEST(ResamplingPass, FastFormsEqualThePlainOne)
{
    const Image noise = test::noiseImage(1, 45, 171);
    for (const Ratio ratio : test::allRatios())
        for (const FilterSet& kernels : kernelsFor(ratio))
            for (const auto& [limitsRinging, offset] : {std::pair(false, 0), {true, 0}, {false, -9}}) {
                const Image plain =
                    resample(noise, kernels, ratio, {limitsRinging, 1, Work::Planes, InstructionSet::Plain, offset});
                // Plain is among these sets, so it also runs in stripes on 7 threads, which tests
                // the division of the work apart from the vector code.
                for (const InstructionSet set : availableSets())
                    EXPECT_EQ(greatestDifference(plain, resample(noise, kernels, ratio,
                                                                 {limitsRinging, 7, Work::Stripes, set, offset})),
                              0)
                        << ratio.x << ":" << ratio.y << " taps " << kernels.taps << " set " << int(set);
            }
}

TEST(ResamplingPass, AgreesWithTheReference)
{
    const Image noise = test::noiseImage(1, 150, 180);
    for (const Ratio ratio : test::allRatios())
        for (const FilterSet& kernels : kernelsFor(ratio)) {
            MultiphaseFilterSet filterSet;
            filterSet.setupFromFilterKernel(ratio, kernels);
            Image reference;
            downscaleReference(reference, noise, filterSet);
            // Enlarging, where ratio.x is below ratio.y, may deviate by 5 sample steps, other
            // ratios by 3.
            EXPECT_LE(greatestDifference(resample(noise, kernels, ratio, {}), reference), ratio.x < ratio.y ? 5 : 3)
                << ratio.x << ":" << ratio.y << " taps " << kernels.taps;
        }
}

TEST(ResamplingPass, FlatAreasStayFlat)
{
    for (const Ratio ratio : test::allRatios())
        for (const FilterSet& kernels : kernelsFor(ratio))
            for (const int size : {1, 5, 16, 70}) {
                const Image flat = test::makeImage(1, size, size + 3, [](int, int, int) { return 1000; });
                // The shortest kernel has 7 taps, more than the smallest pictures have rows, and
                // 1000 exceeds the largest side of 73. Samples beyond the edges thus take part and
                // have to read as 1000 too.
                for (const int offset : {0, 4, 1000, -1000}) {
                    const Image output =
                        resample(flat, kernels, ratio, {true, 1, Work::Planes, InstructionSet::Plain, offset});
                    EXPECT_EQ(
                        greatestDifference(output, test::makeImage(output.planeCount(), output.rows(), output.cols(),
                                                                   [](int, int, int) { return 1000; })),
                        0)
                        << ratio.x << ":" << ratio.y << " size " << size;
                }
            }
}

TEST(ResamplingPass, RingingIsPulledBack)
{
    struct Case
    {
        int before, centre, after;
        int centreWeight, afterWeight; ///< the rest of 4096 lies before
        int expected;
    };
    const Case cases[] = {
        {1000, 1000, 3000, 0, -204, 1000},  // the filter says 900
        {1000, 1000, 3000, 0, 4301, 3000},  // 3100
        {1000, 1000, 1004, 0, -10240, 990}, // 990, at a step too small to matter
        {1000, 1400, 1000, -2048, 0, 875},  // 800
        {1000, 600, 1000, -2048, 0, 1125},  // 1200
    };
    for (const Case& c : cases) {
        // The weights sum to 4096, which stands for 1, so the bias taken off the samples carries
        // through. In the first case (4300 * 1000 - 204 * 3000) / 4096 = 900 lies below both the
        // centre and its neighbours, and is lifted to 1000. In the fourth, (6144 * 1000 - 2048 *
        // 1400) / 4096 = 800 is lifted only part of the way, to 875.
        std::vector<Biased> kernel{static_cast<Biased>(4096 - c.centreWeight - c.afterWeight),
                                   0,
                                   0,
                                   0,
                                   static_cast<Biased>(c.centreWeight),
                                   static_cast<Biased>(c.afterWeight),
                                   0,
                                   0,
                                   0};
        std::vector<std::vector<Biased>> samples;
        const Biased* rows[9];
        for (int tap = 0; tap < 9; ++tap)
            samples.emplace_back(64, static_cast<Biased>((tap < 4   ? c.before
                                                          : tap > 4 ? c.after
                                                                    : c.centre) -
                                                         sampleBias));
        for (int tap = 0; tap < 9; ++tap)
            rows[tap] = samples[static_cast<std::size_t>(tap)].data();
        for (const InstructionSet set : availableSets()) {
            // 40 is no multiple of the 16 or 32 samples that fit an AVX2 or AVX-512 register, so
            // the remainder of a row is covered as well.
            std::vector<std::uint16_t> out(40);
            rowFilters(set)->vertical(kernel.data(), 9, rows, out.data(), 40, true);
            EXPECT_EQ(out, std::vector<std::uint16_t>(40, static_cast<std::uint16_t>(c.expected)))
                << "set " << int(set);
        }
    }
}

TEST(ResamplingPass, FastFormsLimitRingingAtEverySteepness)
{
    // The centre overshoots by far; the first row alone makes the slope, mostly below the one that pulls fully.
    const Biased kernel[7] = {0, 0, 10240, -16384, 10240, 0, 0};
    constexpr int width = 60000;
    const Image noise = test::noiseImage(1, 3, width);
    std::vector<Biased> samples[7];
    for (int x = 0; x < width; ++x) {
        const auto random = [&](int row) { return int{noise.plane(0).rowAddress(row)[x]}; };
        for (int tap = 0; tap < 7; ++tap) {
            // Tap 0 has weight 0, so it changes the slope without changing the filter sum. The
            // centre weighs -16384 / 4096 = -4, so a change of c there moves the unlimited result
            // by -4c, up to 12000.
            const int change = tap == 0 ? random(1) % 8400 - 4200 : tap == 3 ? random(2) % 6000 - 3000 : 0;
            samples[tap].push_back(static_cast<Biased>(std::clamp(random(0) + change, 0, 65535) - sampleBias));
        }
    }
    const Biased* rows[7];
    std::transform(std::begin(samples), std::end(samples), rows, [](const auto& row) { return row.data(); });
    const auto filter = [&](InstructionSet set) {
        std::vector<std::uint16_t> out(width);
        rowFilters(set)->vertical(kernel, 7, rows, out.data(), width, true);
        return out;
    };
    for (const InstructionSet set : availableSets())
        EXPECT_TRUE(filter(set) == filter(InstructionSet::Plain)) << "set " << int(set);
}

TEST(ResamplingPass, RefusesOtherKernelLengths)
{
    FilterSet kernels;
    kernels.designKernels(11, {4, 3}, 100);
    // Designing 11 taps succeeds; it is the pass that refuses them. The 6 is 9 * 3 / 4 rounded
    // down.
    EXPECT_EQ(asResult([&] { ResamplingPass(9, 9, {&kernels, 6}, {}); }).message(), "unsupported filter size 11");
}

}
}

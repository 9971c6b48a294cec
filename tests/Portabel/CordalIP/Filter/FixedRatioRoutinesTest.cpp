/*
 * Runs SSE and scalar picture filters with fixed ratios of input to output through one set of
 * checks. The table in variants() describes each routine with its size function; Call asks that
 * function for the sizes, allocates buffers to match and passes them on. Tests then change single
 * members of a Call before run(), so sizes come first, then the picture, then the change, then the
 * call. Output starts with a marker value and the temporary buffer with zeros, which shows what a
 * routine wrote. Messages go to stdout and are caught by printedBy().
 */
#include "Portabel/CordalIP/Filter/FixedRatioRoutines.h"

#include "support/TestImages.h"

#include <algorithm>
#include <array>
#include <limits>
#include <numeric>

#include <gtest/gtest.h>

namespace Cordal
{
namespace
{

using Samples = std::vector<std::uint16_t>;
/// OutMinX, OutMinY, TempSize, InValidX, InValidY, InMinX, InMinY.
using Sizes = std::array<std::uint64_t, 7>;
constexpr std::uint64_t huge = std::numeric_limits<std::uint64_t>::max();

// One routine with the facts that the checks need. The routine writes columns in groups of
// results, its kernel table holds phases * taps coefficients per direction, crc belongs to the
// picture of GivesTheKnownPicture, and fullHd is the answer for 1920 x 1080.
struct Variant
{
    const char* name;
    Routine& routine;
    SizeFunction& sizeFunction;
    int results, phases, taps;
    std::uint32_t crc;
    Sizes fullHd;
};

// The table is built at the first call, so it is ready whichever static initialiser asks for it.
// In fullHd the temporary size is rows * columns * 2 bytes, for instance 2904 * 1920 * 2 =
// 11151360.
const std::vector<Variant>& variants()
{
    // clang-format off
    static const std::vector<Variant> table{
        {"Sse0803_24", Sse::Downsample0803_24, Sse::GetInputSize0803_24, 3, 3, 24, 0x57e86ddc,
         {1920, 1080, 11151360, 5142, 2902, 5144, 2904}},
        {"Sse0403", Sse::Downsample0403, Sse::GetInputSize0403_16, 6, 3, 16, 0x8d937ca6,
         {1920, 1080, 5652480, 2574, 1454, 2624, 1456}},
        {"Sse0403_24", Sse::Downsample0403_24, Sse::GetInputSize0403_24, 6, 3, 24, 0x87b5856e,
         {1920, 1080, 5652480, 2582, 1462, 2624, 1464}},
        {"Sse0808_24", Sse::Filter0808_24, Sse::GetInputSize0808_24, 8, 8, 24, 0x34b407a7,
         {1920, 1080, 4239360, 1936, 1096, 1944, 1096}},
        {"Scalar0803_24", Scalar::Downsample0803_24, Scalar::GetInputSize0803_24, 3, 3, 24, 0xb4f9da82,
         {1920, 1080, 11182080, 5142, 2902, 5152, 2904}},
        {"Scalar0403", Scalar::Downsample0403, Scalar::GetInputSize0403_16, 6, 3, 16, 0xe6ec31b4,
         {1920, 1080, 5652480, 2574, 1454, 2592, 1456}},
        {"Scalar0403_24", Scalar::Downsample0403_24, Scalar::GetInputSize0403_24, 6, 3, 24, 0x6ef80b73,
         {1920, 1080, 5652480, 2582, 1462, 2592, 1462}},
        {"Scalar0808_24", Scalar::Filter0808_24, Scalar::GetInputSize0808_24, 8, 8, 24, 0xe177b2a6,
         {1920, 1080, 4239360, 1936, 1096, 1944, 1096}},
    };
    // clang-format on
    return table;
}

// The name has to be in the table, since the iterator is dereferenced without a comparison with
// end().
const Variant& variant(const std::string& name)
{
    return *std::find_if(variants().begin(), variants().end(), [&](const Variant& row) { return row.name == name; });
}

int askSizes(const Variant& variant, std::uint64_t cols, std::uint64_t rows, Sizes& s, int debugLevel = 0)
{
    // The order of the pointers is the order documented at Sizes; both have to change together.
    return variant.sizeFunction(cols, rows, &s[0], &s[1], &s[2], &s[3], &s[4], &s[5], &s[6], debugLevel);
}

template <class Work>
std::string printedBy(const Work& work)
{
    // GoogleTest permits one capture of stdout at a time, so work must not call printedBy()
    // itself.
    testing::internal::CaptureStdout();
    work();
    return testing::internal::GetCapturedStdout();
}

std::vector<double> referenceKernels(const Variant& variant, int direction)
{
    std::vector<double> kernels;
    for (int p = 0; p < variant.phases; ++p) {
        // The small weights run from -6 to 4 in a pattern that differs by phase and direction, so
        // mixed-up kernels change the picture. The main weight of 120 moves on by one tap per
        // phase. For phase 0, direction 0, tap 7 it is 49 % 11 - 6 + 120 = 119.
        for (int t = 0; t < variant.taps; ++t)
            kernels.push_back((7 * t + 5 * p + 3 * direction) % 11 - 6 + (t == 7 + p ? 120 : 0));
        // Taken after the insertions, because push_back may move the elements and invalidate older
        // iterators.
        const auto phase = kernels.end() - variant.taps;
        const double sum = std::accumulate(phase, kernels.end(), 0.0);
        // Each phase has to add up to 1, as the routines refuse other sums. Eleven consecutive
        // small weights add up to -11, so the 120 keeps the divisor well above 0.
        std::for_each(phase, kernels.end(), [&](double& k) { k /= sum; });
    }
    return kernels;
}

/// The arguments of a call, with buffers of just the sizes that the size function reports.
struct Call
{
    static constexpr std::uint16_t untouched = 12345; ///< odd, as no result of a flat area is

    // Starts from a valid call: what the size function reports is taken over without any reserve,
    // so a routine that needs more than its size function says leaves its buffers.
    Call(const Variant& called, std::uint64_t cols, std::uint64_t rows)
        : tested(called), outValidX(cols), outValidY(rows), horizontal(referenceKernels(called, 0)),
          vertical(referenceKernels(called, 1))
    {
        EXPECT_EQ(
            tested.sizeFunction(cols, rows, &outMaxX, &outMaxY, &tempSize, &inValidX, &inValidY, &inMaxX, &inMaxY, 0),
            0);
        // Pitches and sizes count bytes, the Max and Valid values count samples of two bytes.
        inPitch = 2 * inMaxX;
        inSize = inPitch * inMaxY;
        outPitch = 2 * outMaxX;
        outSize = outPitch * outMaxY;
        input.resize(inSize / 2);
        output.resize(outSize / 2, untouched);
        // One sample more than reported, since run() passes the address behind the first one. The
        // routine thus gets a temporary buffer that is shifted by two bytes and must align it
        // within tempSize.
        temp.resize(1 + tempSize / 2);
    }

    void fill(const std::function<int(int y, int x)>& formula)
    {
        // Samples between the valid and the allocated size stay 0. If a filter let them count, a
        // flat picture would no longer come out flat.
        for (std::uint64_t y = 0; y < inValidY; ++y)
            for (std::uint64_t x = 0; x < inValidX; ++x)
                input[y * inMaxX + x] = static_cast<std::uint16_t>(formula(static_cast<int>(y), static_cast<int>(x)));
    }
    int run(int debugLevel = 0)
    {
        // inOffset counts samples, so 4 shifts the input by 8 bytes.
        return tested.routine(input.data() + inOffset, inSize, inPitch, inValidX, inValidY, inMaxX, inMaxY,
                              output.data(), outSize, outPitch, outMaxX, outMaxY, outValidX, outValidY, temp.data() + 1,
                              tempSize, horizontal.data(), vertical.data(), 1, debugLevel);
    }
    std::uint64_t writtenCols() const
    {
        const auto results = static_cast<std::uint64_t>(tested.results);
        // Rounds up to whole groups: 50 columns become 51 for groups of 3, 54 for 6 and 56 for 8.
        // Up to there a routine writes beyond outValidX.
        return (outValidX + results - 1) / results * results;
    }
    // temp starts as zeros, so this also covers the first pass, which does not reach the output.
    bool isUntouched() const { return output == Samples(output.size(), untouched) && temp == Samples(temp.size()); }

    const Variant& tested;
    std::uint64_t inOffset = 0, inSize, inPitch, inValidX, inValidY, inMaxX, inMaxY;
    std::uint64_t outSize, outPitch, outMaxX, outMaxY, outValidX, outValidY, tempSize;
    std::vector<double> horizontal, vertical;
    Samples input, output, temp;
};

class FixedRatioRoutine : public testing::TestWithParam<Variant>
{};
// GoogleTest accepts letters, digits and underscores in these names, and each name must occur
// once.
INSTANTIATE_TEST_SUITE_P(All, FixedRatioRoutine, testing::ValuesIn(variants()),
                         [](const auto& tested) { return tested.param.name; });

// GoogleTest finds this by argument-dependent lookup; otherwise it would print the bytes of the
// struct.
void PrintTo(const Variant& variant, std::ostream* stream)
{
    *stream << variant.name;
}

TEST_P(FixedRatioRoutine, GivesTheKnownPicture)
{
    // Neither 50 nor 37 is a multiple of 3, 6 or 8, so the last groups are incomplete in both
    // directions.
    Call call(GetParam(), 50, 37);
    call.fill([](int y, int x) { return Kova::test::referenceSample(1, y, x); });
    EXPECT_EQ(printedBy([&] { EXPECT_EQ(call.run(), 0); }), "");
    uLong crc = 0;
    // The checksum runs on from row to row and leaves out the unwritten columns. It covers the
    // samples as bytes in memory and hence depends on their byte order.
    for (std::uint64_t y = 0; y < call.outMaxY; ++y)
        crc = crc32(crc, reinterpret_cast<const Bytef*>(&call.output[y * call.outMaxX]),
                    static_cast<uInt>(2 * call.writtenCols()));
    EXPECT_EQ(crc, GetParam().crc);
}

TEST_P(FixedRatioRoutine, WorksInTheSizesThatItReports)
{
    for (const std::uint64_t cols : {1, 4, 7, 9, 17, 40})
        for (std::uint64_t rows = 1; rows <= 70; rows += 3) {
            Call call(GetParam(), cols, rows);
            // Both levels are odd and come out lower by one, as 65534 and 1000. The upper one also
            // shows that rounding does not run over the 16-bit limit.
            const int level = rows % 2 ? 65535 : 1001;
            call.fill([&](int, int) { return level; });
            ASSERT_EQ(call.run(), 0) << cols << " x " << rows;
            // The loop covers the rows up to outMaxY too: below the valid rows the routine fills
            // its last group, while to the right of writtenCols() the marker must survive.
            for (std::size_t i = 0; i < call.output.size(); ++i)
                ASSERT_EQ(call.output[i], i % call.outMaxX < call.writtenCols() ? level - 1 : Call::untouched)
                    << cols << " x " << rows;
        }
}

TEST_P(FixedRatioRoutine, ReportsSizesOrNothing)
{
    Sizes sizes{};
    printedBy([&] {
        // The largest value wraps to a small one when it is rounded up to whole groups, and 2^32 *
        // 2^32 wraps to 0. The messages are caught here and dropped.
        for (const auto& [cols, rows] :
             {std::pair<std::uint64_t, std::uint64_t>{0, 1}, {1, 0}, {huge, 1}, {1, huge}, {1ULL << 32, 1ULL << 32}})
            EXPECT_EQ(askSizes(GetParam(), cols, rows, sizes), -1) << cols << " x " << rows;
    });
    // A refusal must leave the seven results as they were.
    EXPECT_EQ(sizes, Sizes{});
    EXPECT_EQ(askSizes(GetParam(), 1920, 1080, sizes), 0);
    EXPECT_EQ(sizes, GetParam().fullHd);
}

TEST_P(FixedRatioRoutine, NeedsNoOutputForNoPicture)
{
    for (const auto side : {&Call::outValidX, &Call::outValidY}) {
        Call call(GetParam(), 8, 8);
        // An empty picture in one direction suffices for success, even with an output size and
        // pitch of 0, though the kernels and the input are still complete.
        call.*side = call.outSize = call.outPitch = 0;
        EXPECT_EQ(call.run(), 0);
        EXPECT_EQ(call.output, Samples(call.output.size(), Call::untouched));
    }
}

// Each case spoils a valid 24 x 24 call and expects -1, the exact message and untouched buffers.
// Cases that spoil two things fix the order of the checks: buffer alignment before the pitch,
// temporary size before the output size. An empty message means that the routine refuses silently.
TEST(FixedRatioRoutines, RefuseBeforeTheyWrite)
{
    const struct
    {
        const char* variant;
        void (*spoil)(Call&);
        const char* message;
    } cases[] = {
        {"Sse0803_24", [](Call& c) { c.inOffset = 4, c.inPitch = 1; }, "Downsample0803_24: InBuffer not aligned\n"},
        {"Sse0808_24", [](Call& c) { c.inPitch += 8; }, "Filter0808_24: InPitch not aligned"},
        {"Scalar0808_24", [](Call& c) { c.inValidX = c.inMaxX + 1; }, "Filter0808_24: InValidX > InMaxX\n"},
        {"Sse0403", [](Call& c) { c.inValidY = c.inMaxY + 1; }, "Downsample0403: InValidY > InMaxY\n"},
        {"Sse0803_24", [](Call& c) { c.inPitch -= 16; }, "Downsample0803_24: InPitch < InValidX\n"},
        {"Sse0803_24", [](Call& c) { c.inValidX = c.inMaxX = 1ULL << 63; }, "Downsample0803_24: InPitch < InValidX\n"},
        {"Sse0403_24", [](Call& c) { --c.inSize; }, "Downsample0403_24: InSize invalid\n"},
        {"Sse0403_24", [](Call& c) { c.inMaxY += 1ULL << 60; }, "Downsample0403_24: InSize invalid\n"},
        {"Scalar0403", [](Call& c) { --c.inValidX; }, "Downsample0403: InValidX to small\n"},
        {"Scalar0403", [](Call& c) { c.outValidX = huge; }, "Downsample0403: InValidX to small\n"},
        {"Scalar0403", [](Call& c) { --c.inValidY; }, "Downsample0403: InValidY to small\n"},
        {"Sse0803_24", [](Call& c) { c.inMaxY = c.inValidY; }, "Downsample0803_24: InMaxY to small\n"},
        {"Sse0803_24", [](Call& c) { --c.tempSize, c.outSize = 0; }, "Downsample0803_24: TempSize to small\n"},
        {"Sse0403", [](Call& c) { --c.outSize; }, "Downsample0403: OutSize invalid\n"},
        {"Sse0403", [](Call& c) { c.outPitch -= 2; }, "Downsample0403: OutSize invalid\n"},
        {"Sse0808_24", [](Call& c) { c.outPitch = huge / 23 + 1; }, "Filter0808_24: OutSize invalid"},
        {"Sse0403", [](Call& c) { c.horizontal[40] = 2.5; }, "Downsample0403: coefficient >  2.001"},
        {"Sse0403", [](Call& c) { c.horizontal[1] = 3, c.vertical[0] = -3; }, "Downsample0403: coefficient < -2.001"},
        {"Sse0403", [](Call& c) { c.vertical[0] += 0.01; }, "Downsample0403: |sum of coefficient| > 1.001"},
        {"Sse0403", [](Call& c) { c.vertical[0] += 1.7, c.vertical[1] -= 1.7; },
         "Downsample0403: sum of |coefficient| > 4.0"},
        {"Scalar0403", [](Call& c) { c.horizontal[40] = 2.5; }, ""},
        {"Sse0808_24", [](Call& c) { c.vertical.back() = 0.5; }, ""},
    };
    // Several values aim at wrapping products. 2^63 columns of two bytes give 0, 2^60 more rows
    // add a multiple of 2^64 when the pitch is a multiple of 16, and huge / 23 + 1 times 23 rows
    // ends below 23. Comparing such products without care would accept them.
    for (const auto& c : cases) {
        Call call(variant(c.variant), 24, 24);
        call.fill([](int, int) { return 1000; });
        c.spoil(call);
        EXPECT_EQ(printedBy([&] { EXPECT_EQ(call.run(), -1) << c.message; }), c.message);
        EXPECT_TRUE(call.isUntouched()) << c.message;
    }
}

TEST(FixedRatioRoutines, SumsOfSignedSamplesDoNotWrap)
{
    // With the sum 0.96 these magnitudes add up to 68000 and more.
    const double kernel[] = {1.24, 1.235, -1.515};
    Call call(variant("Sse0808_24"), 8, 8);
    // All eight phases of both directions get the same three taps at the start of their 24.
    for (std::size_t i = 0; i < call.vertical.size(); ++i)
        call.horizontal[i] = call.vertical[i] = i % 24 < 3 ? kernel[i % 24] : 0.0;
    // The first pass gives the greatest value for two rows and the least one for the third.
    for (const bool isInverse : {false, true}) {
        // The two positive taps meet one extreme and the negative tap the other, which drives both
        // passes to the same limit; isInverse swaps the extremes.
        call.fill([&](int y, int x) { return ((x < 2) == (y < 2)) != isInverse ? 65535 : 0; });
        ASSERT_EQ(call.run(), 0);
        EXPECT_EQ(call.output[0], isInverse ? 0 : 65534);
    }
}

TEST(FixedRatioRoutines, PrintWhatTheyDo)
{
    Sizes sizes;
    EXPECT_EQ(printedBy([&] { askSizes(variant("Scalar0403"), 0, 0, sizes); }),
              "LibAltivec_GetInputSize0403_16: OutValidX < 1\n");
    EXPECT_EQ(printedBy([&] { askSizes(variant("Sse0808_24"), 1, 0, sizes); }), "GetInputSize0808_24: OutValidY < 1");
    // 1920 / 3 = 640 groups take 640 * 8 + 22 = 5142 input columns, and 360 groups of rows take
    // 2902.
    EXPECT_EQ(printedBy([&] { askSizes(variant("Sse0803_24"), 1920, 1080, sizes, 1); }),
              "LibSSE_GetInputSize0803_24:\n  OutValidX = 1920,  OutValidY = 1080\n  Blk8X/Y = 640/360\n"
              "  TempX/Y = 2904/1920\n  GetInputSize0803_24 return values:\n  OutMinX = 1920,  OutMinY = 1080\n"
              "  InValidX = 5142,  InValidY = 2902\n  InMinX = 5144,  InMinY = 2904\n  TempSize  = 11151360\n");

    // Fragments of the trace at debug level 1. The hidden text occurs in the trace of other
    // variants or levels and must not turn up here.
    const struct
    {
        const char *variant, *shown, *hidden;
    } cases[] = {
        {"Sse0803_24", "  TempX/Y = 40/8,  TempNeed = 640,  TempSize = 640\n  =====", "AltiCode"},
        {"Sse0403", "]\n  -- EO DwnSmplSSE\n\nDwnSmplSSE:\n   InBuffer = 0x", "CordalIP_FIRMap"},
        {"Scalar0403", "CordalIP_FIRMap: KernelSize = 16", "====="},
        {"Sse0808_24", "  LimitX = 8,  LimitY = 24,  DbgLvl = 1\nSSE_Flt8824:   InBuffer", "Kernel0"},
    };
    for (const auto& c : cases) {
        // The Call is a temporary that lives until run() has returned. A picture of 6 x 6 keeps
        // the trace short.
        const std::string output = printedBy([&] { Call(variant(c.variant), 6, 6).run(1); });
        EXPECT_NE(output.find(c.shown), std::string::npos) << output;
        EXPECT_EQ(output.find(c.hidden), std::string::npos) << output;
    }
}

}
}

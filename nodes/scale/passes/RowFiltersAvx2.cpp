#include "nodes/scale/passes/RowFilters.h"

#if defined(__x86_64__)

#include <cstring>
#include <immintrin.h>

#if defined(__clang__)
#pragma clang attribute push(__attribute__((target("avx2"))), apply_to = function)
#else
#pragma GCC target("avx2")
#endif

#include "nodes/scale/passes/RowFilterLanes.h"

namespace Kova
{
namespace
{

struct Avx2
{
    using Register = __m256i;
    static constexpr int outputs = 16;

    static Register load(const void* from) { return _mm256_loadu_si256(static_cast<const Register*>(from)); }
    static void store(void* to, Register a) { _mm256_storeu_si256(static_cast<Register*>(to), a); }
    static Register all16(int value) { return _mm256_set1_epi16(static_cast<short>(value)); }
    static Register all32(int value) { return _mm256_set1_epi32(value); }
    // Turning the top bit adds or subtracts 32768 modulo 65536, so the same call goes from samples
    // to Biased and back: 0 becomes -32768, and 65535 becomes 32767.
    static Register flip(Register a) { return _mm256_xor_si256(a, all16(sampleBias)); }

    // These two compare as signed and suit Biased; min16 and max16 compare as unsigned. Mixed up,
    // a biased -1 would count as 65535.
    static Register min(Register a, Register b) { return _mm256_min_epi16(a, b); }
    static Register max(Register a, Register b) { return _mm256_max_epi16(a, b); }
    static Register min16(Register a, Register b) { return _mm256_min_epu16(a, b); }
    static Register max16(Register a, Register b) { return _mm256_max_epu16(a, b); }
    static Register add(Register a, Register b) { return _mm256_add_epi16(a, b); }
    static Register addSaturated(Register a, Register b) { return _mm256_adds_epu16(a, b); }
    static Register subtract(Register a, Register b) { return _mm256_sub_epi16(a, b); }
    // Ends at 0 where b is greater instead of wrapping: 5 and 7 give 0.
    static Register excess(Register a, Register b) { return _mm256_subs_epu16(a, b); }
    static Register multiplyLow(Register a, Register b) { return _mm256_mullo_epi16(a, b); }
    static Register multiplyHigh(Register a, Register b) { return _mm256_mulhi_epu16(a, b); }
    // A signed product with 15 binary places, rounded: 16384 times 16384, a half of a half, gives
    // 8192.
    static Register multiplyRounded(Register a, Register b) { return _mm256_mulhrs_epi16(a, b); }
    template <int bits>
    static Register shiftLeft16(Register a)
    {
        return _mm256_slli_epi16(a, bits);
    }
    template <int bits>
    static Register shiftRight16(Register a)
    {
        return _mm256_srli_epi16(a, bits);
    }
    template <int bits>
    static Register shiftRight32(Register a)
    {
        return _mm256_srai_epi32(a, bits);
    }
    static Register multiplyAdd(Register sum, Register a, Register b)
    {
        return _mm256_add_epi32(sum, _mm256_madd_epi16(a, b));
    }

    static Register interleaveLow(Register a, Register b) { return _mm256_unpacklo_epi16(a, b); }
    static Register interleaveHigh(Register a, Register b) { return _mm256_unpackhi_epi16(a, b); }
    // Sums below 0 become 0 and those above 65535 become 65535. Sums made from interleaveLow and
    // interleaveHigh come back in the order of the samples.
    static Register pack(Register low, Register high) { return _mm256_packus_epi32(low, high); }
    // Saturation to signed 16 bits comes first, so -40000 ends as 32768 and 40000 as 32767. The
    // former holds only if the result is read as unsigned.
    static Register packMagnitudes(Register low, Register high)
    {
        return _mm256_abs_epi16(_mm256_packs_epi32(low, high));
    }
    /// In each 128 bits the first samples of its four pairs, then the second ones.
    static Register splitPairs(Register a)
    {
        return _mm256_shuffle_epi8(
            a, _mm256_broadcastsi128_si256(_mm_setr_epi8(0, 1, 4, 5, 8, 9, 12, 13, 2, 3, 6, 7, 10, 11, 14, 15)));
    }
    static Register packFirsts(Register low, Register high)
    {
        return _mm256_unpacklo_epi64(splitPairs(low), splitPairs(high));
    }
    static Register packSeconds(Register low, Register high)
    {
        return _mm256_unpackhi_epi64(splitPairs(low), splitPairs(high));
    }

    /// A half register takes the pairs of 4 neighbouring outputs from one place. Each half gets every other four, so
    /// that packing leaves them in order.
    static Register pick(const Biased* row, const int* windows, int half, Register picker)
    {
        return _mm256_shuffle_epi8(loadBlocks(row, windows + 4 * half), picker);
    }
    static Register pickWide(const Biased* row, const int* windows, int half, Register picker)
    {
        // Adding 0x70 sets the top bit of indices from 16 on, for which the shuffle gives 0, and
        // leaves the low four bits of the others as they were.
        const Register near =
            _mm256_shuffle_epi8(loadBlocks(row, windows + 4 * half), _mm256_adds_epu8(picker, _mm256_set1_epi8(0x70)));
        // Here indices below 16 turn negative and give 0, so each byte comes from just one side. A
        // pair at distance 7 has the bytes 14 to 17: two from near, two from far.
        const Register far =
            _mm256_shuffle_epi8(loadBlocks(row + 8, windows + 4 * half), _mm256_sub_epi8(picker, _mm256_set1_epi8(16)));
        return _mm256_or_si256(near, far);
    }
    static Register inOrder(Register a) { return a; }

private:
    // The upper 128 bits belong to the outputs 8 further on, hence windows[8]. Only the first
    // window of each block of four is looked up; the pickers hold the distances of the others.
    static Register loadBlocks(const Biased* row, const int* windows)
    {
        return _mm256_loadu2_m128i(reinterpret_cast<const __m128i*>(row + windows[8]),
                                   reinterpret_cast<const __m128i*>(row + windows[0]));
    }
};

// Place 5 of half 1 is output 8 + 4 + 1 = 13. A picker holds four byte indices: distance 3 gives
// 6, 7, 8 and 9, which are the samples 3 and 4.
constexpr GroupLayout layout{
    16, 4, 8, [](int half, int place) { return 8 * (place / 4) + 4 * half + place % 4; },
    [](int distance) { return static_cast<std::uint32_t>(2 * distance) * 0x01010101U + 0x03020100U; }};

}

// A const at namespace scope is local to its source file unless declared extern first.
extern const RowFilters avx2RowFilters;
const RowFilters avx2RowFilters = makeRowFilters<Avx2>(layout);

}

#if defined(__clang__)
#pragma clang attribute pop
#endif
#endif

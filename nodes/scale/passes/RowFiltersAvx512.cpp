/*
 * Does for AVX-512 on x86-64 what a set of filter loops needs: 32 samples in a register, pairs
 * summed in 32 bits, and results packed to 16 bits again. Permutations reach across the whole
 * register here, so one load serves 16 neighbouring outputs. Packing still works within 128 bits,
 * so packed horizontal results have to go through inOrder. makeRowFilters joins these operations
 * and the layout into avx512RowFilters, which needs the F, BW and VNNI extensions at run time.
 */
#include "nodes/scale/passes/RowFilters.h"

#if defined(__x86_64__)

#include <cstring>
#include <immintrin.h>

#if defined(__clang__)
#pragma clang attribute push(__attribute__((target("avx512f,avx512bw,avx512vnni"))), apply_to = function)
#else
#pragma GCC target("avx512f,avx512bw,avx512vnni")
// The compiler's own intrinsics pass registers whose content doesn't matter.
#pragma GCC diagnostic ignored "-Wuninitialized"
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"
#endif

#include "nodes/scale/passes/RowFilterLanes.h"

namespace Kova
{
namespace
{

struct Avx512
{
    using Register = __m512i;
    // Equals the 32 outputs of a group in the layout below, as two registers of 16 sums pack into
    // one of samples.
    static constexpr int outputs = 32;

    static Register load(const void* from) { return _mm512_loadu_si512(from); }
    static void store(void* to, Register a) { _mm512_storeu_si512(to, a); }
    static Register all16(int value) { return _mm512_set1_epi16(static_cast<short>(value)); }
    static Register all32(int value) { return _mm512_set1_epi32(value); }
    // Its own inverse: the samples 0 and 65535 become -32768 and 32767, and a second call restores
    // them.
    static Register flip(Register a) { return _mm512_xor_si512(a, all16(sampleBias)); }

    static Register min(Register a, Register b) { return _mm512_min_epi16(a, b); }
    static Register max(Register a, Register b) { return _mm512_max_epi16(a, b); }
    static Register min16(Register a, Register b) { return _mm512_min_epu16(a, b); }
    static Register max16(Register a, Register b) { return _mm512_max_epu16(a, b); }
    static Register add(Register a, Register b) { return _mm512_add_epi16(a, b); }
    static Register addSaturated(Register a, Register b) { return _mm512_adds_epu16(a, b); }
    static Register subtract(Register a, Register b) { return _mm512_sub_epi16(a, b); }
    static Register excess(Register a, Register b) { return _mm512_subs_epu16(a, b); }
    static Register multiplyLow(Register a, Register b) { return _mm512_mullo_epi16(a, b); }
    static Register multiplyHigh(Register a, Register b) { return _mm512_mulhi_epu16(a, b); }
    static Register multiplyRounded(Register a, Register b) { return _mm512_mulhrs_epi16(a, b); }
    template <int bits>
    static Register shiftLeft16(Register a)
    {
        return _mm512_slli_epi16(a, bits);
    }
    template <int bits>
    static Register shiftRight16(Register a)
    {
        return _mm512_srli_epi16(a, bits);
    }
    template <int bits>
    static Register shiftRight32(Register a)
    {
        return _mm512_srai_epi32(a, bits);
    }
    // One VNNI instruction multiplies, adds the two products of a pair and adds the sum. This form
    // wraps on overflow instead of saturating, just as separate multiply and add instructions
    // would.
    static Register multiplyAdd(Register sum, Register a, Register b) { return _mm512_dpwssd_epi32(sum, a, b); }

    static Register interleaveLow(Register a, Register b) { return _mm512_unpacklo_epi16(a, b); }
    static Register interleaveHigh(Register a, Register b) { return _mm512_unpackhi_epi16(a, b); }
    // Clamps to 0 to 65535. Each 128 bits get four results of low, then four of high, which undoes
    // interleaveLow and interleaveHigh but leaves picked outputs for inOrder to sort.
    static Register pack(Register low, Register high) { return _mm512_packus_epi32(low, high); }
    // A negative sum can reach the magnitude 32768, which fits 16 bits only as an unsigned number.
    static Register packMagnitudes(Register low, Register high)
    {
        return _mm512_abs_epi16(_mm512_packs_epi32(low, high));
    }
    /// In each 128 bits the first samples of its four pairs, then the second ones.
    static Register splitPairs(Register a)
    {
        return _mm512_shuffle_epi8(
            a, _mm512_broadcast_i32x4(_mm_setr_epi8(0, 1, 4, 5, 8, 9, 12, 13, 2, 3, 6, 7, 10, 11, 14, 15)));
    }
    // Low and high take turns here as in pack, so first samples, second samples and packed sums of
    // the same outputs share their lanes until inOrder moves them.
    static Register packFirsts(Register low, Register high)
    {
        return _mm512_unpacklo_epi64(splitPairs(low), splitPairs(high));
    }
    static Register packSeconds(Register low, Register high)
    {
        return _mm512_unpackhi_epi64(splitPairs(low), splitPairs(high));
    }

    /// A register takes the pairs of 16 neighbouring outputs from one place.
    static Register pick(const Biased* row, const int* windows, int half, Register picker)
    {
        // An index has five bits that count and so reaches the 32 samples of one load. Windows
        // that spread further need pickWide.
        return _mm512_permutexvar_epi16(picker, load(row + windows[16 * half]));
    }
    static Register pickWide(const Biased* row, const int* windows, int half, Register picker)
    {
        const Biased* from = row + windows[16 * half];
        // The sixth bit of an index chooses the second load: a pair at distance 31 takes the last
        // sample of the first and, with index 32, the first of the second.
        return _mm512_permutex2var_epi16(load(from), picker, load(from + 32));
    }
    /// Packing takes turns between the halves.
    static Register inOrder(Register a)
    {
        // Four outputs fill 64 bits. Packed, they start at 0, 16, 4, 20, 8, 24, 12 and 28; taking
        // the even places before the odd ones gives 0, 4, 8 and so on to 28.
        return _mm512_permutexvar_epi64(_mm512_setr_epi64(0, 2, 4, 6, 1, 3, 5, 7), a);
    }
};

// A picker holds two sample indices of 16 bits, the lower one for the first sample: distance 3
// gives 3 * 65537 + 65536 = 0x00040003, the samples 3 and 4.
constexpr GroupLayout layout{32, 16, 32, [](int half, int place) { return 16 * half + place; },
                             [](int distance) { return static_cast<std::uint32_t>(distance * 65537 + 65536); }};

}

// Without this declaration the const below would be visible in this source file only.
extern const RowFilters avx512RowFilters;
const RowFilters avx512RowFilters = makeRowFilters<Avx512>(layout);

}

#if defined(__clang__)
#pragma clang attribute pop
#endif
#endif

#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <type_traits>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

namespace Cordal
{

/// A pass filters the rows of its source and writes each of them as a column, so that two passes filter both directions
/// and both read along rows. Addresses and pitches need no alignment.
struct PassArguments
{
    const void* InBuffer;
    std::uint64_t InPitch;
    void* OutBuffer;
    std::uint64_t OutPitch;
    std::uint64_t LimitX; ///< source columns; the last block is completed
    std::uint64_t LimitY;
    const std::int16_t* kernels; ///< phase after phase, each with the sum 16384
};

/// Source columns that give one group of results.
constexpr std::uint64_t blockLength = 8;

/// Where in a block the windows of its results start. The results use the phases in turn.
template <std::size_t Taps, std::size_t Phases, std::size_t... Starts>
struct Geometry
{
    static constexpr std::size_t taps = Taps;
    static constexpr std::size_t phases = Phases;
    static constexpr std::array<std::size_t, sizeof...(Starts)> starts{Starts...};
};
using EightToThree = Geometry<24, 3, 0, 2, 5>;
template <std::size_t Taps>
using FourToThree = Geometry<Taps, 3, 0, 1, 2, 4, 5, 6>;
/// The kernels carry the shifts.
using EightToEight = Geometry<24, 8, 0, 0, 0, 0, 0, 0, 0, 0>;

// An arithmetic says how samples are read and what becomes of a sum. Unsigned samples lose their lowest bit, which
// brings them into the range of a signed multiplication.

/// The sum over a window that is all white.
constexpr std::int64_t whiteSum = 32767 * 16384;

struct ScalarArithmetic
{
    static constexpr bool usesVectors = false;
    static constexpr bool halvesSamples = true;
    static std::int64_t result(std::int64_t sum) { return sum < 0 ? 0 : sum > whiteSum ? 65535 : (sum + 4096) >> 13; }
};

struct SseArithmetic
{
    static constexpr bool usesVectors = true;
    static constexpr bool halvesSamples = true;
    static std::int64_t result(std::int64_t sum) { return (std::clamp<std::int64_t>(sum, 0, whiteSum) + 4096) >> 13; }
};

/// Gives signed samples of half the scale, in which undershoots live on to the second pass.
struct ToHalfScale
{
    static constexpr bool usesVectors = true;
    static constexpr bool halvesSamples = true;
    static std::int64_t result(std::int64_t sum) { return std::clamp<std::int64_t>((sum + 4096) >> 14, -32768, 32767); }
};

struct FromHalfScale
{
    static constexpr bool usesVectors = true;
    static constexpr bool halvesSamples = false;
    static std::int64_t result(std::int64_t sum) { return 2 * std::clamp<std::int64_t>((sum + 4096) >> 14, 0, 32767); }
};

/// One kernel's sum over a window, tap by tap.
template <std::size_t Taps, bool HalvesSamples>
class PlainSum
{
public:
    explicit PlainSum(const std::int16_t* kernel) { std::copy_n(kernel, Taps, m_kernel.begin()); }

    std::int64_t operator()(const std::byte* window) const
    {
        std::array<std::conditional_t<HalvesSamples, std::uint16_t, std::int16_t>, Taps> samples;
        std::memcpy(samples.data(), window, sizeof samples);
        // Halved samples are never negative, so their sum stays within 32 bits for every kernel of the quantiser.
        std::conditional_t<HalvesSamples, std::int32_t, std::int64_t> sum = 0;
        for (std::size_t tap = 0; tap < Taps; ++tap)
            sum += static_cast<std::int16_t>(HalvesSamples ? samples[tap] >> 1 : samples[tap]) * m_kernel[tap];
        return sum;
    }

private:
    std::array<std::int16_t, Taps> m_kernel;
};

#ifdef __SSE2__
/// The same eight taps at a time, in 32 bits.
template <std::size_t Taps, bool HalvesSamples>
class VectorSum
{
public:
    explicit VectorSum(const std::int16_t* kernel) { std::memcpy(m_kernel, kernel, sizeof m_kernel); }

    std::int64_t operator()(const std::byte* window) const
    {
        __m128i sums = _mm_setzero_si128();
        for (const __m128i& taps : m_kernel) {
            const __m128i samples = _mm_loadu_si128(reinterpret_cast<const __m128i_u*>(window));
            sums = _mm_add_epi32(sums, _mm_madd_epi16(HalvesSamples ? _mm_srli_epi16(samples, 1) : samples, taps));
            window += sizeof samples;
        }
        sums = _mm_add_epi32(sums, _mm_shuffle_epi32(sums, _MM_SHUFFLE(1, 0, 3, 2)));
        sums = _mm_add_epi32(sums, _mm_shuffle_epi32(sums, _MM_SHUFFLE(2, 3, 0, 1)));
        return _mm_cvtsi128_si32(sums);
    }

private:
    __m128i m_kernel[Taps / 8];
};
#else
template <std::size_t Taps, bool HalvesSamples>
using VectorSum = PlainSum<Taps, HalvesSamples>;
#endif

/// Whether signed samples can drive the sum of one of the kernels beyond 32 bits.
template <class Geometry>
bool needsWideSums(const std::int16_t* kernels)
{
    std::array<int, Geometry::phases> magnitudes{};
    for (std::size_t i = 0; i < Geometry::phases * Geometry::taps; ++i)
        magnitudes[i / Geometry::taps] += std::abs(kernels[i]);
    return *std::max_element(magnitudes.begin(), magnitudes.end()) >= 65536;
}

template <class Geometry, class Arithmetic, class Sum>
void filterTiles(const PassArguments pass)
{
    // The results of so many source rows fill one cache line of a destination row.
    constexpr std::uint64_t tileRows = 32;
    constexpr std::size_t results = Geometry::starts.size();
    for (std::uint64_t top = 0; top < pass.LimitY; top += tileRows) {
        const std::uint64_t bottom = std::min(top + tileRows, pass.LimitY);
        for (std::uint64_t block = 0; block * blockLength < pass.LimitX; ++block)
            for (std::size_t k = 0; k < results; ++k) {
                const Sum sumOver(pass.kernels + k % Geometry::phases * Geometry::taps);
                const auto* in =
                    static_cast<const std::byte*>(pass.InBuffer) + 2 * (block * blockLength + Geometry::starts[k]);
                auto* out = static_cast<std::byte*>(pass.OutBuffer) + (block * results + k) * pass.OutPitch;
                for (std::uint64_t y = top; y < bottom; ++y) {
                    const auto sample = static_cast<std::uint16_t>(Arithmetic::result(sumOver(in + y * pass.InPitch)));
                    std::memcpy(out + 2 * y, &sample, sizeof sample);
                }
            }
    }
}

/// Reads nothing but the windows and writes nothing but their results.
template <class Geometry, class Arithmetic>
void filterPass(const PassArguments& pass)
{
    constexpr bool halves = Arithmetic::halvesSamples;
    if (Arithmetic::usesVectors && (halves || !needsWideSums<Geometry>(pass.kernels)))
        filterTiles<Geometry, Arithmetic, VectorSum<Geometry::taps, halves>>(pass);
    else
        filterTiles<Geometry, Arithmetic, PlainSum<Geometry::taps, halves>>(pass);
}

}

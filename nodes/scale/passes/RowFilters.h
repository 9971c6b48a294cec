#pragma once

#include "foundation/memory/ReadAhead.h"

#include <cstdint>

namespace Kova
{

/// A sample minus 32768: so it fits the signed 16 bits that multiply-add instructions take, and keeps its order.
using Biased = std::int16_t;

constexpr std::uint16_t sampleBias = 32768;
/// What a sum over biased samples lacks, since every kernel adds up to 4096.
constexpr std::int32_t sumBias = sampleBias * 4096;
constexpr int sumShift = 12;

/// The vector forms take the samples of a window in pairs: (0, 1), (2, 3) and so on. The last of an odd number comes
/// with the one before it once more, whose coefficient is then 0.
constexpr int pairCount(int taps)
{
    return (taps + 1) / 2;
}
constexpr int pairStart(int taps, int pair)
{
    return 2 * pair < taps - 1 ? 2 * pair : taps - 2;
}

/// What a pair of samples is multiplied by.
constexpr std::uint32_t pairedCoefficients(const Biased* kernel, int taps, int pair)
{
    const int tap = pairStart(taps, pair);
    const std::uint16_t first = tap < 2 * pair ? 0 : static_cast<std::uint16_t>(kernel[tap]);
    return static_cast<std::uint32_t>(static_cast<std::uint16_t>(kernel[tap + 1])) << 16 | first;
}

/// A horizontal filter as the inner loops see it.
struct HorizontalFilter
{
    int taps = 0;
    int phases = 0;
    const Biased* kernels = nullptr; ///< output x uses kernel x mod phases
    const int* windows = nullptr;    ///< where in the padded row the window of each output starts

    // For the vector forms, which make a group of outputs at once.
    const std::uint32_t* groups = nullptr; ///< for each kind of group two registers of pickers, then the coefficients
    int groupKinds = 0;
    bool isWide = false;                     ///< the windows of a block spread over two registers
    const std::uint16_t* upcoming = nullptr; ///< the next input row, which is fetched from memory on the way
};

/// How a vector form wants the tables of HorizontalFilter.
struct GroupLayout
{
    int outputs;                           ///< of a group, half of them in each of two registers
    int block;                             ///< neighbouring outputs whose windows are loaded from one place
    int samples;                           ///< that one such load brings
    int (*outputAt)(int half, int place);  ///< which output of the group lies where
    std::uint32_t (*picker)(int distance); ///< takes the pair of samples this far from that place
};

/// The inner loops for one instruction set. All sets give the same results.
struct RowFilters
{
    const GroupLayout* layout; ///< null for the plain form
    /// Makes the outputs from begin to end; may write up to one group more on either side.
    void (*horizontal)(const HorizontalFilter& filter, const Biased* row, Biased* out, int begin, int end,
                       bool limitsRinging);
    /// Makes a row from one row for each tap. These can be read up to the next multiple of 32 samples.
    void (*vertical)(const Biased* kernel, int taps, const Biased* const* rows, std::uint16_t* out, int width,
                     bool limitsRinging);
};

enum class InstructionSet
{
    Plain,
    Avx2,
    Avx512
};

/// Null where this machine lacks the instruction set.
const RowFilters* rowFilters(InstructionSet set);
const RowFilters& fastestRowFilters();

}

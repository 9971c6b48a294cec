#pragma once

#include "foundation/ErrorObject.h"
#include "nodes/debayer/DebayerTask.h"
#include "nodes/debayer/qen/QenWeights.h"

namespace Kova
{

/// The two QEN methods round halves in their own way.
enum class Halves
{
    Up,
    AwayFromZero
};

template <Halves halves>
int roundShift(int value, int shift)
{
    return (value + (1 << (shift - 1)) - (halves == Halves::AwayFromZero && value < 0 ? 1 : 0)) >> shift;
}

/// How much high-pass detail of one colour goes into another.
template <Halves halves>
struct HighPass
{
    using Int = int; ///< holds all sums of samples

    int shift;
    int maximum; ///< the greatest sample

    int limited(int value) const { return std::min(std::max(value, 0), maximum); }
    int add(int mean, int detail) const { return limited(mean + roundShift<halves>(detail, shift)); }
};

/// Detail is weakened where the picture is darker than a limit.
template <Halves halves>
class DarkArea
{
public:
    explicit DarkArea(int bits) : m_limit(bits < 1 ? 0 : 1 << bits), m_bits(std::max(bits, 1)) {}

    /// detail * mean / 2^bits in dark places. The product may exceed 32 bits, so it is formed in two parts.
    int weaken(int detail, int mean) const
    {
        const int half = (1 << (m_bits - 1)) - (halves == Halves::AwayFromZero && detail < 0 ? 1 : 0);
        const int low = std::min(m_bits, 8);
        const int lowProduct = detail * (mean & ((1 << low) - 1));
        // Wraps only in bright places, where it is not used.
        const auto product = static_cast<int>(static_cast<unsigned>(detail) * static_cast<unsigned>(mean >> low) +
                                              static_cast<unsigned>((lowProduct + half) >> low));
        return mean < m_limit ? product >> (m_bits - low) : detail;
    }

private:
    int m_limit;
    int m_bits;
};

/// (a * b + 2^14) >> 15, which is one instruction.
inline std::int16_t roundedProduct(std::int16_t a, std::int16_t b)
{
    return static_cast<std::int16_t>((((a * b) >> 14) + 1) >> 1);
}

/// HighPass<Halves::Up> in 16 bits: for samples of up to 12 bits and shifts of up to 15.
class NarrowHighPass
{
public:
    using Int = std::int16_t;

    NarrowHighPass(int shift, int maximum)
        : m_factor(static_cast<Int>(32768 >> shift)), m_maximum(static_cast<Int>(maximum))
    {}

    Int add(Int mean, Int detail) const
    {
        return std::min(std::max(static_cast<Int>(mean + roundedProduct(detail, m_factor)), Int{0}), m_maximum);
    }

private:
    Int m_factor;
    Int m_maximum;
};

/// DarkArea<Halves::Up> in the same way, for limits of up to 14 bits.
class NarrowDarkArea
{
public:
    using Int = std::int16_t;

    explicit NarrowDarkArea(int bits)
        : m_limit(static_cast<Int>(bits < 1 ? 0 : 1 << bits)), m_factor(static_cast<Int>(32768 >> std::max(bits, 1)))
    {}

    Int weaken(Int detail, Int mean) const
    {
        const Int weakened = roundedProduct(detail, static_cast<Int>(mean * m_factor));
        return mean < m_limit ? weakened : detail;
    }

private:
    Int m_limit;
    Int m_factor;
};

/// What the neighbours on both sides suggest for a site, given the high-pass detail of a colour that is known there.
template <class Pass, class Dark>
typename Pass::Int estimate(int neighbour1, int neighbour2, int detail, const Pass& highPass, const Dark& darkArea)
{
    using Int = typename Pass::Int;
    const auto mean = static_cast<Int>((neighbour1 + neighbour2 + 1) >> 1);
    return highPass.add(mean, darkArea.weaken(static_cast<Int>(detail), mean));
}

/// The colour that red and blue sites lack, from their diagonal neighbours and the green that is known there.
template <class Pass>
void interpolateAtColor(const Window& mosaic, const Window& green, std::uint16_t* other, int sites,
                        const Pass& highPass);

/// The share of the horizontal estimate has 15 bits.
template <Halves halves>
int blendFixed(int weight, int horizontal, int vertical)
{
    return roundShift<halves>(weight * (horizontal - vertical), 15) + vertical;
}

StripeJob qen3(const DebayerTask& task);
StripeJob qenHw(const DebayerTask& task);
/// The reference methods take only bit depth and resolution from the settings.
StripeJob qen3Reference(const DebayerTask& task);
StripeJob qenHwReference(const DebayerTask& task);

// These throw where the method can't work with the settings.
void checkQen3(const DebayerSettings& settings, const ErrorObject& node);
void checkQenHw(const DebayerSettings& settings, const ErrorObject& node);
void checkQen3Reference(const DebayerSettings& settings, const ErrorObject& node);
void checkQenHwReference(const DebayerSettings& settings, const ErrorObject& node);

}

#pragma once

#include "nodes/debayer/DebayerTask.h"
#include "nodes/debayer/QenWeights.h"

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

inline int limited(int value, int maximum)
{
    return std::min(std::max(value, 0), maximum);
}

/// High-pass detail is weakened where the picture is darker than a limit.
class DarkArea
{
public:
    explicit DarkArea(int bits) : m_limit(bits < 1 ? 0 : 1 << bits), m_bits(std::max(bits, 1)) {}

    /// detail * mean / 2^bits in dark places. The product may exceed 32 bits, so it is formed in two parts.
    template <Halves halves>
    int weaken(int detail, int mean) const
    {
        const int half = (1 << (m_bits - 1)) - (halves == Halves::AwayFromZero && detail < 0 ? 1 : 0);
        const int low = std::min(m_bits, 8);
        const int lowProduct = detail * (mean & ((1 << low) - 1));
        const int product = detail * (mean >> low) + ((lowProduct + half) >> low);
        return mean < m_limit ? product >> (m_bits - low) : detail;
    }

private:
    int m_limit;
    int m_bits;
};

/// What both methods do at a site along one direction: the mean of the neighbours, corrected by the high-pass detail of
/// the site's own colour.
template <Halves halves>
int estimateGreen(int centre, int near1, int near2, int far1, int far2, const DarkArea& darkArea, int shift,
                  int maximum)
{
    const int mean = (near1 + near2 + 1) >> 1;
    const int detail = darkArea.weaken<halves>(2 * centre - far1 - far2, mean);
    return limited(roundShift<halves>(detail, shift) + mean, maximum);
}

/// The colour that red and blue sites lack, from their diagonal neighbours and the green that is known there.
template <Halves halves>
void interpolateAtColour(const Window& mosaic, const Window& green, std::uint16_t* other, int sites, int maximum,
                         int shift);

void checkQen(int bitDepth, const QenSettings& settings);

/// These throw where they can't work with the settings.
StripeJob qenHw(const DebayerTask& task);
StripeJob qen3(const DebayerTask& task);

}

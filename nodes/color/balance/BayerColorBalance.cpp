#include "nodes/color/balance/BayerColorBalance.h"

#include "foundation/TargetClones.h"

#include <cstdlib>
#include <cstring>
#include <utility>

namespace Kova
{
namespace
{

constexpr int gainBits = 13;

/// Beyond the limit every sample ends at black or white anyway.
std::int64_t fixedPoint(double gain)
{
    constexpr double limit = 65536.0;
    return static_cast<std::int64_t>(std::min(std::max(-limit, gain), limit) * (1 << gainBits));
}

/// What a row needs: its two gains in fixed point, black level and greatest sample.
struct RowGains
{
    std::int64_t even;
    std::int64_t odd;
    int blackLevel;
    int maximum;

    /// Whether every intermediate result fits 32 bits once the gain is split into its whole and its broken part.
    bool fitNarrowLanes() const
    {
        return std::abs(even) < (1 << 26) && std::abs(odd) < (1 << 26) && std::abs(std::int64_t{blackLevel}) <= 65535;
    }
};

KOVARAW_CLONES
void balanceNarrow(const std::uint16_t* in, std::uint16_t* out, int width, const RowGains& gains)
{
    constexpr int fraction = (1 << gainBits) - 1;
    const int whole[2] = {static_cast<int>(gains.even >> gainBits), static_cast<int>(gains.odd >> gainBits)};
    const int broken[2] = {static_cast<int>(gains.even & fraction), static_cast<int>(gains.odd & fraction)};
    const int blackLevel = gains.blackLevel;
    const int maximum = gains.maximum;
    for (int x = 0; x < width; ++x) {
        const int value = in[x] - blackLevel;
        const int wholeGain = x & 1 ? whole[1] : whole[0];
        const int brokenGain = x & 1 ? broken[1] : broken[0];
        const int balanced = value * wholeGain + ((value * brokenGain) >> gainBits) + blackLevel;
        out[x] = static_cast<std::uint16_t>(std::min(std::max(balanced, 0), maximum));
    }
}

void balanceWide(const std::uint16_t* in, std::uint16_t* out, int width, const RowGains& gains)
{
    for (int x = 0; x < width; ++x) {
        const std::int64_t value = std::int64_t{in[x]} - gains.blackLevel;
        const std::int64_t balanced = ((value * (x & 1 ? gains.odd : gains.even)) >> gainBits) + gains.blackLevel;
        out[x] = static_cast<std::uint16_t>(std::clamp<std::int64_t>(balanced, 0, gains.maximum));
    }
}

/// Continues a row by `border` samples on both sides, the edge not repeated, so that colours keep their places.
void mirrorEnds(std::uint16_t* row, int width, int border)
{
    for (int k = 1; k <= border; ++k) {
        row[-k] = row[k];
        row[width - 1 + k] = row[width - 1 - k];
    }
}

}

const ParameterTable<BayerColorBalance>& BayerColorBalance::parameters()
{
    using Self = BayerColorBalance;
    static const ParameterTable<Self> table{
        Parameter<Self>("red", "setColorBalanceRed", &Self::m_red, "1.0").marks(&Self::m_gainsAreStale),
        Parameter<Self>("green", "setColorBalanceGreen", &Self::m_green, "1.0").marks(&Self::m_gainsAreStale),
        Parameter<Self>("blue", "setColorBalanceBlue", &Self::m_blue, "1.0").marks(&Self::m_gainsAreStale),
        {"setImageDataOffsetValue", &Self::m_blackLevel, "0"},
        Parameter<Self>("bayerPattern", &Self::setPattern, "GRBG")
            .allowed({"GRBG", "GBRG", "RGGB", "BGGR"})
            .marks(&Self::m_gainsAreStale),
        {"bitDepth", &Self::m_bitDepth, "16"},
        {"outputColorChannels", "outputColorChannels", &Self::m_outputChannels,
         Choices{{{"AsInput", 0}, {"Monochrome", 1}, {"Color", 3}}, "invalid output channel setting '%s"}, "AsInput"},
        {"overscan", &Self::m_overscan, "0"},
    };
    return table;
}

bool BayerColorBalance::setPattern(const std::string& text)
{
    std::string pattern = text;
    for (char& letter : pattern)
        if (letter >= 'a' && letter <= 'z')
            letter = static_cast<char>(letter - 'a' + 'A');
    return std::exchange(m_pattern, pattern) != pattern;
}

void BayerColorBalance::deriveCellGains()
{
    int found[3] = {};
    for (std::size_t cell = 0; cell < 4; ++cell) {
        const char letter = cell < m_pattern.size() ? m_pattern[cell] : ' ';
        const std::size_t color = std::string_view("RGB").find(letter);
        if (color == std::string_view::npos)
            throw ErrorValue("invalid bayer pattern '%s' (color specifier '%c' is not allowed, must bei R,G or B",
                             m_pattern, letter);
        ++found[color];
        m_cellGains[cell / 2][cell % 2] = color == 0 ? m_red : color == 1 ? m_green : m_blue;
    }
    if (found[0] != 1 || found[1] != 2 || found[2] != 1)
        throw ErrorValue("invalid bayer pattern '%s' (incorrect color counts)", m_pattern);
    m_gainsAreStale = false;
}

void BayerColorBalance::prepare(Frame& /*frame*/, const ImageShape& input)
{
    if (m_gainsAreStale)
        deriveCellGains();
    if (m_bitDepth < 1 || m_bitDepth > 16)
        throw ErrorValue("unsupported bit depth %d", m_bitDepth);
    if (m_overscan < 0 || (m_overscan > 0 && m_overscan >= std::min(input.rows, input.cols)))
        throw ErrorValue("overscan %d does not fit an image of size %ldx%ld", m_overscan, input.cols, input.rows);
}

ImageShape BayerColorBalance::outputShape(const ImageShape& input) const
{
    return {m_outputChannels ? m_outputChannels : input.planes, input.rows + 2 * m_overscan,
            input.cols + 2 * m_overscan};
}

void BayerColorBalance::compute(const Image& input, Image& output, Frame& frame) const
{
    if (input.isEmpty())
        return;
    const Tobrik::matrix<std::uint16_t>& mosaic = input.plane(0);
    const int rows = mosaic.rows();
    const int cols = mosaic.cols();
    Tobrik::matrix<std::uint16_t>& balanced = output.plane(0);
    const auto outputRow = [&](int y) { return balanced.rowAddress(y + m_overscan) + m_overscan; };

    frame.parallel.stripes(
        rows,
        [&](const Stripe& stripe) {
            for (int y = stripe.start; y < stripe.end(); ++y) {
                const auto& cell = m_cellGains[static_cast<std::size_t>(y & 1)];
                const RowGains gains{fixedPoint(cell[0]), fixedPoint(cell[1]), m_blackLevel, (1 << m_bitDepth) - 1};
                const auto balance = gains.fitNarrowLanes() ? balanceNarrow : balanceWide;
                balance(mosaic.rowAddress(y), outputRow(y), cols, gains);
                mirrorEnds(outputRow(y), cols, m_overscan);
            }
        },
        2);

    const std::size_t rowBytes = static_cast<std::size_t>(balanced.cols()) * sizeof(std::uint16_t);
    for (int k = 1; k <= m_overscan; ++k) {
        std::memcpy(balanced.rowAddress(m_overscan - k), balanced.rowAddress(m_overscan + k), rowBytes);
        std::memcpy(balanced.rowAddress(m_overscan + rows - 1 + k), balanced.rowAddress(m_overscan + rows - 1 - k),
                    rowBytes);
    }
    for (int plane = 1; plane < output.planeCount(); ++plane)
        matcopy(output.plane(plane), balanced);
}

}

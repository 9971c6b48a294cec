/*
 * Multiplies each sample of a colour mosaic by the gain of its colour and can widen the image by a
 * mirrored border. A changed gain or pattern raises a flag; prepare() then fills a 2 x 2 table of
 * gains, which the CPU rows and the GPU pass both use. compute() only reads that table, so its
 * stripes can share it, but prepare() has to come first.
 */
#include "nodes/color/balance/BayerColorBalance.h"

#include "nodes/shared/MosaicRows.h"

#include <utility>

namespace Kova
{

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
    const std::string pattern = upperCase(text);
    // exchange() stores the new pattern and returns the old one, so the result is true only for a
    // real change, in which letter case does not count.
    return std::exchange(m_pattern, pattern) != pattern;
}

void BayerColorBalance::deriveCellGains()
{
    int found[3] = {};
    for (std::size_t cell = 0; cell < 4; ++cell) {
        // A pattern that is too short yields a blank, which is no colour and throws below. GRBG
        // fills the table with green and red in the first row, blue and green in the second.
        const char letter = cell < m_pattern.size() ? m_pattern[cell] : ' ';
        const std::size_t color = std::string_view("RGB").find(letter);
        if (color == std::string_view::npos)
            throw ErrorValue("invalid bayer pattern '%s' (color specifier '%c' is not allowed, must bei R,G or B",
                             m_pattern, letter);
        ++found[color];
        m_cellGains[cell / 2][cell % 2] = color == 0 ? m_red : color == 1 ? m_green : m_blue;
    }
    // RGGB counts 1, 2, 1 and passes, while RGBB has valid letters but fails with 1, 1, 2.
    if (found[0] != 1 || found[1] != 2 || found[2] != 1)
        throw ErrorValue("invalid bayer pattern '%s' (incorrect color counts)", m_pattern);
    // Cleared last, so that a rejected pattern is examined again at the next prepare().
    m_gainsAreStale = false;
}

void BayerColorBalance::prepare(Frame& frame, const ImageShape& input)
{
    if (m_gainsAreStale)
        deriveCellGains();
    // The GPU clips to no bit depth.
    if (!frame.node.usesGpu() && (m_bitDepth < 1 || m_bitDepth > 16))
        throw ErrorValue("unsupported bit depth %d", m_bitDepth);
    checkOverscan(m_overscan, input.rows, input.cols);
}

ImageShape BayerColorBalance::outputShape(const ImageShape& input) const
{
    // An overscan of 8 turns 1080 rows and 1920 columns into 1096 and 1936.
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
                // The row number counts from the top of the image, not of the stripe, so the
                // pattern continues across stripes.
                const auto& cell = m_cellGains[static_cast<std::size_t>(y & 1)];
                balanceRow(mosaic.rowAddress(y), outputRow(y), cols, {cell[0], cell[1], m_blackLevel, m_bitDepth});
                mirrorEnds(outputRow(y), cols, m_overscan);
            }
        },
        2);

    // These borders mirror finished rows, so the stripes have to be done; the copies follow so
    // that the other planes get the border too.
    mirrorTopAndBottom(balanced, m_overscan);
    for (int plane = 1; plane < output.planeCount(); ++plane)
        matcopy(output.plane(plane), balanced);
}

GpuPasses BayerColorBalance::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    GpuPass pass = mosaicPass("void main() { gl_FragColor = vec4(vec3(balanced(fetch(site()).r, site())), 1.0); }",
                              m_cellGains, m_blackLevel, m_overscan);
    // A colour texture has alpha.
    if (m_outputChannels)
        pass.planes(m_outputChannels == 1 ? 1 : 4);
    return {pass};
}

}

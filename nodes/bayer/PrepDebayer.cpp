/*
 * Expands a mosaic of codes, takes out cross-talk, balances the colours, compresses the result and
 * frames it with mirrored margins. Some parameters mark the cross-talk tables as stale, and
 * prepare has to rebuild them before compute or gpuPasses reads them. compute hands stripes of
 * rows to processStripe, then mirrors top and bottom; gpuPasses builds a shader for the same
 * steps.
 */
#include "nodes/bayer/PrepDebayer.h"

#include "nodes/bayer/BoundedInt.h"
#include "nodes/bayer/XtcCorrection.h"
#include "nodes/bayer/XtcShader.h"
#include "nodes/shared/MosaicPass.h"
#include "nodes/shared/MosaicRows.h"
#include "nodes/shared/QLutCurve.h"

#include <utility>

namespace Kova
{
namespace
{

constexpr const char* presets[] = {"OrvelDefault", "free", "off"};

}

const ParameterTable<PrepDebayer>& PrepDebayer::parameters()
{
    using Self = PrepDebayer;
    using Row = Parameter<Self>;
    // dataOffset marks the tables as stale because the index table is built from it. Gains,
    // overscan and bit depth enter only later steps and mark nothing.
    static const ParameterTable<Self> table{
        Row("bayerPattern", &Self::setPattern, "GRBG").allowed({"RGGB", "BGGR", "GBRG", "GRBG"}),
        boundedInt("bitDepth", &Self::m_bitDepth, 1, 32, "16"),
        Row("dataOffset", &Self::m_dataOffset, "256").marks(&Self::m_lutsAreStale),
        boundedInt("overscan", &Self::m_overscan, 0, std::numeric_limits<int>::max(), "8"),
        {"setColorBalanceBlue", &Self::m_blue, "1.000000"},
        {"setColorBalanceGreen", &Self::m_green, "1.000000"},
        {"setColorBalanceRed", &Self::m_red, "1.000000"},
        {"xtcInterpolation", "xtcInterpolation", &Self::m_tetrahedral, Choices{{{"trilinear", 0}, {"tetrahedral", 1}}},
         "trilinear"},
        Row("xtcLutFile", &Self::m_lutFile, "").marks(&Self::m_lutsAreStale),
        Row::published("xtcMaxValue", ValueType::Int, "0"),
        Row("xtcPreset", &Self::setPreset, "OrvelDefault")
            .allowed({std::begin(presets), std::end(presets)})
            .marks(&Self::m_lutsAreStale),
    };
    return table;
}

// Blanks around the text are refused before m_pattern is touched. The result tells whether the
// type changed, so naming the current type again returns false.
bool PrepDebayer::setPattern(const std::string& text)
{
    const BayerPattern::Type before = m_pattern.type();
    if (trimmed(text) != text || m_pattern.set(text).isError())
        throw InvalidData();
    return m_pattern.type() != before;
}

bool PrepDebayer::setPreset(const std::string& preset)
{
    if (std::find(std::begin(presets), std::end(presets), preset) == std::end(presets))
        throw InvalidData();
    // The exchange stores the new preset and yields the old one for the comparison. An unknown
    // name has thrown by now, with m_preset untouched.
    return std::exchange(m_preset, preset) != preset;
}

double PrepDebayer::gainAt(int x, int y) const
{
    const double gains[] = {m_red, m_green, m_blue};
    return gains[m_pattern.colorAt(x, y)];
}

void PrepDebayer::updateXtcLuts(const ErrorObject& node)
{
    if (!correctsCrossTalk()) {
        m_luts.clear();
        m_index = {};
        return;
    }
    node.logDebug("PrepDebayerNodeCommon calc 3d-lut: preset=%s", m_preset);
    // The tables come first, since the index is computed from them.
    m_luts = BayerXtcLuts::loadByPreset(m_preset, m_lutFile);
    node.logDebug("PrepDebayerNodeCommon calc pre-lut: offset=%d", m_dataOffset);
    m_index = XtcIndexTable(m_luts, m_dataOffset);
}

void PrepDebayer::prepare(Frame& frame, const ImageShape& input)
{
    // The flag is cleared after the update, so when loading throws, the next frame tries again.
    if (m_lutsAreStale) {
        updateXtcLuts(frame.node);
        m_lutsAreStale = false;
    }
    if (input.planes != 1)
        throw ErrorValue("PrepDebayerNode: only single channel image supported");
    // The parameter's own bounds cannot know the image size, so the overscan is checked against it
    // here.
    checkOverscan(m_overscan, input.rows, input.cols);
}

// Keeps three expanded rows in a ring, where row y has slot y % 3. With a stripe that starts at
// 64, rows 63, 64 and 65 fill slots 0, 1 and 2, and row 66 then replaces row 63, which is no
// longer needed.
void PrepDebayer::processStripe(const Mosaic& codes, Mosaic& framed, const Stripe& stripe, const Frame& frame) const
{
    const int width = codes.cols();
    Mosaic ring(3, width, frame.alignment, frame.allocator);
    const auto linear = [&](int y) { return ring.rowAddress(y % 3); };
    const auto expand = [&](int y) {
        if (y >= 0 && y < codes.rows())
            compandOctaves(codes.rowAddress(y), linear(y), width, QLutDirection::Expand);
    };
    const XtcCorrection correction{m_luts, m_index, m_tetrahedral};

    // The row above may belong to another stripe, so it is expanded again here, without being
    // corrected. That does not alter the result, because correction reads no neighbour that is
    // itself corrected.
    expand(stripe.start - 1);
    expand(stripe.start);
    for (int y = stripe.start; y < stripe.end(); ++y) {
        expand(y + 1);
        // touchesRow also keeps linear(y - 1) from being evaluated for row 0, where the slot would
        // be negative.
        if (correctsCrossTalk() && XtcCorrection::touchesRow(y, codes.rows()))
            correction.correctRow(linear(y - 1), linear(y), linear(y + 1), linear(y), width, y);
        std::uint16_t* const out = framed.rowAddress(y + m_overscan) + m_overscan;
        // Two gains suffice for a row, one for even and one for odd columns. bitDepth may be up to
        // 32, but samples have 16 bits, hence the cap.
        balanceRow(linear(y), out, width, {gainAt(0, y), gainAt(1, y), m_dataOffset, std::min(m_bitDepth, 16)});
        compandOctaves(out, out, width, QLutDirection::Compress);
        mirrorEnds(out, width, m_overscan);
    }
}

void PrepDebayer::compute(const Image& input, Image& output, Frame& frame) const
{
    frame.parallel.stripes(
        input.rows(), [&](const Stripe& stripe) { processStripe(input.plane(0), output.plane(0), stripe, frame); }, 2);
    // Waits for all stripes, since the mirrored rows may come from any of them.
    mirrorTopAndBottom(output.plane(0), m_overscan);
}

// The slope of the expansion doubles from 1 up to 64. Compression takes the steps back: 65535
// loses 32256, 15872, 7680, 3584, 1536 and 512, which leaves 4095. Not const, because addXtcTables
// may fill a cache in m_index.
GpuPasses PrepDebayer::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/)
{
    // Formulas stand for the two tables: each segment adds to the slope of the one before, or takes from it.
    constexpr const char* text = R"(
        float linearAt(ivec2 at) {
            float code = fetch(at).r;
            float value = code + max(code - 1024.0 / 65536.0, 0.0);
            for (int i = 1; i < 6; ++i)
                value += float(1 << i) * max(code - (1023.5 + 512.0 * float(i)) / 65536.0, 0.0);
            return min(value, 1.0);
        }
        float compressed(float value) {
            float code = value;
            for (int i = 0; i < 6; ++i)
                code -= max(floor((value - float(1023 << i)) / float(2 << i)), 0.0);
            return clamp(code, 0.0, 4095.0);
        }
        void main() {
            gl_FragColor = opaque(vec3(compressed(65535.0 * balanced(corrected(site()), site())) / 65535.0));
        })";
    // The main text calls corrected, so its definition goes in front; with correction off, the
    // name simply stands for linearAt.
    const std::string correction = correctsCrossTalk() ? xtcShaderText() : "#define corrected linearAt\n";
    const CellGains gains{{{gainAt(0, 0), gainAt(1, 0)}, {gainAt(0, 1), gainAt(1, 1)}}};
    GpuPass pass = mosaicPass(correction + text, gains, m_dataOffset, m_overscan);
    if (correctsCrossTalk())
        addXtcTables(pass, m_luts, m_index, m_tetrahedral);
    return {pass};
}

}

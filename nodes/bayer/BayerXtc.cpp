/*
 * Corrects a mosaic with two lookup tables and an index derived from them. Parameter changes set
 * stale flags and `prepare` rebuilds what they mark, so it has to run before `compute` or
 * `gpuPasses` uses the tables. On the CPU, rows are copied and then corrected in stripes; on the
 * GPU, a shader receives the same tables.
 */
#include "nodes/bayer/BayerXtc.h"

#include "nodes/bayer/XtcCorrection.h"
#include "nodes/bayer/XtcShader.h"

#include <cstring>
#include <utility>

namespace Kova
{

const ParameterTable<BayerXtc>& BayerXtc::parameters()
{
    using Self = BayerXtc;
    using Row = Parameter<Self>;
    static const ParameterTable<Self> table{
        Row("setImageDataOffsetValue", &Self::m_dataOffset, "256").marks(&Self::m_indexIsStale),
        Row::published("setDataMaxVal", ValueType::Int, "0"),
        Row("setPreset", &Self::m_preset, "OrvelDefault")
            .allowed({"OrvelDefault", "free"})
            .marks(&Self::m_lutsAreStale),
        Row("setXTCLut", &Self::m_lutFile, "").marks(&Self::m_lutsAreStale),
        Row(
            "setLutInterpolation",
            [](Self& self, const std::string& name) {
                const bool isTetrahedral = name == "tetrahedral";
                // Marks nothing stale, since `compute` and `gpuPasses` read the flag afresh and
                // the same tables serve both kinds of interpolation.
                return std::exchange(self.m_tetrahedral, isTetrahedral) != isTetrahedral;
            },
            "trilinear")
            .allowed({"trilinear", "tetrahedral"}),
    };
    return table;
}

void BayerXtc::prepare(Frame& /*frame*/, const ImageShape& /*input*/)
{
    if (m_lutsAreStale) {
        // The flag falls after loading has succeeded, so a file that cannot be read is tried again
        // at the next `prepare`. New tables also outdate the index, which depends on their size,
        // range and entries.
        m_luts = BayerXtcLuts::loadByPreset(m_preset, m_lutFile);
        m_lutsAreStale = false;
        m_indexIsStale = true;
    }
    if (m_indexIsStale) {
        m_index = XtcIndexTable(m_luts, m_dataOffset);
        m_indexIsStale = false;
    }
}

void BayerXtc::compute(const Image& input, Image& output, Frame& frame) const
{
    if (input.isEmpty())
        return;
    const Tobrik::matrix<std::uint16_t>& mosaic = input.plane(0);
    const std::size_t rowBytes = static_cast<std::size_t>(mosaic.cols()) * sizeof(std::uint16_t);
    const XtcCorrection correction{m_luts, m_index, m_tetrahedral};
    frame.parallel.stripes(mosaic.rows(), [&](const Stripe& stripe) {
        for (int y = stripe.start; y < stripe.end(); ++y) {
            std::uint16_t* out = output.plane(0).rowAddress(y);
            // The copy supplies the samples that the correction leaves alone. Neighbours are read
            // from the mosaic and not from `out`, so stripes do not depend on each other.
            // `touchesRow` has to exclude the first and the last row, which lack a neighbour.
            std::memcpy(out, mosaic.rowAddress(y), rowBytes);
            if (XtcCorrection::touchesRow(y, mosaic.rows()))
                correction.correctRow(mosaic.rowAddress(y - 1), mosaic.rowAddress(y), mosaic.rowAddress(y + 1), out,
                                      mosaic.cols(), y);
        }
    });
}

GpuPasses BayerXtc::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/)
{
    constexpr const char* text = R"(
        float linearAt(ivec2 at) { return fetch(at).r; }
        void main() { gl_FragColor = vec4(vec3(corrected(position())), 1.0); })";
    GpuPass pass(xtcShaderText() + text);
    addXtcTables(pass, m_luts, m_index, m_tetrahedral);
    return {pass};
}

}

/*
 * Interpolates a mosaic linearly in one OpenGL pass. The parameter table routes messages to
 * setPattern and to stored members, prepare lets the current method check the stored render mode,
 * and gpuPasses hands the shader the position of red in the cell, so the pattern can change
 * without another shader text.
 */
#include "nodes/debayer/GpuDebayering.h"

namespace Kova
{
namespace
{

// Modulo 2, adding red equals subtracting it: with red at column 1, row 0, the site (1, 0) gives
// (0, 0). Equal parts mean a red or blue site. Rows with blue are computed as if blue were red,
// then swapped.
constexpr const char* linearText = R"(
float around(int dx, int dy) {
    return fetch(position() - ivec2(dx, dy)).r + fetch(position() + ivec2(dx, dy)).r;
}

void main() {
    ivec2 fromRed = (position() + red) % 2;
    float site = pixel().r;
    vec3 color = fromRed.x == fromRed.y
        ? vec3(site, (around(1, 0) + around(0, 1)) / 4.0, (around(1, 1) + around(1, -1)) / 4.0)
        : vec3(around(1, 0) / 2.0, site, around(0, 1) / 2.0);
    gl_FragColor = vec4(fromRed.y == 0 ? color : color.bgr, 1.0);
})";

/// The CPU half gets every message too. These it alone loads and logs.
std::vector<Parameter<GpuDebayering>> leftToTheTwin()
{
    std::vector<Parameter<GpuDebayering>> rows;
    for (const char* name : {"SaturationCorrection", "DeSaturationGain", "DeSaturationOffset", "borderhandling",
                             "XTalkCorrect", "LUTFile", "PreLUTMatrix", "PostLUTMatrix"})
        rows.emplace_back(name, [](GpuDebayering&, const boost::any&) { return false; });
    return rows;
}

}

const ParameterTable<GpuDebayering>& GpuDebayering::parameters()
{
    static const auto table =
        ParameterTable<GpuDebayering>{
            {"pattern", &GpuDebayering::setPattern},
            {"setGPURenderMode", &GpuDebayering::m_renderMode},
            {"threshold", &GpuDebayering::m_threshold},
        }
            .with(leftToTheTwin());
    return table;
}

bool GpuDebayering::setPattern(const std::string& text)
{
    const BayerPattern::Type before = m_pattern.type();
    const ErrorValue refusal = m_pattern.set(text);
    if (refusal.isError())
        throw ErrorValue("%s.", refusal.message());
    // True only for a new type, so sending the current pattern again returns false.
    return m_pattern.type() != before;
}

void GpuDebayering::prepare(Frame& /*frame*/, const ImageShape& /*input*/)
{
    method().checkGpu(m_renderMode);
}

GpuPasses GpuDebayering::gpuPasses(Frame& /*frame*/, const ImageShape& input) const
{
    const BayerPattern::Position red = m_pattern.red();
    return {GpuPass(linearText).uniform("red", {red.column, red.row}).size(input.cols, input.rows).planes(4)};
}

}

/*
 * Turns a colour image into a one-plane mosaic by taking, at each site, the sample of the colour
 * that the pattern puts there. prepare has to run first, since it builds the pattern that the
 * later steps read. The CPU path in row and the shader set up by gpuPasses both ask responseAt for
 * a site's gain and offset, so they share one rule.
 */
#include "nodes/bayer/Bayering.h"

namespace Kova
{

const ParameterTable<Bayering>& Bayering::parameters()
{
    static const ParameterTable<Bayering> table{
        patternParameter<Bayering>(),
        {"R-G Gain", [](Bayering& self) -> double& { return self.m_greenInRedRow.gain; }, "1.0"},
        {"R-G Offset", [](Bayering& self) -> int& { return self.m_greenInRedRow.offset; }, "0"},
        {"B-G Gain", [](Bayering& self) -> double& { return self.m_greenInBlueRow.gain; }, "1.0"},
        {"B-G Offset", [](Bayering& self) -> int& { return self.m_greenInBlueRow.offset; }, "0"},
    };
    return table;
}

void Bayering::prepare(Frame& frame, const ImageShape& input)
{
    // row picks planes by colour number, so all three must exist. Further planes pass the check.
    if (input.planes < 3)
        throw ErrorValue("input image needs at least 3 color channels , not only %d", input.planes);
    PatternOperation::prepare(frame, input);
}

Bayering::Response Bayering::responseAt(BayerPattern::Position site) const
{
    // Red and blue sites match neither comparison and get a default Response, gain 1 and offset 0,
    // which leaves them unchanged.
    if (site == pattern().greenInRedRow())
        return m_greenInRedRow;
    return site == pattern().greenInBlueRow() ? m_greenInBlueRow : Response();
}

void Bayering::row(ConstRows in, Rows out, int width, int y) const
{
    std::uint16_t* const mosaic = out[0];
    // The pattern repeats every two columns, so plane and response are looked up twice per row
    // instead of once per sample.
    for (int column = 0; column < 2; ++column) {
        const std::uint16_t* const plane = in[pattern().colorAt(column, y)];
        const Response response = responseAt({column, y & 1});
        if (response.gain == 1.0 && response.offset == 0)
            for (int x = column; x < width; x += 2)
                mosaic[x] = plane[x];
        else
            for (int x = column; x < width; x += 2)
                mosaic[x] = toSample(plane[x] * response.gain + response.offset + 0.5);
    }
}

GpuPasses Bayering::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    constexpr const char* text = R"(
        void main() {
            int site = 2 * (position().y % 2) + position().x % 2;
            gl_FragColor = vec4(vec3(pixel()[colors[site]] * gains[site] + offsets[site]), 1.0);
        })";
    std::array<double, 4> gains{};
    std::array<double, 4> offsets{};
    // Sites are numbered row by row, as in the shader: position (3, 2) gives 2 * 0 + 1 = 1, and
    // site 1 here is column 1 of row 0.
    for (int site = 0; site < 4; ++site) {
        const Response response = responseAt({site % 2, site / 2});
        gains[static_cast<std::size_t>(site)] = response.gain;
        // Offsets count 16-bit codes, while shader samples run from 0 to 1, so 256 becomes about
        // 0.0039.
        offsets[static_cast<std::size_t>(site)] = response.offset / 65535.0;
    }
    return {GpuPass(text)
                .uniform("colors", pattern().colors())
                .uniform("gains", gains)
                .uniform("offsets", offsets)
                .planes(1)};
}

}

/*
 * Gives the shader counterpart of XtcCorrection: sites whose row and column are both even or both
 * odd are corrected, except near the edges. The text reads the uniform, curve and tables that
 * addXtcTables binds under the same names.
 */
#include "nodes/bayer/XtcShader.h"

#include "nodes/bayer/XtcCorrection.h"

namespace Kova
{

std::string xtcShaderText()
{
    // Codes 10 and 13 give floor(11.5 + 0.6) = 12, like the integer mean on the CPU. Adding 0.6
    // instead of 0.5 keeps a half that floats put slightly too low from being rounded down.
    return R"(
float linearAt(ivec2 at);

// In whole codes, halves rounded up.
float meanAround(ivec2 at, ivec2 offset) {
    return floor((linearAt(at - offset) + linearAt(at + offset)) * (65535.0 * 0.5) + 0.6) / 65535.0;
}

float corrected(ivec2 at) {
    float centre = linearAt(at);
    ivec2 toEdge = min(at, inputSize - 1 - at);
    if (at.x % 2 != at.y % 2 || min(toEdge.x, toEdge.y) < border)
        return centre;
    vec3 place = placeOf(vec3(meanAround(at, ivec2(1, 0)), centre, meanAround(at, ivec2(0, 1))));
    return clamp(at.y % 2 == 0 ? centre - firstTable(place) : centre + secondTable(place.zyx), 0.0, 1.0);
}
)";
}

void addXtcTables(GpuPass& pass, const BayerXtcLuts& luts, XtcIndexTable& index, bool isTetrahedral)
{
    const int size = luts.first.size();
    // Filled on first use and kept in the index. Cell 4 with fraction 0.5 in a table of 17
    // vertices becomes 4.5 / 16 = 0.28125.
    if (index.places.empty())
        for (std::size_t sample = 0; sample < index.cell.size(); ++sample)
            index.places.push_back(static_cast<float>((index.cell[sample] + index.fraction[sample]) / (size - 1)));
    pass.uniform("border", XtcCorrection::border)
        .halfCurve("placeOf", index.places.data())
        .cube("firstTable", luts.first.vertices(), size, isTetrahedral)
        .cube("secondTable", luts.second.vertices(), size, isTetrahedral);
}

}

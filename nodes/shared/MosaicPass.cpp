/*
 * Builds a shader pass from the caller's text, preceded by functions that mirror positions at the
 * image edges and apply the gain of each site.
 */
#include "nodes/shared/MosaicPass.h"

#include <cmath>

namespace Kova
{

GpuPass mosaicPass(const std::string& text, const CellGains& gains, int blackLevel, int overscan)
{
    // With 10 columns and overscan 2, output column 13 shows 9 - |9 - 11| = 7.
    constexpr const char* functions = R"(
ivec2 site()
{
    ivec2 last = inputSize - 1;
    return last - abs(last - abs(position() - overscan));
}
float balanced(float value, ivec2 at)
{
    return clamp((value - black) * cellGains[(at.y & 1) * 2 + (at.x & 1)] + black, 0.0, 1.0);
}
)";
    // A gain of 0 leaves the site at the black level.
    const auto gain = [&](std::size_t y, std::size_t x) { return std::isnan(gains[y][x]) ? 0.0 : gains[y][x]; };
    return GpuPass(functions + text)
        .uniform("cellGains", {gain(0, 0), gain(0, 1), gain(1, 0), gain(1, 1)})
        .uniform("black", blackLevel / 65535.0)
        .uniform("overscan", overscan);
}

}

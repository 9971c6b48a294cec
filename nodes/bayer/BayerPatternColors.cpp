/*
 * Spreads a mosaic over three colour planes by masking, per row on the CPU and per pixel on the
 * GPU, both driven by the same pattern.
 */
#include "nodes/bayer/BayerPatternColors.h"

namespace Kova
{

const ParameterTable<BayerPatternColors>& BayerPatternColors::parameters()
{
    using Self = BayerPatternColors;
    static const ParameterTable<Self> table{
        Parameter<Self>("pattern", &Self::setPattern, "grbg").allowed(BayerPattern::names()),
    };
    return table;
}

bool BayerPatternColors::setPattern(const std::string& text)
{
    if (text == m_pattern.text())
        return false;
    m_pattern.set(text).throwIfError();
    return true;
}

void BayerPatternColors::row(ConstRows in, Rows out, int width, int y) const
{
    const std::uint16_t* const mosaic = in[0];
    for (int color = 0; color < 3; ++color) {
        // A row holds one colour at even and one at odd columns, so two masks serve all of it.
        // With colours 1 and 0, the samples 10 20 30 40 put 10 0 30 0 into plane 1 and 0 20 0 40
        // into plane 0.
        const std::uint16_t evenMask = m_pattern.colorAt(0, y) == color ? 0xffff : 0;
        const std::uint16_t oddMask = m_pattern.colorAt(1, y) == color ? 0xffff : 0;
        std::uint16_t* const plane = out[color];
        for (int x = 0; x < width; ++x)
            plane[x] = mosaic[x] & (x & 1 ? oddMask : evenMask);
    }
}

GpuPasses BayerPatternColors::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    constexpr const char* text = R"(
        void main() {
            ivec2 inCell = position() % 2;
            vec3 isOwn = vec3(equal(ivec3(0, 1, 2), ivec3(colors[2 * inCell.y + inCell.x])));
            gl_FragColor = pixel().rrra * vec4(isOwn, 1.0);
        })";
    return {GpuPass(text).uniform("colors", m_pattern.colors()).planes(4)};
}

}

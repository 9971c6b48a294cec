/*
 * Scales red, green and blue by a factor each around a black level that stays fixed. The sample
 * loop and the shader pass take their factors as arguments, and Brightness calls them too, so a
 * change to either reaches both nodes.
 */
#include "nodes/color/balance/ColorBalance.h"

#include "foundation/TargetClones.h"

namespace Kova
{

KOVARAW_CLONES
void multiplySamples(const std::uint16_t* in, std::uint16_t* out, int width, double factor, double blackLevel)
{
    // With black at 256 and a factor of 2, sample 1000 becomes 744 * 2 + 256 = 1744.
    for (int x = 0; x < width; ++x)
        out[x] = toSample((in[x] - blackLevel) * factor + blackLevel + 0.5);
}

GpuPass multiplyingPass(const std::array<double, 3>& factors, int blackLevel)
{
    return GpuPass("void main() { gl_FragColor = opaque((pixel().rgb - black) * factors + black); }")
        .uniform("factors", factors)
        .uniform("black", blackLevel / 65535.0);
}

const ParameterTable<ColorBalance>& ColorBalance::parameters()
{
    using Self = ColorBalance;
    // C++ has no member pointer to an array element, so lambdas reach the factors.
    static const ParameterTable<Self> table{
        {"red", "setColorBalanceRed", [](Self& s) -> double& { return s.m_factors[0]; }, "1.0"},
        {"green", "setColorBalanceGreen", [](Self& s) -> double& { return s.m_factors[1]; }, "1.0"},
        {"blue", "setColorBalanceBlue", [](Self& s) -> double& { return s.m_factors[2]; }, "1.0"},
        {"setImageDataOffsetValue", &Self::m_blackLevel, "0"},
    };
    return table;
}

void ColorBalance::row(ConstRows in, Rows out, int width, int /*y*/) const
{
    // An alpha plane is not touched here, and a single plane is scaled by the factor for red.
    for (int plane = 0; plane < std::min(in.planes(), 3); ++plane)
        multiplySamples(in[plane], out[plane], width, m_factors[static_cast<std::size_t>(plane)], m_blackLevel);
}

GpuPasses ColorBalance::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    return {multiplyingPass(m_factors, m_blackLevel)};
}

}

/*
 * Replaces red, green and blue by one weighted sum of the three. prepare notes whether the input
 * is already grey and rejects what can't be converted. The CPU rows and the shader both take their
 * weights from effectiveWeights, so they normalise alike.
 */
#include "nodes/color/saturation/Monochrome.h"

#include "foundation/TargetClones.h"

namespace Kova
{
namespace
{

KOVARAW_CLONES
void weighRow(const ConstRows& in, const Rows& out, int width, Rgb weights)
{
    forEachPixel(in, out, width, [=](const Rgb& pixel) {
        const double grey = ((pixel.red * weights.red + pixel.green * weights.green) + pixel.blue * weights.blue) + 0.5;
        return Rgb{grey, grey, grey};
    });
}

}

const ParameterTable<Monochrome>& Monochrome::parameters()
{
    static const ParameterTable<Monochrome> table{
        {"redWeight", "setMonochromeWeightRed", &Monochrome::m_redWeight, "0.2126"},
        {"greenWeight", "setMonochromeWeightGreen", &Monochrome::m_greenWeight, "0.7152"},
        {"blueWeight", "setMonochromeWeightBlue", &Monochrome::m_blueWeight, "0.0722"},
        {"normalizeCoeffSum", "setNormalizeCoeffSum", &Monochrome::m_normalizes, "true"},
    };
    return table;
}

void Monochrome::prepare(Frame& /*frame*/, const ImageShape& input)
{
    m_inputIsGrey = input.planes == 1;
    // Leaves before the checks below, so a one-plane image passes whatever the weights are.
    if (m_inputIsGrey)
        return;
    if (input.planes < 3)
        throw ErrorValue("can't make a %d channel image monochrome", input.planes);
    if (m_normalizes && weightSum() == 0.0)
        throw ErrorValue("monochrome weights sum to 0");
}

Rgb Monochrome::effectiveWeights() const
{
    // Weights of 1, 1 and 2 become 0.25, 0.25 and 0.5, so a grey pixel keeps its value;
    // unnormalised they would make it four times as bright. The division relies on prepare having
    // refused a sum of 0.
    const double divisor = m_normalizes ? weightSum() : 1.0;
    return {m_redWeight / divisor, m_greenWeight / divisor, m_blueWeight / divisor};
}

void Monochrome::row(ConstRows in, Rows out, int width, int /*y*/) const
{
    weighRow(in, out, width, effectiveWeights());
}

GpuPasses Monochrome::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    // Grey input gets an empty list of passes. The flag is the one that prepare set for the
    // current input.
    if (m_inputIsGrey)
        return {};
    const Rgb weights = effectiveWeights();
    return {GpuPass("void main() { gl_FragColor = opaque(vec3(dot(pixel().rgb, weights))); }")
                .uniform("weights", {weights.red, weights.green, weights.blue})};
}

}

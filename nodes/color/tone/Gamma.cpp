/*
 * Raises colour samples to a power. The CPU path reads a table that `prepare` must have filled,
 * while the GPU variant computes the power for each pixel.
 */
#include "nodes/color/tone/Gamma.h"

#include "nodes/shared/FrameLog.h"
#include "nodes/shared/SampleTable.h"

#include <cmath>

namespace Kova
{

const ParameterTable<Gamma>& Gamma::parameters()
{
    static const ParameterTable<Gamma> table{
        Parameter<Gamma>("gamma", "setGamma", &Gamma::m_gamma, "1.0").marks(&Gamma::m_tableIsStale)};
    return table;
}

// An identity leaves the flag set, so the table is still built once gamma differs from 1. With
// gamma 2, entry 32768 becomes 16384.
void Gamma::prepare(Frame& /*frame*/, const ImageShape& /*input*/)
{
    if (!m_tableIsStale || isIdentity())
        return;
    m_table.resize(lutEntries);
    fillEntries(m_table.data(), [&](int i) { return std::pow(i / 65535.0, m_gamma) * 65535.0; });
    m_tableIsStale = false;
}

void Gamma::compute(const Image& input, Image& output, Frame& frame) const
{
    logFrame(frame, "GammaCpuNode processing %dx%dx%d, gamma %f", shapeOf(input), m_gamma);
    ImageOperation::compute(input, output, frame);
}

void Gamma::row(ConstRows in, Rows out, int width, int /*y*/) const
{
    // Planes after the third, such as alpha, are left out.
    lookUpRows(in, out, std::min(in.planes(), 3), width, m_table.data());
}

GpuPasses GammaGpu::gpuPasses(Frame& frame, const ImageShape& input) const
{
    logDrawing(frame, "GammaCpuNode processing %dx%d, gamma %f", input, m_gamma);
    return {GpuPass("void main() { gl_FragColor = pow(pixel(), vec4(gamma)); }").uniform("gamma", m_gamma)};
}

}

/*
 * Scales samples around the black level by one factor, with the sample loop and the shader pass
 * that ColorBalance also uses. compute() only logs the frame and leaves the rest to the base
 * class.
 */
#include "nodes/color/balance/Brightness.h"

#include "nodes/color/balance/ColorBalance.h"
#include "nodes/shared/FrameLog.h"

namespace Kova
{

const ParameterTable<Brightness>& Brightness::parameters()
{
    static const ParameterTable<Brightness> table{
        {"brightness", "setBrightness", &Brightness::m_factor, "1.0"},
        {"setImageDataOffsetValue", &Brightness::m_blackLevel, "0"},
    };
    return table;
}

void Brightness::compute(const Image& input, Image& output, Frame& frame) const
{
    logFrame(frame, "BrightnessCpuNode processing %dx%dx%d brightness %f", shapeOf(input), m_factor);
    ImageOperation::compute(input, output, frame);
}

void Brightness::row(ConstRows in, Rows out, int width, int /*y*/) const
{
    for (int plane = 0; plane < in.planes(); ++plane)
        multiplySamples(in[plane], out[plane], width, m_factor, m_blackLevel);
}

GpuPasses Brightness::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    // With a factor of 1 the formula (x - black) * 1 + black gives x back, so no pass is needed.
    if (m_factor == 1.0)
        return {};
    return {multiplyingPass({m_factor, m_factor, m_factor}, m_blackLevel)};
}

}

/*
 * Multiplies each pixel by a colour matrix around the black level, with the parameters of the
 * matrix appended to the node's own. compute logs and hands over to the base class, while
 * gpuPasses logs and returns a single pass.
 */
#include "nodes/color/matrix/ColorMatrix.h"

#include "nodes/shared/FrameLog.h"

namespace Kova
{

const ParameterTable<ColorMatrix>& ColorMatrix::parameters()
{
    static const ParameterTable<ColorMatrix> table =
        ParameterTable<ColorMatrix>{
            {"setImageDataOffsetValue", &ColorMatrix::m_blackLevel, "0"},
            {"underscan", &ColorMatrix::m_underscan, "0"},
        }
            .with(matrixParameters<ColorMatrix>(&ColorMatrix::m_matrix));
    return table;
}

void ColorMatrix::compute(const Image& input, Image& output, Frame& frame) const
{
    logFrame(frame, "ColorMatrixCpuNode processing %dx%dx%d  data offset %d", uncutShape(input), m_blackLevel);
    ImageOperation::compute(input, output, frame);
}

GpuPasses ColorMatrix::gpuPasses(Frame& frame, const ImageShape& input) const
{
    logDrawing(frame, "ColorMatrixGpuNode processing %dx%d", input);
    return {productPass()};
}

// SaturationMatrix::gpuPasses returns this pass too, so a change here reaches both nodes. Black is
// taken off before the product and put back after it, so the matrix does not move black itself.
GpuPass ColorMatrix::productPass() const
{
    return matrixPass("void main() { gl_FragColor = opaque(product(pixel().rgb - black) + black); }");
}

}

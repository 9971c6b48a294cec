/*
 * Builds a change of saturation into a colour matrix, so that the GPU pass of ColorMatrix can be
 * used as it is. The table fills m_base, the saturation and the weights; prepare combines them
 * into m_matrix, which isIdentity and productPass read, so it must run after each change.
 */
#include "nodes/color/matrix/SaturationMatrix.h"

#include "nodes/shared/FrameLog.h"

namespace Kova
{

const ParameterTable<SaturationMatrix>& SaturationMatrix::parameters()
{
    using Self = SaturationMatrix;
    static const ParameterTable<Self> table =
        ParameterTable<Self>{
            {"setImageDataOffsetValue", &Self::m_blackLevel, "0"},
            {"setSaturationFactor", &Self::m_saturation, "1.0"},
            {"setSaturationRed", &Self::m_redWeight, "0.2126"},
            {"setSaturationGreen", &Self::m_greenWeight, "0.7152"},
            {"setSaturationBlue", &Self::m_blueWeight, "0.0722"},
        }
            .with(matrixParameters<Self>(&Self::m_base));
    return table;
}

void SaturationMatrix::prepare(Frame& /*frame*/, const ImageShape& /*input*/)
{
    const double greyShare = 1.0 - m_saturation;
    // With an identity base, a red weight of 0.2126 and a saturation of 0.5, the red column gets
    // 0.2126 * 0.25 = 0.05315 in each row, plus 0.5 in the red row. A saturation of 1 gives back
    // m_base, and 0 makes the three rows equal.
    for (std::size_t col = 0; col < 3; ++col) {
        // What this input colour adds to the grey value of the base matrix's result.
        const double grey =
            (m_base[0][col] * m_redWeight + m_base[1][col] * m_greenWeight) + m_base[2][col] * m_blueWeight;
        // The share enters squared: at half saturation a grey of 1 becomes 0.75.
        for (std::size_t row = 0; row < 3; ++row)
            m_matrix[row][col] = (grey * greyShare) * greyShare + m_base[row][col] * m_saturation;
    }
}

void SaturationMatrix::compute(const Image& input, Image& output, Frame& frame) const
{
    logFrame(frame, "SaturationColorMatrixCpuNode processing %dx%dx%d  data offset %d", shapeOf(input), m_blackLevel);
    ImageOperation::compute(input, output, frame);
}

GpuPasses SaturationMatrix::gpuPasses(Frame& frame, const ImageShape& input) const
{
    logDrawing(frame, "SaturationColorMatrixGpuNode processing %dx%d", input);
    return {productPass()};
}

}

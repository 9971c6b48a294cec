#include "nodes/shared/MatrixOperation.h"

#include "foundation/TargetClones.h"
#include "nodes/shared/PixelBlocks.h"

namespace Kova
{
namespace
{

KOVARAW_CLONES
void multiplyRow(const ConstRows& in, const Rows& out, int width, const ColorMatrix3& matrix, double blackLevel)
{
    const MatrixProduct product(matrix);
    const double rounding = blackLevel + 0.5;
    forEachPixel(in, out, width, [=](const Rgb& pixel) {
        const Rgb c = product({pixel.red - blackLevel, pixel.green - blackLevel, pixel.blue - blackLevel});
        return Rgb{c.red + rounding, c.green + rounding, c.blue + rounding};
    });
}

}

void MatrixOperation::prepare(Frame& /*frame*/, const ImageShape& input)
{
    if (m_underscan < 0 || (m_underscan > 0 && m_underscan >= (std::min(input.rows, input.cols) + 1) / 2))
        throw ErrorValue("underscan %d does not fit an image of size %ldx%ld", m_underscan, input.cols, input.rows);
}

Tobrik::AOI MatrixOperation::area(const ImageShape& input) const
{
    return {m_underscan, input.rows - 2 * m_underscan, m_underscan, input.cols - 2 * m_underscan};
}

ImageShape MatrixOperation::uncutShape(const Image& cut) const
{
    return {cut.planeCount(), cut.rows() + 2 * m_underscan, cut.cols() + 2 * m_underscan};
}

void MatrixOperation::row(ConstRows in, Rows out, int width, int /*y*/) const
{
    multiplyRow(in, out, width, m_matrix, m_blackLevel);
}

GpuPass MatrixOperation::matrixPass(std::string text) const
{
    ColorMatrix3 rounded = m_matrix;
    for (auto& row : rounded)
        for (double& element : row)
            element = leadingDouble(formatString("%g", element));
    return GpuPass(std::move(text)).matrix("product", rounded).uniform("black", m_blackLevel / 65535.0);
}

}

#include "nodes/shared/MatrixOperation.h"

#include "foundation/TargetClones.h"
#include "foundation/memory/ReadAhead.h"
#include "nodes/shared/PixelBlocks.h"

#include <cmath>

namespace Kova
{
namespace
{

/// Whether no result can leave the range of an int.
bool isModerate(const ColorMatrix3& matrix, int blackLevel)
{
    for (const auto& row : matrix)
        for (const double element : row)
            if (!(std::abs(element) <= 1000.0))
                return false;
    return blackLevel >= -65535 && blackLevel <= 65535;
}

/// Does in integers what needs no fractions, which takes half as many instructions.
KOVARAW_CLONES
void multiplyModerateRow(const ConstRows& in, const Rows& out, int width, const ColorMatrix3& matrix, int blackLevel)
{
    const MatrixProduct product(matrix);
    const double rounding = blackLevel + 0.5;
    const auto signal = [=](int sample) { return static_cast<double>(sample - blackLevel); };
    const auto sample = [=](double value) {
        return static_cast<std::uint16_t>(std::min(std::max(static_cast<int>(value + rounding), 0), 65535));
    };
    const std::uint16_t* const from[] = {in[0], in[1], in[2]};
    std::uint16_t* const to[] = {out[0], out[1], out[2]};
    const auto multiply = [&](std::ptrdiff_t x) {
        const Rgb c = product({signal(from[0][x]), signal(from[1][x]), signal(from[2][x])});
        to[0][x] = sample(c.red);
        to[1][x] = sample(c.green);
        to[2][x] = sample(c.blue);
    };
    forEachColumn(width, multiply, from[0], from[1], from[2]);
}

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
    if (isModerate(m_matrix, m_blackLevel))
        multiplyModerateRow(in, out, width, m_matrix, m_blackLevel);
    else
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

/*
 * Applies a colour matrix around a black level, row by row on the CPU or as a pass on the GPU, and
 * works out the area left by the cut border. Each row goes through integer blocks where matrix and
 * black level are small enough, or else through floating point. prepare has to accept the
 * underscan before area can give a sensible rectangle.
 */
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
    // A sample less the black level is at most 131070 in size, so a result stays within 3 * 1000 *
    // 131070 + 65536, about 393 million. The negated comparison also turns NaN away.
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
    // Puts the black level back and rounds, as the conversion to int cuts off the fraction. With
    // black 100 and a plain gain of 1.5, 300 becomes 200 * 1.5 + 100.5 = 400.5, thus 400.
    const double rounding = blackLevel + 0.5;
    // Through blocks of ints, numbers are converted as they are loaded and stored, without shuffling registers.
    constexpr int blockSize = 128;
    alignas(cacheLineSize) int block[3][blockSize];
    const std::uint16_t* const from[] = {in[0], in[1], in[2]};
    std::uint16_t* const to[] = {out[0], out[1], out[2]};
    const auto multiply = [&](std::ptrdiff_t start, int count) {
        // All three planes are loaded before any is stored, as each result needs all three
        // samples. So `out` may be the same rows as `in`.
        for (int plane = 0; plane < 3; ++plane) {
            readAhead(from[plane] + start, count);
            for (int x = 0; x < count; ++x)
                block[plane][x] = from[plane][start + x] - blackLevel;
        }
        for (int x = 0; x < count; ++x) {
            const Rgb c = product({double(block[0][x]), double(block[1][x]), double(block[2][x])});
            block[0][x] = static_cast<int>(c.red + rounding);
            block[1][x] = static_cast<int>(c.green + rounding);
            block[2][x] = static_cast<int>(c.blue + rounding);
        }
        // Clamping has to come before the narrowing, which would turn 65536 into 0.
        for (int plane = 0; plane < 3; ++plane)
            for (int x = 0; x < count; ++x)
                to[plane][start + x] = static_cast<std::uint16_t>(std::min(std::max(block[plane][x], 0), 65535));
    };
    int start = 0;
    for (; start + blockSize <= width; start += blockSize)
        multiply(start, blockSize);
    // The rest may be empty: 300 pixels make two blocks and 44 more, 256 make two and none.
    multiply(start, width - start);
}

// Subtracts and multiplies in double throughout, so a huge element or a far black level can't
// overflow an int here. The half is added for the conversion to samples, which is left to
// forEachPixel.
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
    // At least one row and column must remain: 5 rows allow an underscan of 2, 4 rows only 1. Zero
    // passes for any size.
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
    // Rounds a copy through text, so 1.23456789 becomes 1.23457 here while row keeps using the
    // full element.
    ColorMatrix3 rounded = m_matrix;
    for (auto& row : rounded)
        for (double& element : row)
            element = leadingDouble(formatString("%g", element));
    return GpuPass(std::move(text)).matrix("product", rounded).uniform("black", m_blackLevel / 65535.0);
}

}

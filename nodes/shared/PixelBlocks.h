#pragma once

#include "graph/node/ImageOperation.h"
#include "nodes/shared/MatrixParameters.h"

namespace Kova
{

struct Rgb
{
    double red;
    double green;
    double blue;
};

/// A matrix times a colour, with the elements where the compiler keeps them in registers.
class MatrixProduct
{
public:
    explicit MatrixProduct(const ColorMatrix3& m)
        : m00(m[0][0]), m01(m[0][1]), m02(m[0][2]), m10(m[1][0]), m11(m[1][1]), m12(m[1][2]), m20(m[2][0]),
          m21(m[2][1]), m22(m[2][2])
    {}
    Rgb operator()(const Rgb& c) const
    {
        return {(c.green * m01 + c.red * m00) + c.blue * m02, (c.green * m11 + c.red * m10) + c.blue * m12,
                (c.green * m21 + c.red * m20) + c.blue * m22};
    }

private:
    double m00, m01, m02, m10, m11, m12, m20, m21, m22;
};

/// Computes a colour from the first three planes, pixel by pixel, and hands the results on in blocks of one plane:
/// `store(plane, start, values, count)`. Through the blocks the compiler works on several pixels at once even where
/// input and output are the same memory.
template <class Pixel, class Store>
[[gnu::always_inline]] inline void forEachPixel(const ConstRows& in, int width, const Pixel& pixel, const Store& store)
{
    constexpr int blockSize = 256;
    double results[3][blockSize];
    for (int start = 0; start < width; start += blockSize) {
        const int count = std::min(blockSize, width - start);
        const std::uint16_t* const red = in[0] + start;
        const std::uint16_t* const green = in[1] + start;
        const std::uint16_t* const blue = in[2] + start;
        for (int x = 0; x < count; ++x) {
            const Rgb result = pixel(Rgb{double(red[x]), double(green[x]), double(blue[x])});
            results[0][x] = result.red;
            results[1][x] = result.green;
            results[2][x] = result.blue;
        }
        for (int plane = 0; plane < 3; ++plane)
            store(plane, start, results[plane], count);
    }
}

/// The same for results that are samples.
template <class Pixel>
[[gnu::always_inline]] inline void forEachPixel(const ConstRows& in, const Rows& out, int width, const Pixel& pixel)
{
    const auto bounded = [&](const Rgb& color) {
        const Rgb result = pixel(color);
        return Rgb{clampToSampleRange(result.red), clampToSampleRange(result.green), clampToSampleRange(result.blue)};
    };
    forEachPixel(in, width, bounded, [&](int plane, int start, const double* values, int count) {
        std::uint16_t* const samples = out[plane] + start;
        for (int x = 0; x < count; ++x)
            samples[x] = static_cast<std::uint16_t>(static_cast<std::int32_t>(values[x]));
    });
}

}

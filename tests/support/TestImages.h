#pragma once

#include "Portabel/CordalIP/img.h"

#include <cstdint>
#include <functional>
#include <vector>

#include <zlib.h>

namespace Kova::test
{

/// An image whose samples are given by a formula.
inline Image makeImage(int planes, int rows, int cols, const std::function<int(int plane, int y, int x)>& formula)
{
    Image image(planes, rows, cols, {}, Memory::StandardMemAllocator());
    for (int plane = 0; plane < planes; ++plane)
        for (int y = 0; y < rows; ++y)
            for (int x = 0; x < cols; ++x)
                image.plane(plane).rowAddress(y)[x] = static_cast<std::uint16_t>(formula(plane, y, x));
    return image;
}

/// The mosaic of 12-bit codes that all reference figures start from.
inline int referenceCode(int y, int x)
{
    return (7 * x * x + 13 * y * y + 5 * x * y + 1500 * ((x / 5 + y / 7) % 2) + 300) % 4096;
}

/// The picture of 16-bit planes that is made of it.
inline int referenceSample(int plane, int y, int x)
{
    return 16 * referenceCode(y + 11 * plane, x + 17 * plane) + 5 * plane;
}

/// The same noise on every machine.
inline Image noiseImage(int planes, int rows, int cols, std::uint32_t seed = 1)
{
    return makeImage(planes, rows, cols, [seed](int, int, int) mutable {
        seed = seed * 1664525u + 1013904223u;
        return static_cast<int>(seed >> 16);
    });
}

/// CRC-32 of the rows without padding, little-endian.
template <class Sample>
std::uint32_t crcOf(const Tobrik::matrix<Sample>& plane)
{
    uLong crc = crc32(0, nullptr, 0);
    for (int y = 0; y < plane.rows(); ++y)
        crc = crc32(crc, reinterpret_cast<const Bytef*>(plane.rowAddress(y)),
                    static_cast<uInt>(static_cast<std::size_t>(plane.cols()) * sizeof(Sample)));
    return static_cast<std::uint32_t>(crc);
}

template <class Sample>
std::vector<std::uint32_t> crcsOf(const Tobrik::img<Sample>& image)
{
    std::vector<std::uint32_t> crcs;
    for (int plane = 0; plane < image.planeCount(); ++plane)
        crcs.push_back(crcOf(image.plane(plane)));
    return crcs;
}

}

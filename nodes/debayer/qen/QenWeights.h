#pragma once

#include <algorithm>
#include <cstdint>

namespace Kova
{

/// A square table of 2^resolution rows, by vertical gradient, and columns, by horizontal gradient. Exists for 12 and 16
/// bits with a resolution of 4, 5 and 6 bits.
const std::uint16_t* qenWeights(int bitDepth, int resolution);

/// The share of the horizontal estimate, from sums of 2^unitBits absolute differences in each direction: the cubes of
/// the mean differences, compared.
template <int unitBits>
struct QenRatio
{
    template <class Int>
    double operator()(Int horizontal, Int vertical) const
    {
        const double horizontalCube = cube(horizontal);
        const double verticalCube = cube(vertical);
        return verticalCube / (horizontalCube + verticalCube);
    }

private:
    template <class Int>
    static double cube(Int sum)
    {
        const double measure = static_cast<Int>((static_cast<Int>(sum + (1 << unitBits) / 2) >> unitBits) + 1);
        return measure * measure * measure;
    }
};

/// The same as a fixed-point number of 15 bits.
template <int unitBits>
struct QenFixedRatio
{
    int operator()(int horizontal, int vertical) const
    {
        return static_cast<int>(32767 * QenRatio<unitBits>()(horizontal, vertical) + 0.5);
    }
};

/// The same from a table.
template <int unitBits>
class QenTableRatio
{
public:
    QenTableRatio(int bitDepth, int resolution)
        : m_table(qenWeights(bitDepth, resolution)), m_resolution(resolution), m_shift(bitDepth + unitBits - resolution)
    {}

    int operator()(int horizontal, int vertical) const
    {
        return m_table[((vertical >> m_shift) << m_resolution) + (horizontal >> m_shift)];
    }

private:
    const std::uint16_t* m_table;
    int m_resolution;
    int m_shift;
};

/// Calls `work` with a fixed-point ratio for each of the unit counts. Resolutions from 8 on have no table.
template <int... unitBits, class Work>
void withFixedRatios(int bitDepth, int resolution, const Work& work)
{
    if (resolution == 0 || resolution >= 8)
        work(QenFixedRatio<unitBits>()...);
    else
        work(QenTableRatio<unitBits>(bitDepth <= 12 ? 12 : 16, resolution)...);
}

}

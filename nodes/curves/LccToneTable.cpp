/*
 * Expands 17 knots into a smooth tone table of 4096 entries, built on the first call and shared by
 * later ones.
 */
#include "nodes/curves/LccToneTable.h"

#include "nodes/curves/Hermite.h"

namespace Kova
{
namespace
{

constexpr int knotCount = 17;
constexpr int levels[knotCount] = {60,   167,  337,  551,  798,  1099, 1454, 1826, 2202,
                                   2550, 2909, 3214, 3462, 3670, 3842, 3980, 4095};
constexpr int knotAt(int index)
{
    // The last knot is at 4095, so the last piece is 255 wide instead of 256.
    return index < knotCount - 1 ? 256 * index : 4095;
}

double chord(int index)
{
    return static_cast<double>(levels[index + 1] - levels[index]) / (knotAt(index + 1) - knotAt(index));
}

/// The harmonic mean of both chords keeps the curve from ever falling.
double slopeAt(int index)
{
    if (index == 0)
        return chord(0);
    if (index == knotCount - 1)
        return chord(index - 1);
    const double before = chord(index - 1);
    const double after = chord(index);
    // The levels rise from knot to knot, so the sum is above 0.
    return 2.0 * before * after / (before + after);
}

std::vector<std::uint16_t> makeTable()
{
    std::vector<std::uint16_t> table;
    for (int index = 0; index < knotCount - 1; ++index) {
        const int start = knotAt(index);
        const int width = knotAt(index + 1) - start;
        // Stops before the next knot, which the following piece writes; the final one is added
        // after the loop.
        for (int i = 0; i < width; ++i) {
            const Hermite h(static_cast<double>(i) / width);
            // `Hermite` expects slopes over the whole piece, hence the factor `width`. Entry 128
            // is 113.5 - 3.04 = 110.46, stored as 110.
            const double level = h.startValue * levels[index] + h.endValue * levels[index + 1] +
                                 h.startSlope * width * slopeAt(index) + h.endSlope * width * slopeAt(index + 1);
            table.push_back(static_cast<std::uint16_t>(level + 0.5));
        }
    }
    table.push_back(levels[knotCount - 1]);
    return table;
}

}

const std::vector<std::uint16_t>& lccToneTable()
{
    static const std::vector<std::uint16_t> table = makeTable();
    return table;
}

}

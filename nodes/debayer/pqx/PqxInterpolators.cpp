/*
 * Finds the colour of a single site from its neighbours in whole planes. smootherPair() chooses
 * between two pairs of opposite neighbours, while correctedAlong() gathers a Line in one direction
 * for correctedMean(). The public functions only choose directions and distances.
 */
#include "nodes/debayer/pqx/PqxInterpolators.h"

#include <cstdlib>

namespace Kova::pqx
{
namespace
{

struct Step
{
    int y;
    int x;
};

int smootherPair(const Plane& plane, int y, int x, Step first, Step second, int threshold)
{
    const auto at = [&](Step step, int side) -> int {
        return plane.rowAddress(
            windowEdge(y + side * step.y, plane.rows()))[windowEdge(x + side * step.x, plane.cols())];
    };
    const int firstDifference = std::abs(at(first, -1) - at(first, 1));
    const int secondDifference = std::abs(at(second, -1) - at(second, 1));
    const int firstSum = at(first, -1) + at(first, 1);
    const int secondSum = at(second, -1) + at(second, 1);
    // With a threshold of 40 the limit is 10. Differences of 4 and 12 are 8 apart, so all four
    // values are averaged, while with 4 and 20 only the first pair counts.
    if (std::abs(firstDifference - secondDifference) < threshold >> 2)
        return (firstSum + secondSum + 2) >> 2;
    return ((firstDifference < secondDifference ? firstSum : secondSum) + 1) >> 1;
}

// With a size of 10, index 9 and distance 2 give 7. A result below 0 loses its sign, so -1 becomes
// 1.
int neighbour(int index, int distance, int size)
{
    return std::abs(index + distance < size ? index + distance : index - distance);
}

// A guide distance of 2 stays on sites of the same colour in a mosaic, and 1 needs a guide with
// values at adjacent sites.
int correctedAlong(const Plane& target, const Plane& guide, int y, int x, Step step, int guideDistance)
{
    const auto at = [&](const Plane& plane, int distance) -> int {
        return plane.rowAddress(
            neighbour(y, distance * step.y, plane.rows()))[neighbour(x, distance * step.x, plane.cols())];
    };
    return correctedMean(
        {at(target, -1), at(target, 1), at(guide, -guideDistance), at(guide, 0), at(guide, guideDistance)});
}

constexpr Step right{0, 1};
constexpr Step down{1, 0};

}

int green_cross(const Plane& green, int y, int x, int threshold)
{
    return smootherPair(green, y, x, right, down, threshold);
}

int color_diagonal(const Plane& plane, int y, int x, int threshold)
{
    return smootherPair(plane, y, x, {1, 1}, {1, -1}, threshold);
}

int green_h(const Plane& mosaic, int y, int x)
{
    return correctedAlong(mosaic, mosaic, y, x, right, 2);
}

int green_v(const Plane& mosaic, int y, int x)
{
    return correctedAlong(mosaic, mosaic, y, x, down, 2);
}

int color_h(const Plane& target, const Plane& guide, int y, int x)
{
    return correctedAlong(target, guide, y, x, right, 1);
}

int color_v(const Plane& target, const Plane& guide, int y, int x)
{
    return correctedAlong(target, guide, y, x, down, 1);
}

}

#include "nodes/debayer/simple/GreenGuided.h"

#include "nodes/debayer/simple/WorkingImage.h"

#include <algorithm>

namespace Kova
{
namespace
{

using Plane = Tobrik::matrix<std::uint16_t>;
constexpr int white = 4095;

int at(const Plane& plane, int y, int x)
{
    return plane.rowAddress(y)[x];
}

std::uint16_t limited(double value)
{
    return static_cast<std::uint16_t>(std::clamp<double>(value, 0, white));
}

/// How much of the difference between red and blue has leaked into a green site. The table has 129 rows by that
/// difference and 15 columns by the difference between the cell's greens. It is no calibration: three rows are
/// known, and the others fall off from them with their distance from the middle row, as row 32 does from row 62.
double leakage(int colorDifference, int greenDifference)
{
    constexpr double row32[] = {0, 0,        0,       -0.014344, -0.010602, -0.006782, 0,       0,
                                0, 0.007265, 0.01117, 0.014984,  0.018846,  0.022794,  0.022794};
    constexpr double row62[] = {0, 0,        0,        -0.246756, -0.176134, -0.11154, 0,       0,
                                0, 0.116307, 0.177575, 0.242644,  0.326501,  0.335611, 0.335611};
    constexpr double row66[] = {0, 0,         0.387255,  0.235227,  0.174437, 0.110296,  0,        0,
                                0, -0.112489, -0.176883, -0.240878, -0.30988, -0.366667, -0.366667};
    const int column = ((greenDifference + 4111) >> 5) - 121;
    const int row = std::clamp(((colorDifference + 1) / 2 + 4127) >> 6, 0, 128);
    if (column < 0 || column > 14 || row < 10 || row > 103 || std::abs(row - 64) < 2)
        return 0.0;
    if (row == 62)
        return row62[column];
    return row < 64 ? row32[column] * 32 / (64 - row) : row66[column] * 2 / (row - 64);
}

/// Changes plane 1; the other two still hold the mosaic.
void equaliseGreens(Image& image)
{
    const Plane& m = image.plane(0);
    for (int y = 2; y < image.rows() - 2; y += 2)
        for (int x = 2; x < image.cols() - 2; x += 2) {
            const int besideRed = at(m, y, x);
            const int besideBlue = at(m, y + 1, x + 1);
            const int first = at(m, y, x - 1) + at(m, y, x + 1) - at(m, y - 1, x) - at(m, y + 1, x);
            const int second = at(m, y, x + 1) + at(m, y + 2, x + 1) - at(m, y + 1, x) - at(m, y + 1, x + 2);
            image.plane(1).rowAddress(y)[x] = limited(besideRed + first * leakage(first, besideRed - besideBlue));
            image.plane(1).rowAddress(y + 1)[x + 1] =
                limited(besideBlue - second * leakage(second, besideRed - besideBlue));
        }
}

/// Small detail counts as noise, and large detail is compressed.
int transferredDetail(const Plane& green, int y, int x)
{
    const int centre = at(green, y, x);
    const std::int64_t highPass =
        4 * centre - at(green, y - 1, x) - at(green, y + 1, x) - at(green, y, x - 1) - at(green, y, x + 1);
    const int detail = static_cast<int>(highPass + centre * highPass / 512);
    if (detail > 0)
        return std::max((detail / 8 > 32 ? detail / 64 + 32 : detail / 8) - 8, 0);
    return std::min((detail / 2 < -64 ? detail / 16 - 64 : detail / 2) + 8, 0);
}

void transferGreenDetail(Image& image)
{
    const auto forInnerPixels = [&](const auto& work) {
        for (int y = 2; y < image.rows() - 2; ++y)
            for (int x = 2; x < image.cols() - 2; ++x)
                work(y, x);
    };
    const auto add = [&](int plane, int y, int x, int change) {
        std::uint16_t& sample = image.plane(plane).rowAddress(y)[x];
        sample = limited(sample + change);
    };
    forInnerPixels([&](int y, int x) {
        const int detail = transferredDetail(image.plane(1), y, x);
        add(0, y, x, detail);
        add(2, y, x, detail);
    });
    forInnerPixels([&](int y, int x) { add(1, y, x, 0); });
}

}

void DebayerZarn1Sharp(Image& image, int threshold, bool equalise)
{
    checkWorkingImage(image);
    if (equalise)
        equaliseGreens(image);
    greenGuidedInPlace(image, 1, threshold, {nearestRelMethod().interpolateGreen, zarn1Method().interpolateColor});
    transferGreenDetail(image);
}

}

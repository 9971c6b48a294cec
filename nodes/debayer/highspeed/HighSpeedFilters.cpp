/*
 * Computes integer filters for the 16 places of a pixel in a 4 x 4 output block, at each one for
 * green and one for red and blue. A windowed sinc is sampled where the mosaic has the colour, then
 * scaled and rounded until the weights add up to one in fixed point. The constructor does all of
 * this, after making the tap count even and rejecting a sharpness above it.
 */
#include "nodes/debayer/highspeed/HighSpeedFilters.h"

#include "Portabel/CordalIP/InterpolationFunction.h"
#include "foundation/ErrorValue.h"

#include <algorithm>
#include <cmath>

namespace Kova
{
namespace
{

using Tobrik::sinc;
using Filter = HighSpeedFilters::Filter;
using Weights = std::array<std::array<double, HighSpeedFilters::mostTaps>, HighSpeedFilters::mostTaps>;

// The design functions subtract x from the place of a tap but add y, so the two run in opposite
// senses.
struct Offset
{
    double x;
    double y;
};

struct Phase
{
    Offset green; ///< along the diagonals, on which the green sites form a square lattice
    bool startsOnGreen;
    Offset redBlue;
};

// The index is row * 4 + column in the output block, so entry 6 belongs to row 1, column 2.
constexpr Phase phaseTable[HighSpeedFilters::phases] = {
    {{0.0, -0.25}, true, {0.25, -1.25}},  {{0.75, 0.0}, false, {1.75, -1.25}},  {{0.5, 0.25}, false, {1.25, -1.25}},
    {{0.25, -0.5}, true, {0.75, -1.25}},  {{0.25, 0.0}, false, {0.25, -0.75}},  {{0.0, -0.75}, true, {1.75, -0.75}},
    {{-0.25, -0.5}, true, {1.25, -0.75}}, {{0.5, -0.25}, false, {0.75, -0.75}}, {{0.5, 0.25}, false, {0.25, -0.25}},
    {{0.25, -0.5}, true, {1.75, -0.25}},  {{0.0, -0.25}, true, {1.25, -0.25}},  {{0.75, 0.0}, false, {0.75, -0.25}},
    {{-0.25, -0.5}, true, {0.25, -1.75}}, {{0.5, -0.25}, false, {1.75, -1.75}}, {{0.25, 0.0}, false, {1.25, -1.75}},
    {{0.0, -0.75}, true, {0.75, -1.75}},
};

/// Searches the scale at which the rounded weights add up to one. Equal weights round together, so there may be none.
Filter quantise(const Weights& weights, std::size_t size)
{
    constexpr int one = 1 << HighSpeedFilters::fractionBits;
    constexpr int mostRounds = 1024;
    // Entries beyond the size stay zero, and zeros are left out when the taps are placed.
    Filter filter{};
    double scale = 1024.0;
    for (int round = 0; round <= mostRounds; ++round) {
        int sum = 0;
        for (std::size_t row = 0; row < size; ++row)
            for (std::size_t column = 0; column < size; ++column)
                sum += filter[row][column] = static_cast<int>(std::lround(scale * weights[row][column]));
        // Only an exact sum keeps flat areas at their brightness.
        if (sum == one)
            break;
        // A sum 10 % too high lowers the scale by 7.5 %.
        scale -= (sum - one) * 0.75 * scale / one;
    }
    return filter;
}

Filter designGreen(int taps, double sharpness, const Phase& phase)
{
    constexpr double width = 1.25;
    const int half = taps / 2;
    // Row plus column of a green site is even if the window starts on green, otherwise odd.
    const int parity = phase.startsOnGreen ? 0 : 1;
    Weights weights{};
    for (int row = 0; row < taps; ++row)
        for (int column = (row + parity) & 1; column < taps; column += 2) {
            // Turns the grid by 45 degrees: a step right and down raises this by one, a step right
            // and up raises the next value. Both halvings are exact. With 4 taps and parity 1, row
            // 1 and column 2 give 1 and 2, hence y = 0 and x = 1 before the phase is applied.
            const int down = (row + column - parity) / 2;
            const int across = (column - row + parity) / 2 + half - 1;
            const double y = down - half + 1 + phase.green.y;
            const double x = across - half + 1 - phase.green.x;
            // The second sinc of each axis is the window, which a higher sharpness narrows.
            weights[static_cast<std::size_t>(row)][static_cast<std::size_t>(column)] =
                sinc(x / width) * sinc(2 * sharpness * x / (taps + 1)) * sinc(y / width) *
                sinc(2 * sharpness * y / (taps + 1));
        }
    return quantise(weights, static_cast<std::size_t>(taps));
}

Filter designRedBlue(int taps, double sharpness, const Phase& phase)
{
    constexpr double width = 2 * (4.0 / 3.0);
    const int half = taps / 2;
    Weights weights{};
    for (int row = 0; row < half; ++row)
        for (int column = 0; column < half; ++column) {
            // Sites of one colour are two pixels apart, so half the taps span the same window.
            // With 4 taps the rows lie at 0 and 2, which phase 0 moves to -1.25 and 0.75.
            const double y = 2 * row - half + 2 + phase.redBlue.y;
            const double x = 2 * column - half + 2 - phase.redBlue.x;
            weights[static_cast<std::size_t>(row)][static_cast<std::size_t>(column)] =
                sinc(y / width) * sinc(sharpness * y / (taps + 1)) * sinc(x / width) * sinc(sharpness * x / (taps + 1));
        }
    return quantise(weights, static_cast<std::size_t>(half));
}

}

// With an odd count the green taps would not all be stored, and the picture too bright.
HighSpeedFilters::HighSpeedFilters(int wantedTaps, double greenSharpness, double redBlueSharpness)
    : taps(std::clamp(wantedTaps, 4, mostTaps) & ~1)
{
    // Beyond this the weights can add up to nothing, and no scale is found.
    for (const double sharpness : {greenSharpness, redBlueSharpness})
        if (!(sharpness <= taps))
            throw ErrorValue("invalid HighSpeedA sharpness %f, must not exceed the %d taps", sharpness, taps);
    for (std::size_t phase = 0; phase < phases; ++phase) {
        // A sharpness below 1 counts as 1. NaN does not get here, as it fails the comparison
        // above.
        green[phase] = designGreen(taps, std::max(greenSharpness, 1.0), phaseTable[phase]);
        redBlue[phase] = designRedBlue(taps, std::max(redBlueSharpness, 1.0), phaseTable[phase]);
    }
}

}

#pragma once

#include <array>

namespace Kova
{

/// Windowed sinc filters that debayer and scale to two thirds at once. Six pixels become four, so there are 16 phases,
/// counted by rows. The coefficients of a filter add up to 4096, or as nearly as rounding lets them.
struct HighSpeedFilters
{
    static constexpr int mostTaps = 16;
    static constexpr int phases = 16;
    static constexpr int fractionBits = 12;
    using Filter = std::array<std::array<int, mostTaps>, mostTaps>;

    /// Takes the nearest even tap count from 4 to 16 that is not greater, and 1 for less sharpness. Throws where a
    /// sharpness exceeds the tap count.
    HighSpeedFilters(int wantedTaps, double greenSharpness, double redBlueSharpness);

    /// Tells on which sites a window of this size starts.
    bool phaseFlip() const { return (taps & 2) != 0; }

    int taps;
    std::array<Filter, phases> green{};   ///< over taps x taps pixels; 0 where those are not green
    std::array<Filter, phases> redBlue{}; ///< over half as many sites of the colour in each direction
};

}

#pragma once

#include "support/RawFrames.h"

#include <cmath>

/// A packed frame with what real ones have: soft shapes, some edges, noise in the lowest bits.
inline Kova::test::RecordedFrame sceneFrame(int width, int height)
{
    Kova::test::RecordedFrame frame(width, height);
    std::uint32_t noise = 1;
    std::uint16_t* sample = frame.samples();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            noise = noise * 1664525 + 1013904223;
            const double shape = 1100 + 700 * std::sin(x * 0.004) * std::cos(y * 0.006);
            *sample++ = static_cast<std::uint16_t>(shape + 250 * ((x / 160 + y / 120) % 2) + (noise >> 28));
        }
    frame.pack();
    return frame;
}

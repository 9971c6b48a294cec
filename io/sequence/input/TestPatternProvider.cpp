/*
 * Makes test frames without any input: zeros, with a running number in the middle. For each frame
 * readFrame checks and clears the element, raises the counter and lets drawNumber choose the scale
 * and place of the digits, which are drawn as one square for each mark in the font. Then it sleeps
 * for what is left of the frame's period, so the read itself sets the pace.
 */
#include "io/sequence/input/TestPatternProvider.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstring>
#include <limits>
#include <thread>

namespace Kova
{
namespace
{

constexpr int glyphWidth = 7;
constexpr int glyphHeight = 14;
constexpr int largestScale = 20;
constexpr std::uint16_t ink = 65000;

/// The ten digits side by side, with a space between them.
constexpr const char* font[glyphHeight] = {
    "...##.. .....## ....##. ..###.. ##..... ####### ...##.. ####### ..###.. ..###..",
    "..####. ....### ...#### .#####. ##..... ####### .###### ####### .#####. .#####.",
    "..####. ...#### ..##### .#...## ##..... ##..... .##..## .....## ###.### ###.###",
    ".##..## ..##.## .##..## .....## ##..... ##.##.. ##..... .....## ##...## ##...##",
    ".##..## .##..## .##..## .....## ##.##.. ######. ##.##.. ....##. ##...## ##...##",
    ".##..## ##...## ....##. ....##. ##.##.. ###..#. ######. ....##. .##.##. ###.###",
    ".##..## .....## ....##. .#####. ####### .....## ###..## ...##.. ..###.. .######",
    ".##..## .....## ...##.. .#####. ####### .....## ##...## ...##.. ..###.. ..#####",
    ".##..## .....## ...##.. ....##. ...##.. .....## ##...## ..##... .##.##. .....##",
    ".##..## .....## ..##... .....## ...##.. ##...## ##...## ..##... ##...## .....##",
    ".##..## .....## ..##... .....## ...##.. ##...## ###..## .##.... ##...## ##...##",
    "..####. .....## ..##... .#...## ...##.. .##..#. .##..## .##.... ###.### ###.###",
    "..####. .....## ..##### .#####. ...##.. .#####. .#####. ##..... .#####. .#####.",
    "...##.. .....## ..##### ..###.. ...##.. ...##.. ...##.. ##..... ..###.. ..###..",
};

/// Leaves out what lies outside the frame.
void drawSquare(BufferElement& element, std::int64_t left, std::int64_t top, std::int64_t edge)
{
    // Signed, since left and top may be negative in a small frame. With left -3 and edge 5 only
    // columns 0 and 1 are filled; a square beyond the right edge gives an empty range.
    const std::int64_t width = element.width, height = element.height;
    const std::int64_t from = std::clamp<std::int64_t>(left, 0, width);
    const std::int64_t to = std::clamp<std::int64_t>(left + edge, 0, width);
    for (std::int64_t y = std::max<std::int64_t>(top, 0); y < std::min(top + edge, height); ++y) {
        std::uint16_t* row = static_cast<std::uint16_t*>(element.data()) + y * width;
        std::fill(row + from, row + to, ink);
    }
}

void drawDigit(BufferElement& element, int digit, std::int64_t left, std::int64_t top, std::int64_t scale)
{
    // With its space each digit takes eight columns of the font, so digit 3 begins at column 24.
    for (int row = 0; row < glyphHeight; ++row)
        for (int column = 0; column < glyphWidth; ++column)
            if (font[row][digit * (glyphWidth + 1) + column] == '#')
                drawSquare(element, left + column * scale, top + row * scale, scale);
}

/// In the middle of the frame, as large as the margins allow.
void drawNumber(BufferElement& element, std::uint32_t number, std::int64_t margin)
{
    const std::string digits = std::to_string(number);
    const std::int64_t width = element.width, height = element.height;
    const auto count = static_cast<std::int64_t>(digits.size());
    const std::int64_t margins = (count + 1) * margin;
    // For 42 in a frame of 320 by 100 with margin 10, the width allows 290 / 2 / 7 = 20. But 14 *
    // 20 + 20 is more than 100, so the height decides: 80 / 14 = 5.
    std::int64_t scale = (width - margins) / count / glyphWidth;
    if (glyphHeight * scale + 2 * margin > height)
        scale = (height - 2 * margin) / glyphHeight;
    // A frame too small for the digits can give 0 or less; they are then drawn at 1 and cut off.
    scale = std::clamp<std::int64_t>(scale, 1, largestScale);

    std::int64_t left = (width - (glyphWidth * scale * count + margins)) / 2 + margin;
    for (const char digit : digits) {
        drawDigit(element, digit - '0', left, (height - glyphHeight * scale) / 2, scale);
        left += glyphWidth * scale + margin;
    }
}

void sleepForRestOfPeriod(double frameRate, std::uint32_t spentMicroseconds)
{
    // Written this way round, the test also catches a rate that isn't a number.
    if (!(frameRate > 0.0))
        return;
    const double milliseconds = (1e6 / frameRate - spentMicroseconds) / 1000.0;
    // At 25 frames a second with 5000 microseconds spent, 35 milliseconds are left. A frame that
    // took too long gives 0, and the upper bound keeps the cast to int in range for a tiny rate.
    const double bounded = std::clamp<double>(milliseconds, 0.0, std::numeric_limits<int>::max());
    std::this_thread::sleep_for(std::chrono::milliseconds(static_cast<int>(bounded)));
}

}

TestPatternProvider::TestPatternProvider(const Settings& settings)
    : ImageProvider(settings.gpu, settings.smoothing), m_frameCounter(settings.frameCounter), m_margin(settings.margin),
      m_frameRate(settings.frameRate)
{}

std::uint64_t TestPatternProvider::getFrameSize(const std::string& /*sourceName*/, std::uint32_t width,
                                                std::uint32_t height)
{
    // No memory is as large as a size that doesn't fit.
    constexpr std::uint64_t mostSamples = std::numeric_limits<std::uint64_t>::max() / sizeof(ink);
    return std::min(std::uint64_t(width) * height, mostSamples) * sizeof(ink);
}

ErrorValue TestPatternProvider::readFrame(BufferElement& element)
{
    HighPerfTimer timer;
    timer.start();
    // Has to come first: the drawing below relies on room for width * height samples. A refused
    // element doesn't use up a number.
    checkElement(element, getFrameSize(element.sourceName, element.width, element.height)).throwIfError();
    std::memset(element.data(), 0, element.size());
    drawNumber(element, ++m_frameCounter, m_margin);
    element.metaData.set("test", std::string("test metadata"));
    sleepForRestOfPeriod(m_frameRate, timer.stop());
    return {};
}

}

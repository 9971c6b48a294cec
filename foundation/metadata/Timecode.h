#pragma once

#include "foundation/ErrorValue.h"

#include <cstdint>

namespace Kova
{

/// A time of day, down to the frame. The rate codes 1, 2 and 3 stand for 24, 25 and 30 frames per second; 0 for any
/// other rate.
struct timecode
{
    timecode() = default;
    timecode(int hours, int minutes, int seconds, int frames, int rateCode);

    /// Takes the values and normalises them. The rate code 0 keeps the rate.
    bool set(int hours, int minutes, int seconds, int frames, int rateCode);
    /// Values beyond their range, negative ones too, carry over into the next larger unit; days are dropped. The time
    /// code is valid afterwards.
    bool normalize();

    /// -1 where the rate is not known.
    int framesPerSecond() const;

    int hours = 0;
    int minutes = 0;
    int seconds = 0;
    int frames = 0;
    int rateCode = 0;
    bool isValid = true;
};

/// The rate code becomes 0 where the result is an error.
ErrorValue rateCodeFromFrameRate(float frameRate, int& rateCode);

/// From a word of binary-coded decimals with the hours in its highest byte. One of all ones is not set: it gives
/// 00:00:00:00, not valid.
timecode timecodeFromBcd(std::uint32_t word, float frameRate);

}

/*
 * Brings loose counts and binary-coded words into one normalised time of day. Both the constructor
 * and timecodeFromBcd go through set, which stores the counts and ends in normalize, so the rate
 * code has to be in place before the units are carried over.
 */
#include "foundation/metadata/Timecode.h"

#include "foundation/metadata/FileHeader.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace Kova
{

timecode::timecode(int hourCount, int minuteCount, int secondCount, int frameCount, int code)
{
    set(hourCount, minuteCount, secondCount, frameCount, code);
}

bool timecode::set(int hourCount, int minuteCount, int secondCount, int frameCount, int code)
{
    hours = hourCount;
    minutes = minuteCount;
    seconds = secondCount;
    frames = frameCount;
    if (code != 0)
        rateCode = code;
    return normalize();
}

bool timecode::normalize()
{
    // With a rate the time is counted in frames, otherwise in whole seconds, and then the frames
    // stay as they are.
    const std::int64_t rate = framesPerSecond();
    std::int64_t total = (std::int64_t{hours} * 60 + minutes) * 60 + seconds;
    // Without a rate there is no telling when a second is full.
    const std::int64_t unitsPerSecond = std::max<std::int64_t>(rate, 1);
    if (rate > 0)
        total = total * rate + frames;
    const std::int64_t day = 24 * 60 * 60 * unitsPerSecond;
    // The remainder of a negative total is negative, so a day is added and the remainder taken
    // again. At 24 frames per second, 00:00:00:-1 becomes 2073599 and thus 23:59:59:23.
    total = (total % day + day) % day;
    if (rate > 0)
        frames = static_cast<int>(total % rate);
    const int secondOfDay = static_cast<int>(total / unitsPerSecond);
    seconds = secondOfDay % 60;
    minutes = secondOfDay / 60 % 60;
    hours = secondOfDay / 3600;
    isValid = true;
    return true;
}

int timecode::framesPerSecond() const
{
    return rateCode == 1 ? 24 : rateCode == 2 ? 25 : rateCode == 3 ? 30 : -1;
}

ErrorValue rateCodeFromFrameRate(float frameRate, int& rateCode)
{
    // Rounding lets 23.976 count as 24 and 29.97 as 30.
    const float rounded = std::round(frameRate);
    rateCode = rounded == 24.0F ? 1 : rounded == 25.0F ? 2 : rounded == 30.0F ? 3 : 0;
    return rateCode ? ErrorValue() : ErrorValue("The frame rate value %g is not supported.", frameRate);
}

timecode timecodeFromBcd(std::uint32_t word, float frameRate)
{
    timecode code;
    // The error is dropped: an unknown rate leaves the code 0, and the time is still read.
    rateCodeFromFrameRate(frameRate, code.rateCode);
    const auto field = [&](int shift) { return static_cast<int>(bcdToInteger(word >> shift)); };
    if (word == KovaRawMeta::unsetField)
        code.isValid = false;
    else
        code.set(field(24), field(16), field(8), field(0), code.rateCode);
    return code;
}

}

#include "foundation/metadata/Timecode.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace Kova
{

timecode::timecode(int hourCount, int minuteCount, int secondCount, int frameCount, int code)
    : frames(frameCount), rateCode(code)
{
    const std::int64_t rate = framesPerSecond();
    std::int64_t total = (std::int64_t{hourCount} * 60 + minuteCount) * 60 + secondCount;
    // Without a rate there is no telling when a second is full.
    const std::int64_t unitsPerSecond = std::max<std::int64_t>(rate, 1);
    if (rate > 0)
        total = total * rate + frameCount;
    const std::int64_t day = 24 * 60 * 60 * unitsPerSecond;
    total = (total % day + day) % day;
    if (rate > 0)
        frames = static_cast<int>(total % rate);
    const int secondOfDay = static_cast<int>(total / unitsPerSecond);
    seconds = secondOfDay % 60;
    minutes = secondOfDay / 60 % 60;
    hours = secondOfDay / 3600;
}

int timecode::framesPerSecond() const
{
    return rateCode == 1 ? 24 : rateCode == 2 ? 25 : rateCode == 3 ? 30 : -1;
}

ErrorValue rateCodeFromFrameRate(float frameRate, int& rateCode)
{
    const float rounded = std::round(frameRate);
    rateCode = rounded == 24.0F ? 1 : rounded == 25.0F ? 2 : rounded == 30.0F ? 3 : 0;
    return rateCode ? ErrorValue() : ErrorValue("The frame rate value %g is not supported.", frameRate);
}

}

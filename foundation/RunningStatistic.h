#pragma once

#include <algorithm>

namespace Kova
{

/// A smoothed average over measurements, with their extremes.
struct RunningStatistic
{
    double average = 0.0;
    double last = 0.0;
    double maximum = 0.0;
    double minimum = 0.0;
    double factor = 0.05; ///< weight of a new value in the average
    double sum = 0.0;
    unsigned count = 0;

    void add(double value)
    {
        average = count ? (1.0 - factor) * average + factor * value : value;
        maximum = count ? std::max(maximum, value) : value;
        minimum = count ? std::min(minimum, value) : value;
        sum += value;
        last = value;
        ++count;
    }
};

}

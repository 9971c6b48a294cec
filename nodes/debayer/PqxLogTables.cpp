#include "nodes/debayer/PqxLogTables.h"

#include <cmath>

namespace Kova
{

const PqxLogTables& PqxLogTables::instance()
{
    static const PqxLogTables tables;
    return tables;
}

PqxLogTables::PqxLogTables()
{
    constexpr int knee = 255; ///< where the logarithm begins
    constexpr int offset = 100;
    constexpr int range = 65535 - knee;
    const double first = std::log(double{offset});
    const double span = std::log(double{range + offset}) - first;
    for (int i = 0; i <= range; ++i) {
        const double logarithm = (std::log(double(i + offset)) - first) / span * range;
        const double power = std::exp(double(i) / range * span + first);
        forward[static_cast<std::size_t>(i + knee)] = static_cast<std::uint16_t>(logarithm + knee + 0.5);
        backward[static_cast<std::size_t>(i + knee)] = static_cast<std::uint16_t>(power + knee - offset + 0.5);
    }
    for (std::uint16_t i = 0; i < knee; ++i)
        forward[i] = backward[i] = i;
}

}

/*
 * Fills tables that lead into or out of a partly logarithmic domain. Values below 255 map to
 * themselves in both directions, and the rest follows a logarithm or its exponential, chosen by
 * `direction`. The node passes its parameters to the generator and inherits the lookup.
 */
#include "nodes/curves/DebayerLuts.h"

#include <cmath>

namespace Kova
{
namespace
{

constexpr int linearEnd = 255;
/// The logarithm starts at this value, where it is about as steep as the linear part.
constexpr int logarithmStart = 100;
// Moves value 255 to 100, where the logarithm starts.
constexpr int shift = linearEnd - logarithmStart;

// Entry 255 gives the logarithm of 100, which is `low`, and so stays 255; entry `inMax` gives
// `high` and becomes `outMax`. From 16 to 12 bits, 65535 becomes 4095.
void fillInto(std::uint16_t* entries, int inMax, int outMax)
{
    const double low = std::log(double{logarithmStart});
    const double high = std::log(static_cast<double>(inMax - shift));
    for (int i = linearEnd; i <= inMax; ++i)
        entries[i] = toSample((std::log(static_cast<double>(i - shift)) - low) / (high - low) * (outMax - linearEnd) +
                              linearEnd + 0.5);
}

// The inverse: entry 255 gives exp(`low`) = 100, plus 155 is 255 again, and entry `inMax` reaches
// `outMax`.
void fillOutOf(std::uint16_t* entries, int inMax, int outMax)
{
    const double low = std::log(double{logarithmStart});
    const double high = std::log(static_cast<double>(outMax - shift));
    for (int i = linearEnd; i <= inMax; ++i)
        entries[i] =
            toSample(std::exp((high - low) * (static_cast<double>(i - linearEnd) / (inMax - linearEnd)) + low) +
                     linearEnd - logarithmStart + 0.5);
}

}

void fillDebayerLut(std::uint16_t* entries, const std::string& direction, int inBitDepth, int outBitDepth)
{
    if (direction != "PQX-In" && direction != "PQX-Out")
        throw ErrorValue("Direction of DebayeringLUT not supported!");
    // At 8 bits the maximum would be 255 itself, leaving the logarithmic part no width and a
    // division by 0.
    for (const int depth : {inBitDepth, outBitDepth})
        if (depth < 9 || depth > 16)
            throw ErrorValue("unsupported bit depth %d", depth);
    for (int i = 0; i < linearEnd; ++i)
        entries[i] = static_cast<std::uint16_t>(i);
    (direction == "PQX-In" ? fillInto : fillOutOf)(entries, (1 << inBitDepth) - 1, (1 << outBitDepth) - 1);
}

const ParameterTable<DebayerLuts>& DebayerLuts::parameters()
{
    using Self = DebayerLuts;
    static const ParameterTable<Self> table =
        ParameterTable<Self>{
            Parameter<Self>("lutDirection", &Self::m_direction, "PQX-In").allowed({"PQX-In", "PQX-Out"}),
            {"inBitDepth", &Self::m_inBitDepth, "16"},
            {"outBitDepth", &Self::m_outBitDepth, "16"},
        }
            .marking(&Self::m_lutDirty);
    return table;
}

const SKlut<std::uint16_t>& DebayerLuts::generateLut()
{
    return m_generator.lutFor(m_direction, m_inBitDepth, m_outBitDepth);
}

}

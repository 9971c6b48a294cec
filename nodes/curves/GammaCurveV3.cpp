/*
 * Encodes linear light with a power curve whose dark end is a straight line, and decodes it again.
 * A `GammaSegment` derives the line from gamma and offset alone, which is why comparing those two
 * suffices for equality. The node picks a segment by colour space or from its own numbers and has
 * the generator fill the table.
 */
#include "nodes/curves/GammaCurveV3.h"

#include <cmath>

namespace Kova
{

// For "ITU709" the toe ends at level 0.097 / 1.725, about 0.056, and its slope is about 12.0.
GammaSegment::GammaSegment(double gamma, double offset)
    : m_gamma(gamma), m_offset(offset), m_threshold(offset / (gamma - 1.0)),
      m_toeSlope(std::pow(1.0 + offset, gamma) * std::pow(gamma - 1.0, gamma - 1.0) /
                 (std::pow(gamma, gamma) * std::pow(offset, gamma - 1.0)))
{}

GammaSegment GammaSegment::forColorSpace(const std::string& colorSpace)
{
    if (colorSpace == "ITU709")
        return {2.725, 0.097};
    if (colorSpace == "P3")
        return {3.0, 0.112};
    throw ErrorValue("invalid colour space %s", colorSpace);
}

double GammaSegment::encode(double linear) const
{
    // The threshold is a level, so dividing by the slope gives the linear value, about 0.0047 for
    // "ITU709".
    return linear <= m_threshold / m_toeSlope ? m_toeSlope * linear
                                              : std::pow(linear, 1.0 / m_gamma) * (1.0 + m_offset) - m_offset;
}

double GammaSegment::decode(double level) const
{
    return level > m_threshold ? std::pow((level + m_offset) / (1.0 + m_offset), m_gamma) : level / m_toeSlope;
}

void fillGammaCurveV3(std::uint16_t* entries, const GammaSegment& segment, int maxValue)
{
    fillScaled(entries, maxValue, [&](double linear) { return segment.encode(linear); });
}

const ParameterTable<GammaCurveV3>& GammaCurveV3::parameters()
{
    static const ParameterTable<GammaCurveV3> table =
        ParameterTable<GammaCurveV3>{
            Parameter<GammaCurveV3>("colorSpace", &GammaCurveV3::m_colorSpace, "ITU709")
                .allowed({"ITU709", "P3", "free"}),
            {"maxValue", &GammaCurveV3::m_maxValue, "65535"},
            {"power", &GammaCurveV3::m_power, "1.000000"},
            {"offset", &GammaCurveV3::m_offset, "1.000000"},
        }
            .marking(&GammaCurveV3::m_lutDirty);
    return table;
}

const SKlut<std::uint16_t>& GammaCurveV3::generateLut()
{
    // "free" has to be kept from `forColorSpace`, which throws for it. `m_power` and `m_offset`
    // count only there.
    if (m_colorSpace != "free")
        return m_generator.lutFor(GammaSegment::forColorSpace(m_colorSpace), m_maxValue);
    logDbg("GammaCurveV3NodeBase::generateLut: Using custom parameters");
    return m_generator.lutFor(GammaSegment(m_power, m_offset), m_maxValue);
}

}

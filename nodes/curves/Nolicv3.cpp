/*
 * Converts between linear signal and a logarithmic code whose lower end is a tangent line, and
 * fills tables for both directions. The constructor derives the line, scale, gain and offsets from
 * the parameters and the exposure index, and encode() and decode() work from these. The highlight
 * variants wrap the two: one squeezes high codes after encoding, the other stretches them back
 * before decoding.
 */
#include "nodes/curves/Nolicv3.h"

#include "nodes/curves/Hermite.h"

#include <cmath>

namespace Kova
{
namespace
{

/// Codes from here on are squeezed.
constexpr double kneeCode = 0.8;

}

const Nolicv3Parameters& nolicv3Preset(const std::string& preset, const Nolicv3Parameters& own)
{
    if (preset == "Orvel")
        return defaultNolicv3Parameters;
    if (preset == "free")
        return own;
    throw ErrorValue("invalid preset %s", preset);
}

NolicCurveV3::NolicCurveV3(const Nolicv3Parameters& parameters, double exposureIndex) : m_parameters(parameters)
{
    const Nolicv3Parameters& p = parameters;
    checkNominalSpeed(p.nominalSpeed);
    // Tangent to log10(x) at the cut point, so value and slope have no jump there. The default 1/9
    // gives a slope of about 3.91 and an intercept of about -1.39.
    m_toeSlope = 1.0 / (std::log(10.0) * p.cutPoint);
    m_toeIntercept = std::log10(p.cutPoint) - m_toeSlope * p.cutPoint;

    const double exposure = exposureIndex >= 1.0 ? exposureIndex / p.nominalSpeed : 1.0;
    m_scale = p.midGraySignal / exposure;
    constexpr double lossPerThreeStops = 1.0 - 0.89;
    m_gain = (1.0 - std::log(exposure) / std::log(2.0) * lossPerThreeStops / 3.0) * p.encodingGain;

    // Black must encode to its code through the toe, mid grey to its own through the logarithm. Each needs the other;
    // the tables are those of exactly three rounds.
    m_codeOffset = p.encodingOffset;
    for (int round = 0; round < 3; ++round) {
        // Solves the toe line for the x at which black gets the code encodingBlack.
        m_toeOffset = ((p.encodingBlack - m_codeOffset) / m_gain - m_toeIntercept) / m_toeSlope;
        // A signal m_scale above black has x = m_toeOffset + 1, and this offset makes it encode to
        // encodingOffset.
        m_codeOffset = p.encodingOffset - std::log10(m_toeOffset + 1.0) * m_gain;
    }
    // Comes last, because encode() reads the members set above.
    m_maximum = encode(1.0);
}

double NolicCurveV3::encode(double signal) const
{
    const double x = (signal - m_parameters.blackSignal) / m_scale + m_toeOffset;
    const double logarithm = x > m_parameters.cutPoint ? std::log10(x) : m_toeSlope * x + m_toeIntercept;
    return m_gain * logarithm + m_codeOffset;
}

double NolicCurveV3::decode(double code) const
{
    const double logarithm = (code - m_codeOffset) / m_gain;
    // Inverts the toe line first. The line rises and meets the logarithm at the cut point, so a
    // result beyond that point shows that the code belongs to the logarithm.
    double x = (logarithm - m_toeIntercept) / m_toeSlope;
    if (x > m_parameters.cutPoint)
        x = std::pow(10.0, logarithm);
    return (x - m_toeOffset) * m_scale + m_parameters.blackSignal;
}

double NolicCurveV3::encodeWithHighlightClip(double signal) const
{
    const double code = encode(signal);
    if (code < 0.0)
        return 0.0;
    // Without an excess over 1 there is nothing to squeeze, and the plain code stands.
    if (code <= kneeCode || m_maximum <= 1.0)
        return code;
    // Maps the codes from 0.8 to m_maximum onto 0.8 to 1. For a maximum of 1.2 the width is 0.4,
    // the squeeze 0.5 and the factor on the end slope 0.25.
    const double width = m_maximum - kneeCode;
    const double squeeze = (1.0 - kneeCode) / width;
    const Hermite h((code - kneeCode) / width);
    return kneeCode * h.startValue + h.endValue + width * h.startSlope + width * h.endSlope * (squeeze * squeeze);
}

double NolicCurveV3::decodeWithHighlightClip(double code) const
{
    if (code < 0.0)
        return 0.0;
    if (code > kneeCode && m_maximum > 1.0) {
        constexpr double width = 1.0 - kneeCode;
        // The reciprocal of the squeeze in encoding: for a maximum of 1.2 it is 2, and its square
        // 4 undoes the 0.25 there.
        const double stretch = (m_maximum - kneeCode) / width;
        const Hermite h((code - kneeCode) / width);
        code = m_maximum * h.endValue + kneeCode * h.startValue + width * h.startSlope +
               width * h.endSlope * (stretch * stretch);
    }
    return decode(code);
}

void fillNolicv3(std::uint16_t* entries, const Nolicv3Parameters& parameters, int maxValue, float exposureIndex)
{
    const NolicCurveV3 curve(parameters, exposureIndex);
    fillScaled(entries, maxValue, [&](double signal) { return curve.encodeWithHighlightClip(signal); });
}

void fillInvertedNolicv3(std::uint16_t* entries, const Nolicv3Parameters& parameters, int maxValue, float exposureIndex)
{
    const NolicCurveV3 curve(parameters, exposureIndex);
    // Here the index is the code and the entry is the linear signal.
    fillScaled(entries, maxValue, [&](double code) { return curve.decodeWithHighlightClip(code); });
}

}

#pragma once

#include "nodes/curves/CurveOperation.h"
#include "nodes/curves/LutGenerator.h"

namespace Kova
{

/// A power curve with a straight toe, the tangent from the origin. Linear light to video level, both 0 to 1.
class GammaSegment
{
public:
    GammaSegment(double gamma, double offset);
    /// The segment of a colour space ("ITU709", "P3").
    static GammaSegment forColorSpace(const std::string& colorSpace);

    double encode(double linear) const;
    double decode(double level) const;

    bool operator==(const GammaSegment& other) const { return m_gamma == other.m_gamma && m_offset == other.m_offset; }

private:
    double m_gamma;
    double m_offset;
    double m_threshold; ///< the level where the toe ends
    double m_toeSlope;
};

void fillGammaCurveV3(std::uint16_t* entries, const GammaSegment& segment, int maxValue);
using GammaCurveV3Generator = CurveGenerator<fillGammaCurveV3>;

class GammaCurveV3 : public CurveOperation
{
public:
    static const ParameterTable<GammaCurveV3>& parameters();

private:
    const SKlut<std::uint16_t>& generateLut() override;

    GammaCurveV3Generator m_generator;
    std::string m_colorSpace = "ITU709";
    int m_maxValue = 65535;
    double m_power = 1.0;
    double m_offset = 1.0;
};

}

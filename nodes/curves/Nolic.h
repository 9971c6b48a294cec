#pragma once

#include "nodes/curves/CurveOperation.h"
#include "nodes/curves/LutGenerator.h"

namespace Kova
{

/// Constants of the first logarithmic encoding. They have single precision.
struct NolicParameters
{
    double nominalSpeed = 400;              ///< exposure index at which the gain applies unchanged
    double blackSignal = 16.0F / 4095.0F;   ///< linear signal of black
    double blackOffset = 4.0F / 4095.0F;    ///< keeps the logarithm of black finite
    double midGraySignal = 0.01F;           ///< signal above black that encodes to encodingOffset
    double encodingGain = 262.5F / 1023.0F; ///< code units per decade
    double encodingOffset = 400.0F / 1023.0F;

    static constexpr NumberField<NolicParameters> fields[] = {
        {"nominalSpeed", &NolicParameters::nominalSpeed}, {"blackSignal", &NolicParameters::blackSignal},
        {"blackOffset", &NolicParameters::blackOffset},   {"midGraySignal", &NolicParameters::midGraySignal},
        {"encodingGain", &NolicParameters::encodingGain}, {"encodingOffset", &NolicParameters::encodingOffset}};
    bool operator==(const NolicParameters& other) const { return equalNumbers(*this, other); }
};

/// The parameters for a preset ("Orvel", "Zarn1", "Zarn2"), or the node's own for "free".
const NolicParameters& nolicPreset(const std::string& preset, const NolicParameters& own);

/// Linear signal to code value, both 0 to 1, with a straight toe below black.
class NolicCurve
{
public:
    NolicCurve(const NolicParameters& parameters, double exposureIndex);
    double encode(double signal) const;

private:
    double logarithm(double aboveBlack) const;

    NolicParameters m_parameters;
    double m_exposure; ///< relative to the nominal speed
    double m_gain;
    double m_blackCode;
    double m_toeStep; ///< rise of the toe for one step of 12 bits
};

void fillNolic(std::uint16_t* entries, const NolicParameters& parameters, int maxValue, float exposureIndex);
using NolicGenerator = CurveGenerator<fillNolic>;

class Nolic : public CurveOperation
{
public:
    static const ParameterTable<Nolic>& parameters();

private:
    const SKlut<std::uint16_t>& generateLut() override;

    NolicGenerator m_generator;
    NolicParameters m_encoding;
    std::string m_preset = "Orvel";
    double m_asa = 400;
    int m_maxValue = 65535;
};

}

#pragma once

#include "nodes/curves/CurveOperation.h"
#include "nodes/curves/LutGenerator.h"

namespace Kova
{

/// Constants of the logarithmic encoding, version 3. They have single precision.
struct Nolicv3Parameters
{
    double nominalSpeed = 400;              ///< exposure index at which the gain applies unchanged
    double blackSignal = 16.0F / 4095.0F;   ///< linear signal of black
    double midGraySignal = 0.01F;           ///< signal above black that encodes to encodingOffset
    double encodingGain = 262.5F / 1023.0F; ///< code units per decade
    double encodingOffset = 400.0F / 1023.0F;
    double encodingBlack = 95.0F / 1023.0F; ///< code value of black
    double cutPoint = 1.0F / 9.0F;          ///< below it the logarithm goes on as its tangent

    static constexpr NumberField<Nolicv3Parameters> fields[] = {{"nominalSpeed", &Nolicv3Parameters::nominalSpeed},
                                                                {"blackSignal", &Nolicv3Parameters::blackSignal},
                                                                {"midGraySignal", &Nolicv3Parameters::midGraySignal},
                                                                {"encodingGain", &Nolicv3Parameters::encodingGain},
                                                                {"encodingOffset", &Nolicv3Parameters::encodingOffset},
                                                                {"encodingBlack", &Nolicv3Parameters::encodingBlack},
                                                                {"cutPoint", &Nolicv3Parameters::cutPoint}};
    bool operator==(const Nolicv3Parameters& other) const { return equalNumbers(*this, other); }
};
inline constexpr Nolicv3Parameters defaultNolicv3Parameters;

/// The parameters for the preset "Orvel", or the node's own for "free".
const Nolicv3Parameters& nolicv3Preset(const std::string& preset, const Nolicv3Parameters& own);

/// Linear signal to code value and back, both 0 to 1. The curve is fitted so that black and mid grey keep their codes
/// at every exposure index.
class NolicCurveV3
{
public:
    /// An exposure index below 1 stands for the nominal speed.
    NolicCurveV3(const Nolicv3Parameters& parameters, double exposureIndex);

    double encode(double signal) const;
    double decode(double code) const;
    /// At high exposure indices full signal encodes beyond 1. These squeeze the codes above 0.8 so that it becomes 1.
    double encodeWithHighlightClip(double signal) const;
    double decodeWithHighlightClip(double code) const;

    double blackCode() const { return m_parameters.encodingBlack; }
    /// The code of full signal.
    double highlightMaximum() const { return m_maximum; }

private:
    Nolicv3Parameters m_parameters;
    double m_scale;
    double m_gain;
    double m_codeOffset;
    double m_toeOffset;
    double m_toeSlope;
    double m_toeIntercept;
    double m_maximum;
};

void fillNolicv3(std::uint16_t* entries, const Nolicv3Parameters& parameters, int maxValue, float exposureIndex);
void fillInvertedNolicv3(std::uint16_t* entries, const Nolicv3Parameters& parameters, int maxValue,
                         float exposureIndex);
using Nolicv3Generator = CurveGenerator<fillNolicv3>;
using InvertedNolicv3Generator = CurveGenerator<fillInvertedNolicv3>;

/// The encoding or its inverse, with the exposure index that the type starts with.
template <class Generator, int initialAsa>
class Nolicv3Operation : public CurveOperation
{
public:
    static const ParameterTable<Nolicv3Operation>& parameters()
    {
        using Self = Nolicv3Operation;
        static const ParameterTable<Self> table =
            ParameterTable<Self>{
                Parameter<Self>("preset", &Self::m_preset, "Orvel").allowed({"Orvel", "free"}),
                {"Asa", &Self::m_asa, formatString("%f", double{initialAsa})},
                {"maxValue", &Self::m_maxValue, "65535"},
            }
                .with(numberParameters(&Self::m_encoding))
                .marking(&Self::m_lutDirty);
        return table;
    }

private:
    const SKlut<std::uint16_t>& generateLut() override
    {
        const Nolicv3Parameters& encoding = nolicv3Preset(m_preset, m_encoding);
        constexpr bool isInverted = std::is_same_v<Generator, InvertedNolicv3Generator>;
        if (m_preset == "free")
            logDbg(isInverted ? "InvertedNolicv3NodeBase::generateLut: Using custom parameters"
                              : "Nolicv3NodeBase::generateLut: Using custom parameters");
        else
            logDbg(isInverted ? "InvertedNolicv3NodeBase::generateLut: Using preset 'Orvel' with %f ASA"
                              : "Nolicv3NodeBase::generateLut: Using preset 'Orvel' with %f ASA",
                   m_asa);
        return m_generator.lutFor(encoding, m_maxValue, static_cast<float>(m_asa));
    }
    bool mapsAlphaOnGpu() const override { return true; }

    Generator m_generator;
    Nolicv3Parameters m_encoding;
    std::string m_preset = "Orvel";
    double m_asa = initialAsa;
    int m_maxValue = 65535;
};
using Nolicv3 = Nolicv3Operation<Nolicv3Generator, 400>;
using InvertedNolicv3 = Nolicv3Operation<InvertedNolicv3Generator, 1600>;

}

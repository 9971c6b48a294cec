/*
 * Encodes linear signal as a logarithm with a straight line at and below black, and offers it as a
 * table generator and as an image operation. The constructor folds the exposure index into a gain
 * and two toe constants, so that encoding needs only the signal. The operation resolves its preset
 * to a parameter set and passes it to the generator, which refills its table only when a value
 * differs from the last call.
 */
#include "nodes/curves/Nolic.h"

#include <cmath>

namespace Kova
{
namespace
{

constexpr NolicParameters orvelParameters;
constexpr NolicParameters zarnParameters{
    200, 16.0F / 4095.0F, 10.0F / 4095.0F, 147.0F / 4095.0F, 300.0F / 1023.0F, 470.0F / 1023.0F};

}

const NolicParameters& nolicPreset(const std::string& preset, const NolicParameters& own)
{
    if (preset == "Orvel")
        return orvelParameters;
    if (preset == "Zarn1" || preset == "Zarn2")
        return zarnParameters;
    if (preset == "free")
        return own;
    throw ErrorValue("invalid preset %s", preset);
}

// An exposure index of 0 or less counts as the nominal speed, a relative exposure of 1.
NolicCurve::NolicCurve(const NolicParameters& parameters, double exposureIndex)
    : m_parameters(parameters), m_exposure(exposureIndex > 0 ? exposureIndex / parameters.nominalSpeed : 1.0)
{
    checkNominalSpeed(parameters.nominalSpeed);
    // The camera computes these constants in single precision.
    constexpr float ln2 = 0.69314718F;
    constexpr float lossPerThreeStops = 1.0F - 0.89F;
    constexpr float toeStep = 1.0F / 4095.0F;
    // Each doubling of the exposure takes 0.11 / 3 off the factor: index 1600 at nominal speed 400
    // is two doublings and gives 1 - 0.22 / 3, about 0.927. The next two lines call logarithm(),
    // which reads this gain, so it has to be set first.
    m_gain = (1.0 - std::log(m_exposure) / ln2 * lossPerThreeStops / 3.0) * parameters.encodingGain;
    m_blackCode = logarithm(0.0);
    m_toeStep = logarithm(toeStep * m_exposure) - m_blackCode;
}

double NolicCurve::logarithm(double aboveBlack) const
{
    const NolicParameters& p = m_parameters;
    return std::log10((aboveBlack + p.blackOffset) / (p.midGraySignal + p.blackOffset)) * m_gain + p.encodingOffset;
}

double NolicCurve::encode(double signal) const
{
    const double black = m_parameters.blackSignal;
    // At black itself the line's first term is zero and leaves m_blackCode, which is also where
    // the logarithm starts. With the default constants at index 400, signal 0 gives about 0.121 -
    // 16 * 0.025, which is negative, and the lower limit lifts it to 0.
    if (signal > black)
        return logarithm((signal - black) * m_exposure);
    // The straight line through black, but no lower than the same 12-bit code in 10 bits.
    return std::max((4095.0 * signal - 4095.0 * black) * m_toeStep + m_blackCode, 4095.0 * signal / 1023.0);
}

void fillNolic(std::uint16_t* entries, const NolicParameters& parameters, int maxValue, float exposureIndex)
{
    const NolicCurve curve(parameters, exposureIndex);
    // The index spans 0 to 65535 whatever maxValue is, which scales the codes alone; fillScaled()
    // would scale both sides.
    fillEntries(entries, [&](int i) { return curve.encode(static_cast<float>(i) / 65535.0F) * maxValue; });
}

const ParameterTable<Nolic>& Nolic::parameters()
{
    static const ParameterTable<Nolic> table =
        ParameterTable<Nolic>{
            Parameter<Nolic>("preset", &Nolic::m_preset, "Orvel").allowed({"Orvel", "Zarn1", "free"}),
            {"Asa", &Nolic::m_asa, "400.000000"},
            {"maxValue", &Nolic::m_maxValue, "65535"},
        }
            .with(numberParameters(&Nolic::m_encoding))
            .marking(&Nolic::m_lutDirty);
    return table;
}

const SKlut<std::uint16_t>& Nolic::generateLut()
{
    logPreset(m_preset, "NolicNodeBase::generateLut: Using preset 'Orvel'",
              "NolicNodeBase::generateLut: Using preset 'Zarn1/Zarn2'",
              "NolicNodeBase::generateLut: Using custom parameters");
    return m_generator.lutFor(nolicPreset(m_preset, m_encoding), m_maxValue, static_cast<float>(m_asa));
}

}

#pragma once

#include "nodes/curves/Nolic.h"
#include "nodes/curves/ToneMapCurve.h"

namespace Kova
{

/// Stretches a curve over the camera signal so that black lies at 1024 and full signal at 65535.
template <class Curve>
void fillVideoRange(std::uint16_t* entries, double blackSignal, double rounding, const Curve& curve)
{
    constexpr double blackLevel = 1024.0 / 65535.0;
    const double low = curve(blackSignal);
    const double scale = scaleToRange(low, curve(1.0), 1.0 - blackLevel);
    fillEntries(entries, [&](int i) { return ((curve(i / 65535.0) - low) * scale + blackLevel) * 65535.0 + rounding; });
}

void fillCamera2VideoCurve(std::uint16_t* entries, const NolicParameters& encoding, double exposureIndex,
                           const ToneCurveShape& shape, int inputBits);
using Camera2VideoCurveGenerator = CurveGenerator<fillCamera2VideoCurve>;

/// From linear camera signal to video in one table: logarithmic encoding, tone curve, black at 1024.
class Camera2VideoCurve : public CurveOperation
{
public:
    static const ParameterTable<Camera2VideoCurve>& parameters();

    void compute(const Image& input, Image& output, Frame& frame) const override;

private:
    const SKlut<std::uint16_t>& generateLut() override;

    Camera2VideoCurveGenerator m_generator;
    NolicParameters m_encoding;
    ToneCurveShape m_shape;
    std::string m_preset = "Orvel";
    double m_asa = 400;
    int m_maxValue = 65535; ///< taken, but the curve always spans 16 bits
    int m_lutBitDepth = 16;
};

}

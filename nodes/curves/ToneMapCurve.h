#pragma once

#include "nodes/curves/CurveOperation.h"
#include "nodes/curves/LutGenerator.h"

namespace Kova
{

/// Knee shapes the shadows, roll the highlights; gamma is an exponent over all.
struct ToneCurveShape
{
    double gamma = 1.0;
    double knee = 1.0;
    double roll = 1.0;

    static constexpr NumberField<ToneCurveShape> fields[] = {
        {"gamma", &ToneCurveShape::gamma}, {"knee", &ToneCurveShape::knee}, {"roll", &ToneCurveShape::roll}};
    bool operator==(const ToneCurveShape& other) const { return equalNumbers(*this, other); }
};

/// The shape for a preset, or the node's own for "free".
const ToneCurveShape& toneCurvePreset(const std::string& preset, const ToneCurveShape& own);

/// The first tone curve: code value to video level, both 0 to 1.
class ToneCurve
{
public:
    explicit ToneCurve(const ToneCurveShape& shape);
    double evaluate(double code) const;

private:
    struct Knot
    {
        double x;
        double y;
        double slope;
    };
    std::array<Knot, 5> m_knots;
    double m_gamma;
};

void fillToneMapCurve(std::uint16_t* entries, const ToneCurveShape& shape, int maxValue);
using ToneMapCurveGenerator = CurveGenerator<fillToneMapCurve>;

class ToneMapCurve : public CurveOperation
{
public:
    static const ParameterTable<ToneMapCurve>& parameters();

private:
    const SKlut<std::uint16_t>& generateLut() override;

    ToneMapCurveGenerator m_generator;
    ToneCurveShape m_shape;
    std::string m_preset = "Orvel";
    int m_maxValue = 65535;
};

}

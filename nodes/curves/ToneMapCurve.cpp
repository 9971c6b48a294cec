/*
 * Turns a tone curve, shaped by knee, roll and gamma, into a table indexed by 16-bit code values.
 * generateLut picks the shape that belongs to the preset and passes it to the generator, whose
 * fill function builds one ToneCurve and evaluates it for the entries. The curve is a chain of
 * cubic pieces between five knots, with gamma applied to the result.
 */
#include "nodes/curves/ToneMapCurve.h"

#include <cmath>

namespace Kova
{

const ToneCurveShape& toneCurvePreset(const std::string& preset, const ToneCurveShape& own)
{
    // Static because it is returned by reference. For "free" the result refers to the caller's own
    // shape and lives no longer than that.
    static constexpr ToneCurveShape builtIn;
    if (preset == "Orvel" || preset == "Zarn1" || preset == "Zarn2")
        return builtIn;
    if (preset == "free")
        return own;
    throw ErrorValue("invalid preset %s", preset);
}

// With knee at 1 the second knot has height 0.14 + 0.03 = 0.17 and slope 1.208 - 0.052 = 1.156.
// The slope of the middle knot depends on knee and roll together.
ToneCurve::ToneCurve(const ToneCurveShape& shape)
    : m_knots{{{0.0, 0.0, 0.266F + 0.1F * shape.knee},
               {0.256F, 0.14F + 0.03F * shape.knee, 1.208F - 0.052F * shape.knee},
               {0.391F, 0.4F, 2.3986F - 0.15725F * (shape.knee + shape.roll)},
               {0.606F, 0.86F - 0.03F * shape.roll, 1.2591F + 0.2331F * shape.roll},
               {1.0, 1.0, 0.055F + 0.05F * shape.roll}}},
      m_gamma(shape.gamma)
{}

double ToneCurve::evaluate(double code) const
{
    if (code < 0.0)
        return 0.0;
    const auto end =
        std::find_if(m_knots.begin() + 1, m_knots.end(), [code](const Knot& knot) { return code < knot.x; });
    // Codes from 1.0 up lie beyond the last knot, so no piece is left to evaluate.
    if (end == m_knots.end())
        return 1.0;
    const Knot& a = *(end - 1);
    const Knot& b = *end;
    const double width = b.x - a.x;
    const double t = (code - a.x) / width;
    const double s = 1.0 - t;
    // Cubic Hermite form: t = 0 gives a.y and t = 1 gives b.y. The slopes are per unit of code,
    // hence the factor width.
    const double level = (3.0 - 2.0 * t) * t * t * b.y + (1.0 + 2.0 * t) * s * s * a.y + t * width * s * s * a.slope -
                         t * t * width * s * b.slope;
    return std::pow(level, m_gamma);
}

void fillToneMapCurve(std::uint16_t* entries, const ToneCurveShape& shape, int maxValue)
{
    const ToneCurve curve(shape);
    fillEntries(entries, [&](int i) { return curve.evaluate(static_cast<float>(i) / 65535.0F) * maxValue; });
}

const ParameterTable<ToneMapCurve>& ToneMapCurve::parameters()
{
    static const ParameterTable<ToneMapCurve> table =
        ParameterTable<ToneMapCurve>{
            Parameter<ToneMapCurve>("preset", &ToneMapCurve::m_preset, "Orvel").allowed({"Orvel", "Zarn1", "free"}),
            {"maxValue", &ToneMapCurve::m_maxValue, "65535"},
        }
            .with(numberParameters(&ToneMapCurve::m_shape))
            .marking(&ToneMapCurve::m_lutDirty);
    return table;
}

const SKlut<std::uint16_t>& ToneMapCurve::generateLut()
{
    logPreset(m_preset, "ToneMapCurveNodeBase::generateLut: Using preset 'Orvel'",
              "ToneMapCurveNodeBase::generateLut: Using preset 'Zarn1/Zarn2'",
              "ToneMapCurveNodeBase::generateLut: Using custom parameters");
    return m_generator.lutFor(toneCurvePreset(m_preset, m_shape), m_maxValue);
}

}

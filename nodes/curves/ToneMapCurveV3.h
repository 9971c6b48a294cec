#pragma once

#include "nodes/curves/Nolicv3.h"

namespace Kova
{

/// The tone curve of the camera: code value to video level, both 0 to 1. Knee shapes the shadows, shoulder the
/// highlights; 0.5 leaves the built-in curve.
class ToneMapSpline
{
public:
    static constexpr double builtInShape = 0.5;

    ToneMapSpline(double knee, double shoulder);
    double evaluate(double code) const;

private:
    struct Knot
    {
        double x;
        double y;
        double slope;
        double quadratic = 0.0; ///< coefficients up to the next knot
        double cubic = 0.0;
    };
    std::array<Knot, 6> m_knots;
};

/// The entries of a tone curve of 12-bit levels that replaces the spline; empty for the spline.
using LookTable = std::vector<std::uint16_t>;

void fillToneMapCurveV3(std::uint16_t* entries, double knee, double shoulder, int exposureIndex,
                        const Nolicv3Parameters& encoding, int maxValue, const LookTable& lookTable);

/// From the logarithmic encoding to linear light of the display: black at 5/4095, the brightest signal at 1.
class ToneMapCurveV3Generator : public CurveGenerator<fillToneMapCurveV3>
{
public:
    /// The tone curve alone, 4096 entries of 12 bits, for hosts that show it.
    SKlut<std::uint16_t> getDisplayLut() const;
};

class ToneMapCurveV3 : public CurveOperation
{
public:
    static const ParameterTable<ToneMapCurveV3>& parameters();

    void takeOverFrom(const NodeOperation& twin) override;
    /// Also publishes the display table, an empty one after a failure.
    void prepare(Frame& frame, const ImageShape& input) override;

private:
    bool setLookLutData(const boost::any& value);
    const SKlut<std::uint16_t>& generateLut() override;
    LookTable lookTable();

    ToneMapCurveV3Generator m_generator;
    Nolicv3Parameters m_encoding;
    std::string m_preset = "Orvel";
    double m_knee = ToneMapSpline::builtInShape;
    double m_shoulder = ToneMapSpline::builtInShape;
    int m_asa = 400;
    std::string m_toneMapping = "Camera";
    std::string m_lookLut; ///< a file, read whenever the table is made anew
    SKlut<std::uint16_t> m_lookLutData{0, 0};
    int m_maxValue = 65535;
};

}

#pragma once

#include "nodes/color/matrix/ColorMatrixAdaptive.h"

namespace Kova
{

/// The adaptive matrix whose fade is given as a straight line over the saturation, not by two thresholds.
class ColorMatrixAdaptiveGainOffs : public ColorMatrixAdaptive
{
public:
    static const ParameterTable<ColorMatrixAdaptiveGainOffs>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    int computedPlanes() const override { return 3; }
    void compute(const Image& input, Image& output, Frame& frame) const override;
    void row(ConstRows in, Rows out, int width, int y) const override;

private:
    static constexpr int fixedPoint = 0;
    static constexpr int floatingPoint = 1;

    double m_gain = 2.0;          ///< slope of the share that a pixel keeps of its own colour
    double m_offs = 512.0;        ///< taken off that share, in 4096ths
    int m_algorithm = fixedPoint; ///< the GPU always draws in floating point
};

}

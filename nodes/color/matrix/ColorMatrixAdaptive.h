#pragma once

#include "nodes/color/matrix/ColorMatrix.h"

namespace Kova
{

/// A colour matrix that leaves strongly coloured pixels as they are.
class ColorMatrixAdaptive : public ColorMatrix
{
public:
    static const ParameterTable<ColorMatrixAdaptive>& parameters();

    /// Also with the identity matrix a new image is logged, so `compute` must run.
    bool isIdentity() const override { return false; }
    int computedPlanes() const override { return ColorMatrix::isIdentity() ? 0 : 3; }
    void compute(const Image& input, Image& output, Frame& frame) const override;
    void row(ConstRows in, Rows out, int width, int y) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

protected:
    double m_lowThreshold = 0.5;      ///< up to this saturation the matrix acts fully
    double m_highThreshold = 0.75;    ///< from this saturation on not at all
    double m_negativeValueGain = 1.0; ///< only on the CPU
};

}

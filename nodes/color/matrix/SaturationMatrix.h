#pragma once

#include "nodes/color/matrix/ColorMatrix.h"

namespace Kova
{

/// A colour matrix that also moves colours towards, or away from, their grey value.
class SaturationMatrix : public ColorMatrix
{
public:
    static const ParameterTable<SaturationMatrix>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    void compute(const Image& input, Image& output, Frame& frame) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    ColorMatrix3 m_base = identityMatrix;
    double m_saturation = 1.0;
    double m_redWeight = 1.0;
    double m_greenWeight = 1.0;
    double m_blueWeight = 1.0;
};

}

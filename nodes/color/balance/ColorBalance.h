#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"

namespace Kova
{

/// Multiplies around the black level, and rounds.
void multiplySamples(const std::uint16_t* in, std::uint16_t* out, int width, double factor, double blackLevel);
/// The same for red, green and blue of a texture. Alpha becomes 1.
GpuPass multiplyingPass(const std::array<double, 3>& factors, int blackLevel);

/// Multiplies red, green and blue by a factor each, around the black level.
class ColorBalance : public ImageOperation
{
public:
    static const ParameterTable<ColorBalance>& parameters();

    bool isIdentity() const override { return m_factors == std::array<double, 3>{1.0, 1.0, 1.0}; }
    void row(ConstRows in, Rows out, int width, int y) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

protected:
    std::array<double, 3> m_factors{1.0, 1.0, 1.0};
    int m_blackLevel = 0;
};

}

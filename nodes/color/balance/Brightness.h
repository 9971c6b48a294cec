#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"

namespace Kova
{

/// Multiplies by one factor around the black level: on the CPU every plane, alpha too.
class Brightness : public ImageOperation
{
public:
    static const ParameterTable<Brightness>& parameters();

    void compute(const Image& input, Image& output, Frame& frame) const override;
    void row(ConstRows in, Rows out, int width, int y) const override;
    int computedPlanes() const override { return allPlanes; }
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    double m_factor = 1.0;
    int m_blackLevel = 0;
};

}

#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"
#include "nodes/shared/BayerPattern.h"

namespace Kova
{

/// Shows a mosaic in the colours of its filters: each sample goes into its own plane, and the other two are black
/// there.
class BayerPatternColors : public ImageOperation
{
public:
    static const ParameterTable<BayerPatternColors>& parameters();

    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    ImageShape outputShape(const ImageShape& input) const override { return {3, input.rows, input.cols}; }
    void row(ConstRows in, Rows out, int width, int y) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    bool setPattern(const std::string& text);

    BayerPattern m_pattern{"grbg"};
};

}

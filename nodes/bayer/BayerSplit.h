#pragma once

#include "nodes/bayer/PatternOperation.h"

namespace Kova
{

/// Takes a mosaic apart into four planes of half its size: red, upper green, blue, lower green.
class BayerSplit : public PatternOperation
{
public:
    static const ParameterTable<BayerSplit>& parameters();

    ImageShape outputShape(const ImageShape& input) const override { return {4, input.rows / 2, input.cols / 2}; }
    void compute(const Image& input, Image& output, Frame& frame) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;
};

}

/*
 * Turns four planes into a single one with twice the rows and columns, with `prepare` turning away
 * inputs that have fewer than four planes.
 */
#pragma once

#include "nodes/bayer/PatternOperation.h"

namespace Kova
{

/// Puts the four planes of BayerSplit together again.
class BayerCombine : public PatternOperation
{
public:
    static const ParameterTable<BayerCombine>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    ImageShape outputShape(const ImageShape& input) const override { return {1, 2 * input.rows, 2 * input.cols}; }
    void compute(const Image& input, Image& output, Frame& frame) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;
};

}

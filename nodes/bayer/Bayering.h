#pragma once

#include "nodes/bayer/PatternOperation.h"

namespace Kova
{

/// Makes a mosaic of a colour image. The two kinds of green site may get a gain and an offset of their own.
class Bayering : public PatternOperation
{
public:
    static const ParameterTable<Bayering>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    ImageShape outputShape(const ImageShape& input) const override { return {1, input.rows, input.cols}; }
    void row(ConstRows in, Rows out, int width, int y) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    struct Response
    {
        double gain = 1.0;
        int offset = 0;
    };

    Response responseAt(BayerPattern::Position site) const;

    Response m_greenInRedRow;
    Response m_greenInBlueRow;
};

}

#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "nodes/scale/ResizeNodeBase.h"

namespace Kova
{

/// The GPU half of Resize. It has positions of its own and three methods: any code but those for bilinear and bicubic
/// takes the nearest pixel.
class ResizeGpu : public ResizeNodeBase
{
public:
    static const ParameterTable<ResizeGpu>& parameters();

    explicit ResizeGpu(bool hasFixedOutputSize) : ResizeNodeBase(hasFixedOutputSize, -1, -1) {}

    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    /// One direction of the picture.
    struct Line
    {
        int input;
        int remainder; ///< of the input, after the cut
        int offset;
        int output;
    };

    ImageShape wantedSize(const ErrorObject& node, const ImageShape& input) const;
    int taps() const { return m_method == Bilinear ? 2 : m_method == Bicubic ? 4 : 1; }
    /// A row for each output pixel: its first input pixel, then the weight of each tap.
    std::vector<float> windows(const Line& line) const;
};

}

#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"
#include "nodes/bayer/BayerXtcLuts.h"
#include "nodes/shared/BayerPattern.h"

namespace Kova
{

/// What happens to a mosaic of 12-bit codes before debayering, in one pass: expansion to 16 bits, cross-talk
/// correction, white balance, compression to 12 bits, mirrored margins. The result is that of the single nodes, bit for
/// bit.
class PrepDebayer : public ImageOperation
{
public:
    static const ParameterTable<PrepDebayer>& parameters();

    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    bool namesNodeInPortError() const override { return false; }
    void prepare(Frame& frame, const ImageShape& input) override;
    ImageShape outputShape(const ImageShape& input) const override
    {
        return {1, input.rows + 2 * m_overscan, input.cols + 2 * m_overscan};
    }
    void compute(const Image& input, Image& output, Frame& frame) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input);

private:
    using Mosaic = Tobrik::matrix<std::uint16_t>;

    bool setPattern(const std::string& text);
    bool setPreset(const std::string& preset);
    bool correctsCrossTalk() const { return m_preset != "off"; }
    double gainAt(int x, int y) const;
    void updateXtcLuts(const ErrorObject& node);
    void processStripe(const Mosaic& codes, Mosaic& framed, const Stripe& stripe, const Frame& frame) const;

    BayerPattern m_pattern{"GRBG"};
    int m_bitDepth = 16;
    int m_dataOffset = 256;
    int m_overscan = 8;
    double m_red = 1.0;
    double m_green = 1.0;
    double m_blue = 1.0;
    bool m_tetrahedral = false;
    std::string m_lutFile;
    std::string m_preset = "OrvelDefault";

    bool m_lutsAreStale = true;
    BayerXtcLuts m_luts;
    XtcIndexTable m_index;
};

}

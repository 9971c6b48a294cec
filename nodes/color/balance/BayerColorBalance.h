#pragma once

#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"
#include "nodes/shared/MosaicPass.h"

namespace Kova
{

/// White balance on the sensor mosaic: each sample is multiplied by the factor of its colour, around the black level.
class BayerColorBalance : public ImageOperation
{
public:
    static const ParameterTable<BayerColorBalance>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    ImageShape outputShape(const ImageShape& input) const override;
    void compute(const Image& input, Image& output, Frame& frame) const override;
    int computedPlanes() const override { return allPlanes; }
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    bool setPattern(const std::string& text);
    void deriveCellGains();

    double m_red = 1.0;
    double m_green = 1.0;
    double m_blue = 1.0;
    int m_blackLevel = 0;
    std::string m_pattern;
    int m_bitDepth = 16;
    int m_outputChannels = 0; ///< 0: as many as the input has
    int m_overscan = 0;       ///< width of the mirrored border that the output gets on each side

    bool m_gainsAreStale = true;
    CellGains m_cellGains{};
};

}

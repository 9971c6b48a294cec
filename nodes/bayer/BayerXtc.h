#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"
#include "nodes/bayer/BayerXtcLuts.h"

namespace Kova
{

/// Removes the cross-talk between neighbouring sites from the green ones of a mosaic whose cells have them at top left
/// and bottom right. How much depends on the site itself and on the means of its horizontal and vertical neighbours.
class BayerXtc : public ImageOperation
{
public:
    static const ParameterTable<BayerXtc>& parameters();

    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    void prepare(Frame& frame, const ImageShape& input) override;
    ImageShape outputShape(const ImageShape& input) const override { return {1, input.rows, input.cols}; }
    void compute(const Image& input, Image& output, Frame& frame) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input);

private:
    std::string m_preset = "OrvelDefault";
    std::string m_lutFile;
    int m_dataOffset = 256;
    bool m_tetrahedral = false;

    bool m_lutsAreStale = true;
    bool m_indexIsStale = true;
    BayerXtcLuts m_luts;
    XtcIndexTable m_index;
};

}

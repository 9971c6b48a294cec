#pragma once

#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"
#include "nodes/bayer/deadpixel/RepairRules.h"
#include "nodes/shared/BayerPattern.h"

namespace Kova
{

/// Repairs the marked sites of a mosaic; some of its methods seek outliers among the others too.
class BayerDeadPixel : public ImageOperation
{
public:
    /// Refuses messages in the name of the type, not in that of the node.
    struct Parameters : ParameterTable<BayerDeadPixel>
    {
        using ParameterTable::ParameterTable;
        MessageResult receiveMsg(BayerDeadPixel& owner, const ErrorObject& node, const NodeMessage& message) const;
    };

    static const Parameters& parameters();
    /// No method reads the mask, so it may stay unconnected.
    static std::vector<std::string> inPorts() { return {"in", "mask"}; }

    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    void prepare(Frame& frame, const ImageShape& input) override;
    ImageShape outputShape(const ImageShape& input) const override { return {1, input.rows, input.cols}; }
    void compute(const Image& input, Image& output, Frame& frame) const override;

private:
    BayerPattern::Type m_pattern = BayerPattern::Type::GRBG;
    int m_method = 0;               ///< a row of the table of methods
    double m_sameColorLimit = 37.5; ///< in percent of the level above the dark offset
    double m_weakLimit = 125.0;
    double m_weakAlpha = 0.84375;
    int m_darkOffset = 1024;
    int m_visualized = 0;
    RepairSettings::Extra m_extra = RepairSettings::Extra::Off;
};

}

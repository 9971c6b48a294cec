#pragma once

#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"

namespace Kova
{

/// Replaces the sites of a mosaic that a defect map, the second input, marks, by an estimate that follows edges. Green
/// is taken to lie at the top left of the colour cell.
class BayerDeadPixelVusk : public ImageOperation
{
public:
    static const ParameterTable<BayerDeadPixelVusk>& parameters();
    static std::vector<std::string> inPorts() { return {"in0", "in1"}; }

    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    bool namesNodeInPortError() const override { return false; }
    bool knowsDisable() const override { return false; }
    void prepare(Frame& frame, const ImageShape& input) override;
    void compute(const Image& input, Image& output, Frame& frame) const override;
    int computedPlanes() const override { return allPlanes; }

private:
    int m_maxValue = 4095; ///< of an estimate
    int m_method = 0;      ///< there is only one
};

}

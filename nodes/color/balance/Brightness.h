#pragma once

#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"

namespace Kova
{

/// Multiplies every plane, alpha too, by one factor around the black level.
class Brightness : public ImageOperation
{
public:
    static const ParameterTable<Brightness>& parameters();

    void compute(const Image& input, Image& output, Frame& frame) const override;
    void row(ConstRows in, Rows out, int width, int y) const override;
    int computedPlanes() const override { return allPlanes; }

private:
    double m_factor = 1.0;
    int m_blackLevel = 0;
};

}

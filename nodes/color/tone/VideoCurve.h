#pragma once

#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"

namespace Kova
{

/// From linear light to video or back, in every plane: a power curve that starts as a straight line.
class VideoCurve : public ImageOperation
{
public:
    static const ParameterTable<VideoCurve>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    void row(ConstRows in, Rows out, int width, int y) const override;
    int computedPlanes() const override { return allPlanes; }

private:
    double m_gamma = 0.45;
    double m_blackGain = 4.5;   ///< slope of the line
    double m_whiteGain = 1.099; ///< factor of the power
    bool m_convertsToVideo = true;

    bool m_tableIsStale = true;
    std::vector<std::uint16_t> m_table;
};

}

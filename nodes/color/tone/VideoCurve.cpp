/*
 * Fills one table with the video curve or its inverse and looks the samples up in it. Changing a
 * parameter marks the table as stale, and `prepare` rebuilds it before `row` reads it.
 */
#include "nodes/color/tone/VideoCurve.h"

#include "nodes/shared/SampleTable.h"

#include <cmath>

namespace Kova
{
namespace
{

/// Line and power meet where they are equally steep. Values run from 0 to 1.
class VideoTransferCurve
{
public:
    // The break point is where the slope of the power, `whiteGain * gamma * x^(gamma - 1)`, equals
    // `blackGain`. The offset then lowers the power onto the line. The defaults give a break point
    // of about 0.018 and an offset of about 0.099.
    VideoTransferCurve(double gamma, double blackGain, double whiteGain)
        : m_gamma(gamma), m_blackGain(blackGain), m_whiteGain(whiteGain),
          m_breakPoint(std::pow(blackGain / (gamma * whiteGain), 1.0 / (gamma - 1.0))),
          m_offset(whiteGain * std::pow(m_breakPoint, gamma) - blackGain * m_breakPoint)
    {}

    double toVideo(double linear) const
    {
        return linear <= m_breakPoint ? m_blackGain * linear : m_whiteGain * std::pow(linear, m_gamma) - m_offset;
    }
    double toLinear(double video) const
    {
        // The limit is the break point on the video side, about 0.018 * 4.5 = 0.081 by default.
        return video <= m_breakPoint * m_blackGain ? video / m_blackGain
                                                   : std::pow((video + m_offset) / m_whiteGain, 1.0 / m_gamma);
    }

private:
    double m_gamma;
    double m_blackGain;
    double m_whiteGain;
    // Must stay declared before `m_offset`, whose initializer reads it.
    double m_breakPoint; ///< in linear light
    double m_offset;
};

}

const ParameterTable<VideoCurve>& VideoCurve::parameters()
{
    static const ParameterTable<VideoCurve> table =
        ParameterTable<VideoCurve>{
            {"gamma", "setGamma", &VideoCurve::m_gamma, "0.45"},
            {"blackGain", "setBlackGain", &VideoCurve::m_blackGain, "4.5"},
            {"whiteGain", "setWhiteGain", &VideoCurve::m_whiteGain, "1.099"},
            {"convertToVideo", "setConvertToVideo", &VideoCurve::m_convertsToVideo, "true"},
        }
            .marking(&VideoCurve::m_tableIsStale);
    return table;
}

void VideoCurve::prepare(Frame& /*frame*/, const ImageShape& /*input*/)
{
    if (!m_tableIsStale)
        return;
    const VideoTransferCurve curve(m_gamma, m_blackGain, m_whiteGain);
    m_table.resize(lutEntries);
    fillEntries(m_table.data(), [&](int i) {
        const double value = i / 65535.0;
        // The added half makes the cut to an integer round to the nearest one.
        return (m_convertsToVideo ? curve.toVideo(value) : curve.toLinear(value)) * 65535.0 + 0.5;
    });
    m_tableIsStale = false;
}

void VideoCurve::row(ConstRows in, Rows out, int width, int /*y*/) const
{
    lookUpRows(in, out, in.planes(), width, m_table.data());
}

}

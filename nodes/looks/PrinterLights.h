#pragma once

#include "graph/node/ParameterTable.h"
#include "nodes/looks/RgbTriplet.h"
#include "nodes/shared/OffsetOperation.h"

namespace Kova
{

/// The nearest integer; halves go to the even one.
int roundHalfEven(double value);

/// Adds a constant to each colour, as the lights of a film printer do.
class PrinterLights : public OffsetOperation
{
public:
    static const ParameterTable<PrinterLights>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    enum class Scaling
    {
        PrinterPoints, ///< a point is 800 code values
        PrinterLights  ///< 1 is the range of the samples
    };

    bool setTriplet(const std::string& text);

    RgbTriplet m_lights{};
    bool m_knowsTriplet = false;
    Scaling m_scaling = Scaling::PrinterLights;
    int m_sourceMode = 0; ///< kept for hosts; the lights always come from messages
    bool m_isPublished = false;
};

}

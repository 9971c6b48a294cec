/*
 * Brightens or darkens by exposure stops, one for all colours or one for each. prepare turns the
 * stops into factors, with which ColorBalance multiplies, so it has to run after a change of the
 * stops and before pixels are computed. Each parameter table also lists the gain messages of the
 * other type, with setters that throw.
 */
#include "nodes/color/balance/Gain.h"

#include "nodes/shared/FrameLog.h"

#include <cmath>

namespace Kova
{
namespace
{

/// The messages of the other type are known, but refused.
template <class Owner>
Parameter<Owner> refused(const char* message, const char* reason)
{
    // The lambda keeps only the pointer to the reason, so the text must live as long as the table,
    // as string literals do. It is passed through "%s" so that a percent sign in it is not read as
    // a format.
    return Parameter<Owner>::undeclared(message,
                                        [=](Owner&, const boost::any&) -> bool { throw ErrorValue("%s", reason); });
}

void logGains(const Frame& frame, const Image& input, const std::array<double, 3>& stops)
{
    // Stops of 0 give no message. The bound keeps the index within the three stops when there are
    // more planes.
    for (int plane = 0; plane < std::min(input.planeCount(), 3); ++plane)
        if (const double gain = stops[static_cast<std::size_t>(plane)]; gain != 0.0)
            logFrame(frame, "GainCpuNode processing %dx%dx%d, gain[%d] %f", shapeOf(input), plane, gain);
}

constexpr const char* drawingFormat = "GainGpuNode processing %dx%d, gain %f";

}

const ParameterTable<Gain>& Gain::parameters()
{
    static const ParameterTable<Gain> table{
        {"gain", "setGain", &Gain::m_stops, "0.0"},
        {"setImageDataOffsetValue", &Gain::m_blackLevel, "0"},
        refused<Gain>("setGainR", "internal error: received msgSetGainR but not in RGB gain mode"),
        refused<Gain>("setGainG", "internal error: received msgSetGainG but not in RGB gain mode"),
        refused<Gain>("setGainB", "internal error: received msgSetGainB but not in RGB gain mode"),
    };
    return table;
}

void Gain::prepare(Frame& /*frame*/, const ImageShape& /*input*/)
{
    // One stop doubles: 1 gives 2.0 and -1 gives 0.5. 0 gives exactly 1.0, which the inherited
    // isIdentity needs, as it compares without tolerance.
    m_factors.fill(std::pow(2.0, m_stops));
}

void Gain::compute(const Image& input, Image& output, Frame& frame) const
{
    logGains(frame, input, {m_stops, m_stops, m_stops});
    ImageOperation::compute(input, output, frame);
}

GpuPasses Gain::gpuPasses(Frame& frame, const ImageShape& input) const
{
    logDrawing(frame, drawingFormat, input, m_stops);
    return ColorBalance::gpuPasses(frame, input);
}

const ParameterTable<GainRgb>& GainRgb::parameters()
{
    static const ParameterTable<GainRgb> table{
        {"gainR", "setGainR", [](GainRgb& g) -> double& { return g.m_stops[0]; }, "0.0"},
        {"gainG", "setGainG", [](GainRgb& g) -> double& { return g.m_stops[1]; }, "0.0"},
        {"gainB", "setGainB", [](GainRgb& g) -> double& { return g.m_stops[2]; }, "0.0"},
        {"setImageDataOffsetValue", &GainRgb::m_blackLevel, "0"},
        refused<GainRgb>("setGain", "internal error: received msgSetGain in RGB gain mode"),
    };
    return table;
}

void GainRgb::prepare(Frame& /*frame*/, const ImageShape& /*input*/)
{
    for (std::size_t plane = 0; plane < 3; ++plane)
        m_factors[plane] = std::pow(2.0, m_stops[plane]);
}

void GainRgb::compute(const Image& input, Image& output, Frame& frame) const
{
    logGains(frame, input, m_stops);
    ImageOperation::compute(input, output, frame);
}

GpuPasses GainRgb::gpuPasses(Frame& frame, const ImageShape& input) const
{
    // The shared format has room for one gain, so the message shows that of red.
    logDrawing(frame, drawingFormat, input, m_stops[0]);
    return ColorBalance::gpuPasses(frame, input);
}

}

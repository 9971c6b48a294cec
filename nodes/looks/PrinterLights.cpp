/*
 * Turns three lights into the integer offsets that the base class adds to the colours. Single
 * messages and the triplet message write to the same m_lights, so the latest accepted one counts.
 * prepare converts them anew for each frame, and gpuPasses relies on the m_offsets that it leaves.
 */
#include "nodes/looks/PrinterLights.h"

#include <cmath>
#include <utility>

namespace Kova
{
namespace
{

/// Greater offsets would make no difference.
constexpr int offsetLimit = 65535;

}

int roundHalfEven(double value)
{
    // The remainder is taken from the nearest integer, the even one at a tie: 2.5 leaves 0.5 and
    // gives 2, while 3.5 leaves -0.5 and gives 4. The result must fit an int.
    return static_cast<int>(value - std::remainder(value, 1.0));
}

const ParameterTable<PrinterLights>& PrinterLights::parameters()
{
    using Self = PrinterLights;
    static const ParameterTable<Self> table{
        {"setPrinterPointsRed", [](Self& self) -> double& { return self.m_lights[0]; }, "0.0"},
        {"setPrinterPointsGreen", [](Self& self) -> double& { return self.m_lights[1]; }, "0.0"},
        {"setPrinterPointsBlue", [](Self& self) -> double& { return self.m_lights[2]; }, "0.0"},
        {"setPrinterPointsTriplet", &Self::setTriplet, "0.0 0.0 0.0"},
        {"sourceMode", "sourceMode", &Self::m_sourceMode,
         Choices{{{"Node", 0}, {"Header", 1}}, "Unknown source mode: '%s'"}, "Node"},
        {"scaling", "scaling", &Self::m_scaling,
         Choices{{{"PrinterLights", static_cast<int>(Scaling::PrinterLights)},
                  {"PrinterPoints", static_cast<int>(Scaling::PrinterPoints)}},
                 "Unknown scaling: '%s'"},
         "PrinterPoints"},
    };
    return table;
}

bool PrinterLights::setTriplet(const std::string& text)
{
    const RgbTriplet lights = parseTriplet(text);
    // A graph description sends the declared default after the single lights, which it must not undo.
    m_knowsTriplet = m_knowsTriplet || lights != RgbTriplet{};
    // Zeros are ignored until another triplet has arrived; from then on "0 0 0" does reset the
    // lights.
    return m_knowsTriplet && std::exchange(m_lights, lights) != lights;
}

void PrinterLights::prepare(Frame& frame, const ImageShape& /*input*/)
{
    if (!m_isPublished)
        frame.node.publish({{"setPrinterPointsTriplet", tripletText(m_lights)}});
    m_isPublished = true;

    const double unit = m_scaling == Scaling::PrinterPoints ? 800.0 : 65535.0;
    for (std::size_t color = 0; color < 3; ++color) {
        // NaN would pass through the clamp, and its conversion to int is undefined.
        const double offset = std::isnan(m_lights[color]) ? 0.0 : m_lights[color] * unit;
        // Clamping before rounding keeps huge values within int. With the unit 800, a light of
        // 0.05 gives 40.
        m_offsets[color] = roundHalfEven(std::clamp<double>(offset, -offsetLimit, offsetLimit));
    }
}

GpuPasses PrinterLights::gpuPasses(Frame& frame, const ImageShape& input) const
{
    return offsetPasses(frame, "PrinterLightsGpuNode processing %dx%d, offsets: r %d, g %d, b %d", input);
}

}

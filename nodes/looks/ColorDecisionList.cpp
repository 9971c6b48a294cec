/*
 * Applies a slope, offset and power grade through one table per channel, then an optional
 * saturation. Parameters or a frame's header supply the grade. Before a frame is processed,
 * prepare takes over a header's grade if one is awaited, publishes the settings if hosts need
 * them, and rebuilds stale tables; row and gpuPasses then just read the result. A few flags carry
 * pending work from a change of settings to the next prepare.
 */
#include "nodes/looks/ColorDecisionList.h"

#include "foundation/TargetClones.h"
#include "foundation/metadata/FileHeader.h"
#include "nodes/shared/SampleTable.h"

#include <cmath>
#include <utility>

namespace Kova
{
namespace
{

// In channel order. They begin the parameter names and also name the curves, which the shader
// calls as red(), green() and blue().
constexpr const char* colorNames[] = {"red", "green", "blue"};

/// The grade that the camera recorded. Fields of a header without a look aren't numbers.
std::optional<ColorGrade> recordedGrade(const MetaDataMap& metaData)
{
    const SharedFileHeader header = findFileHeader(metaData);
    if (!header)
        return {};
    const KovaRawMeta::LookInfo& look = header->imageContentInfo.Look;
    ColorGrade grade;
    for (std::size_t color = 0; color < 3; ++color) {
        grade.slope[color] = look.Slope[color];
        grade.offset[color] = look.Offset[color];
        grade.power[color] = look.Power[color];
        // One check does for three numbers, since a NaN or an infinity in any of them makes the
        // sum non-finite.
        if (!std::isfinite(grade.slope[color] + grade.offset[color] + grade.power[color]))
            return {};
    }
    return grade;
}

KOVARAW_CLONES
void saturateRow(std::uint16_t* __restrict red, std::uint16_t* __restrict green, std::uint16_t* __restrict blue,
                 int width, const RgbTriplet& lumaWeights, double saturation)
{
    const auto [redWeight, greenWeight, blueWeight] = lumaWeights;
    const auto sample = [](double level) { return toSample(std::min(std::max(0.0, level), 1.0) * 65535.0 + 0.5); };
    for (int x = 0; x < width; ++x) {
        // All three samples are read before the first is overwritten, because the rows are changed
        // in place.
        const double r = red[x] / 65535.0;
        const double g = green[x] / 65535.0;
        const double b = blue[x] / 65535.0;
        // Saturation 1 leaves the colour as it is and 0 gives grey. Pure red at 0.5 with a red
        // weight of 0.2126 has a grey part of 0.1063, so red becomes 0.6063 and the others 0.1063.
        const double grey = (1.0 - saturation) * (greenWeight * g + redWeight * r + blueWeight * b);
        red[x] = sample(grey + saturation * r);
        green[x] = sample(grey + saturation * g);
        blue[x] = sample(grey + saturation * b);
    }
}

}

const ParameterTable<ColorDecisionList>& ColorDecisionList::parameters()
{
    using Self = ColorDecisionList;
    static const ParameterTable<Self> table = [] {
        std::vector<Parameter<Self>> grade;
        for (const ColorGrade::Field& field : ColorGrade::fields)
            for (std::size_t color = 0; color < 3; ++color) {
                // Captures the member pointer and the index by value, so the accessor doesn't
                // depend on the loop's variables.
                const auto number = [color, values = field.values](Self& self) -> double& {
                    return (self.m_grade.*values)[color];
                };
                grade.push_back(
                    Parameter<Self>(std::string(colorNames[color]) + field.name, number, field.defaultNumber).flag(3));
            }
        // The nine grade parameters, "redSlope" to "bluePower", come first. The table as a whole
        // is tied to m_lutIsStale, which is why setSourceMode doesn't set that flag itself.
        return ParameterTable<Self>({}).with(grade).with(commonParameters<Self>()).marking(&Self::m_lutIsStale);
    }();
    return table;
}

std::vector<NodeMessage> ColorDecisionList::gradeMessages() const
{
    std::vector<NodeMessage> messages;
    for (const ColorGrade::Field& field : ColorGrade::fields)
        for (std::size_t color = 0; color < 3; ++color)
            messages.push_back(
                {std::string(colorNames[color]) + field.name, formatString("%g", (m_grade.*field.values)[color])});
    return messages;
}

bool ColorDecisionList::setSourceMode(const std::string& text)
{
    const bool isFromHeader = text == "Header";
    if (!isFromHeader && text != "Node")
        throw ErrorValue("Unknown source mode: '%s'", text);
    // Setting the same mode again must not rearm the wait for a header or touch the saved grade.
    if (isFromHeader == m_isFromHeader)
        return false;
    // Choosing "Header" just starts the wait; the grade stays until prepare meets a header that
    // has one.
    m_isFromHeader = m_awaitsHeader = isFromHeader;
    if (!isFromHeader) {
        // Puts back what takeGradeOf had saved, and empties the store. If a slope of 1.2 was
        // replaced by a header's 0.9, it is 1.2 again. Without a saved grade no header was taken,
        // and the current one stays.
        m_grade = std::exchange(m_nodeGrade, std::nullopt).value_or(m_grade);
        m_mustPublish = true;
    }
    return true;
}

void ColorDecisionList::takeGradeOf(const MetaDataMap& metaData)
{
    // A frame without a usable grade changes nothing, so the next frame is tried. The first grade
    // found ends the wait, and later headers aren't read.
    if (const auto grade = recordedGrade(metaData)) {
        m_nodeGrade = std::exchange(m_grade, *grade);
        m_awaitsHeader = false;
        m_lutIsStale = true;
        m_mustPublish = true;
    }
}

void ColorDecisionList::executeAction(const NodeMessage& action)
{
    if (action.name != "cdlFileName")
        throw ErrorValue("unknown action '%s'", action.name);
    m_cdlFileIsRequested = true;
}

void ColorDecisionList::takeOverFrom(const NodeOperation& twin)
{
    // A twin of another type makes the cast throw before anything is changed.
    const auto& other = dynamic_cast<const ColorDecisionList&>(twin);
    m_grade = other.m_grade;
    m_nodeGrade = other.m_nodeGrade;
    m_awaitsHeader = other.m_awaitsHeader;
    m_mustPublish = other.m_mustPublish;
    // The table isn't copied, so it has to be built anew from the grade taken over.
    m_lutIsStale = true;
}

void ColorDecisionList::prepare(Frame& frame, const ImageShape& /*input*/)
{
    // Has to come first, because a header's grade sets both the flag for publishing and the one
    // for the table.
    if (m_awaitsHeader)
        takeGradeOf(frame.metaData);
    if (m_mustPublish || m_publishesAtFirstFrame)
        sendSettings(frame.node);
    // Reached only when publishing succeeded; after an exception the flags still stand, and the
    // next frame tries again.
    m_mustPublish = m_publishesAtFirstFrame = false;
    if (m_lutIsStale)
        buildLut(frame.parallel, frame.node.usesGpu() ? 0 : m_globalOffset);
    m_lutIsStale = false;
}

void ColorDecisionList::sendSettings(const Node& node) const
{
    // The error is caught so that it can be logged at the node, then thrown on, which ends
    // prepare.
    const ErrorValue result = asResult([&] { node.publish(gradeMessages()); });
    if (result.isError())
        node.logError("sendSettings failed: %s", result.message());
    result.throwIfError();
}

void ColorDecisionList::buildLut(const ParallelProcessor& parallel, int globalOffset)
{
    // Asked for once, ahead of the parallel part. Derived types can supply a different grade here.
    const ColorGrade grade = effectiveGrade();
    parallel.planes(3, [&](int plane) {
        const auto color = static_cast<std::size_t>(plane);
        fillEntries(m_lut.channel(static_cast<std::uint32_t>(plane)), [&](int i) {
            // With an offset of 256, entry 256 is treated as black and entry 65535 as 65279; lower
            // entries are clamped to 0.
            const double level = clampToSampleRange(i - static_cast<double>(globalOffset)) / 65535.0;
            // Limited before the power, since a negative base with a fractional exponent would
            // give NaN. A level of 0.5 with slope 1.2, offset -0.1 and power 2 becomes 0.5, then
            // 0.25.
            const double graded = std::min(std::max(0.0, level * grade.slope[color] + grade.offset[color]), 1.0);
            return std::pow(graded, grade.power[color]) * 65535.0 + 0.5;
        });
    });
}

void ColorDecisionList::row(ConstRows in, Rows out, int width, int /*y*/) const
{
    // Planes beyond the third aren't written here. A single plane goes through the red table.
    const int planes = std::min(in.planes(), 3);
    for (int plane = 0; plane < planes; ++plane)
        lookUpSamples(in[plane], out[plane], width, m_lut.channel(static_cast<std::uint32_t>(plane)));
    // Works on the output, after the tables, and needs all three colours for the grey.
    if (m_appliesSaturation && planes == 3)
        saturateRow(out[0], out[1], out[2], width, m_lumaWeights, m_saturation);
}

GpuPasses ColorDecisionList::gpuPasses(Frame& /*frame*/, const ImageShape& input) const
{
    // Follows the same order as row: curves first, then the mix with the weighted grey.
    GpuPass pass(R"(
        void main()
        {
            vec4 source = pixel();
            vec3 color = vec3(red(source.r), green(source.g), blue(source.b));
            if (appliesSaturation != 0)
                color = color * saturation + dot(color, lumaWeights) * (1.0 - saturation);
            gl_FragColor = opaque(color);
        })");
    for (std::uint32_t color = 0; color < 3; ++color)
        pass.curve(colorNames[color], m_lut.channel(color));
    // The plane count is checked here, since the shader itself sees just the flag.
    return {pass.uniform("appliesSaturation", m_appliesSaturation && input.planes >= 3)
                .uniform("saturation", m_saturation)
                .uniform("lumaWeights", m_lumaWeights)};
}

}

/*
 * Builds quantization tables from two comma-separated texts, points and levels, and applies them
 * to images. The parser turns each text into numbers, which go to the generator with the
 * direction; the word "dump" in either text also has the table written to a file. For the default
 * points without levels, CPU rows are computed directly, though the table is generated all the
 * same. That choice is made in generateLut(), which therefore has to run before row().
 */
#include "nodes/curves/QLut.h"

#include "foundation/BasicLogger.h"

#include <cctype>

namespace Kova
{

// Cuts the text at commas and skips empty pieces: "1,,2," gives 1 and 2, and an empty text gives
// an empty list. The flag is reset on entry, so a value from an earlier call does not survive.
std::vector<int> parseQLutParameterString(const std::string& text, bool& dump)
{
    dump = false;
    std::vector<int> numbers;
    for (std::size_t start = 0, end = 0; start < text.size(); start = end + 1) {
        end = std::min(text.find(',', start), text.size());
        const std::string token = text.substr(start, end - start);
        if (token.empty())
            continue;
        if (token == "dump") {
            dump = true;
            continue;
        }
        // A token must end in a digit before it is parsed, which refuses "7x" or a trailing blank.
        // The cast is needed because isdigit is undefined for negative char values.
        const auto number = std::isdigit(static_cast<unsigned char>(token.back())) ? parseInteger(token) : std::nullopt;
        if (!number)
            throw ErrorValue("invalid Q-Lut parameter string '%s' ('%s' is not an integer)", text, token);
        // Checked before the narrowing below, so the cast to int cannot change the number.
        if (*number < 0 || *number >= lutEntries)
            throw ErrorValue("invalid Q-Lut parameter string '%s' ('%s' out of bounds)", text, token);
        numbers.push_back(static_cast<int>(*number));
    }
    return numbers;
}

const SKlut<std::uint16_t>& QLutGenerator::lutForTexts(const std::string& pointsText, const std::string& levelsText,
                                                       QLutDirection direction)
{
    bool dumpPoints = false;
    bool dumpLevels = false;
    // Levels are parsed first, so if both texts are bad the error names the levels.
    const std::vector<int> levels = parseQLutParameterString(levelsText, dumpLevels);
    const std::vector<int> points = parseQLutParameterString(pointsText, dumpPoints);
    const SKlut<std::uint16_t>& lut = lutFor(points, levels, direction);
    if (dumpPoints || dumpLevels) {
        const char* const suffix = direction == QLutDirection::Compress ? "-16to12.lut" : "-12to16.lut";
        // A failure is in the log, and none of the frame.
        (void)lut.writeFile("/tmp/" + pointsText + suffix, LutWriteMode::ByName);
    }
    return lut;
}

const ParameterTable<QLut>& QLut::parameters()
{
    static const ParameterTable<QLut> table =
        ParameterTable<QLut>{
            {"setQuantizationPoints", &QLut::m_points, defaultQuantizationPoints},
            {"setQuantizationLevels", &QLut::m_levels, ""},
        }
            .marking(&QLut::m_lutDirty);
    return table;
}

GpuPasses QLut::gpuPasses(Frame& frame, const ImageShape& input) const
{
    frame.node.logDebug("process: OpenGL %dx%dx%d", input.cols, input.rows, input.planes);
    // This path has no shortcut for the default points, unlike row().
    return CurveOperation::gpuPasses(frame, input);
}

void QLut::row(ConstRows in, Rows out, int width, int y) const
{
    if (!m_hasOctaves)
        return CurveOperation::row(in, out, width, y);
    for (int plane = 0; plane < in.planes(); ++plane)
        compandOctaves(in[plane], out[plane], width, m_direction);
}

const SKlut<std::uint16_t>& QLut::generateLut()
{
    // Compares the text, not the numbers: the default points written in another way go through the
    // table.
    m_hasOctaves = m_points == defaultQuantizationPoints && m_levels.empty();
    return m_generator.lutForTexts(m_points, m_levels, m_direction);
}

}

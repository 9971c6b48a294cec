#include "nodes/curves/QLut.h"

#include "foundation/BasicLogger.h"

#include <cctype>

namespace Kova
{
namespace
{

/// Consecutive input values, and the codes that share them out.
struct Segment
{
    int start;
    int width;
    int firstCode;
    double codesPerValue;

    std::uint16_t codeOf(int offset) const
    {
        return static_cast<std::uint16_t>(firstCode + static_cast<int>(offset * codesPerValue));
    }
};

void compress(std::uint16_t* entries, const Segment& segment)
{
    for (int k = 0; k < segment.width; ++k)
        entries[segment.start + k] = segment.codeOf(k);
}

/// A code becomes the mean of the values that share it.
void expand(std::uint16_t* entries, const Segment& segment)
{
    for (int k = 0; k < segment.width;) {
        const std::uint16_t code = segment.codeOf(k);
        std::uint32_t sum = 0;
        std::uint32_t count = 0;
        for (; k < segment.width && segment.codeOf(k) == code; ++k, ++count)
            sum += static_cast<std::uint32_t>(segment.start + k);
        entries[code] = static_cast<std::uint16_t>(sum / count);
    }
}

}

void fillQLut(std::uint16_t* entries, const std::vector<int>& points, const std::vector<int>& levels,
              QLutDirection direction)
{
    int start = 0;
    int firstCode = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const int level = i < levels.size() ? levels[i] : 1 << std::min<std::size_t>(i, 30);
        if (level < 1 || points[i] < 0 || points[i] >= lutEntries)
            throw ErrorValue("invalid quantisation segment (point %d, level %d)", points[i], level);
        const int width = points[i] + 1 - start;
        const int codes = width / level;
        if (width > 0) {
            const Segment segment{start, width, firstCode, static_cast<double>(codes) / width};
            direction == QLutDirection::Compress ? compress(entries, segment) : expand(entries, segment);
        }
        firstCode += codes;
        start = points[i] + 1;
    }
}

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
        const auto number = std::isdigit(static_cast<unsigned char>(token.back())) ? parseInteger(token) : std::nullopt;
        if (!number)
            throw ErrorValue("invalid Q-Lut parameter string '%s' ('%s' is not an integer)", text, token);
        if (*number < 0 || *number >= lutEntries)
            throw ErrorValue("invalid Q-Lut parameter string '%s' ('%s' out of bounds)", text, token);
        numbers.push_back(static_cast<int>(*number));
    }
    return numbers;
}

const ParameterTable<QLut>& QLut::parameters()
{
    static const ParameterTable<QLut> table =
        ParameterTable<QLut>{
            {"setQuantizationPoints", &QLut::m_points, "1023,2047,4095,8191,16383,32767,65535"},
            {"setQuantizationLevels", &QLut::m_levels, ""},
        }
            .marking(&QLut::m_lutDirty);
    return table;
}

const SKlut<std::uint16_t>& QLut::generateLut()
{
    bool dumpPoints = false;
    bool dumpLevels = false;
    const std::vector<int> levels = parseQLutParameterString(m_levels, dumpLevels);
    const std::vector<int> points = parseQLutParameterString(m_points, dumpPoints);
    const SKlut<std::uint16_t>& lut = m_generator.lutFor(points, levels, m_direction);
    if (dumpPoints || dumpLevels) {
        const char* const suffix = m_direction == QLutDirection::Compress ? "-16to12.lut" : "-12to16.lut";
        const ErrorValue written = lut.writeFile("/tmp/" + m_points + suffix, LutWriteMode::ByName);
        if (written.isError())
            logErr("%s", written.message());
    }
    return lut;
}

}

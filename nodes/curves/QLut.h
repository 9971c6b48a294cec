#pragma once

#include "nodes/curves/CurveOperation.h"
#include "nodes/curves/LutGenerator.h"

namespace Kova
{

enum class QLutDirection
{
    Expand,  ///< 12 to 16 bits
    Compress ///< 16 to 12 bits
};

/// Segment i ends at point i and has one code for every level[i] values; missing levels are 2 to the power i.
void fillQLut(std::uint16_t* entries, const std::vector<int>& points, const std::vector<int>& levels,
              QLutDirection direction);

class QLutGenerator : public CurveGenerator<fillQLut>
{
public:
    QLutGenerator() { setParameters({}, {}, QLutDirection::Compress); }
};

/// The numbers of a comma-separated list. The word "dump" among them sets `dump`.
std::vector<int> parseQLutParameterString(const std::string& text, bool& dump);

class QLut : public CurveOperation
{
public:
    explicit QLut(QLutDirection direction = QLutDirection::Compress) : m_direction(direction) {}
    static const ParameterTable<QLut>& parameters();

private:
    const SKlut<std::uint16_t>& generateLut() override;

    QLutDirection m_direction;
    QLutGenerator m_generator;
    /// So 16 bits fit into 12: full precision in the shadows, half as much in every further octave.
    std::string m_points = "1023,2047,4095,8191,16383,32767,65535";
    std::string m_levels;
};

}

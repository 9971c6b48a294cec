#pragma once

#include "nodes/curves/CurveOperation.h"
#include "nodes/curves/LutGenerator.h"
#include "nodes/shared/QLutCurve.h"

namespace Kova
{

/// So 16 bits fit into 12: full precision in the shadows, half as much in every further octave.
constexpr const char* defaultQuantizationPoints = "1023,2047,4095,8191,16383,32767,65535";

class QLutGenerator : public CurveGenerator<fillQLut>
{
public:
    QLutGenerator() { setParameters({}, {}, QLutDirection::Compress); }

    /// The table for points and levels as parameters give them. With "dump" in either it is also written to a file.
    const SKlut<std::uint16_t>& lutForTexts(const std::string& pointsText, const std::string& levelsText,
                                            QLutDirection direction);
};

/// The numbers of a comma-separated list. The word "dump" among them sets `dump`.
std::vector<int> parseQLutParameterString(const std::string& text, bool& dump);

class QLut : public CurveOperation
{
public:
    explicit QLut(QLutDirection direction = QLutDirection::Compress) : m_direction(direction) {}
    static const ParameterTable<QLut>& parameters();

    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;
    void row(ConstRows in, Rows out, int width, int y) const override;

private:
    const SKlut<std::uint16_t>& generateLut() override;

    QLutDirection m_direction;
    QLutGenerator m_generator;
    std::string m_points = defaultQuantizationPoints;
    std::string m_levels;
    bool m_hasOctaves = false; ///< the table is that of the default parameters
};

}

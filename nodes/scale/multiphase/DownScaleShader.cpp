#include "nodes/scale/multiphase/DownScaleShader.h"

#include <algorithm>

namespace Kova
{
namespace
{

/// The limiter is that of the CPU passes in floating point: what overshoots its window is pulled back towards the
/// nearest extreme, the more the steeper the edge is.
constexpr const char* filterText = R"(
void main()
{
    int index = along.x * position().x + along.y * position().y;
    ivec2 first = position() + along * (int(windowStart(index, 0)) - index);
    int phase = index % phases;
    vec4 sum = vec4(0.0);
    vec4 slope = vec4(0.0);
    vec4 least = vec4(1.0);
    vec4 most = vec4(0.0);
    for (int tap = 0; tap < taps; ++tap) {
        vec4 value = fetch(first + along * tap);
        sum += value * weight(tap, phase);
        slope += value * float(sign(taps / 2 - tap));
        least = min(least, value);
        most = max(most, value);
    }
    sum = clamp(sum, 0.0, 1.0);
    if (limitsRinging) {
        vec4 pull = min(abs(slope) * 16.0, 1.0);
        vec4 bounded = min(max(sum, least * 7.0 / 8.0), most * 9.0 / 8.0);
        sum = mix(sum, mix(bounded, least, pull), lessThan(sum, least));
        sum = mix(sum, mix(bounded, most, pull), greaterThan(sum, most));
    }
    gl_FragColor = clamp(sum, 0.0, 1.0);
})";

}

DownScaleShader::DownScaleShader(const MultiphaseFilterSet& set, Direction direction, bool limitsRinging)
    : m_set(set), m_direction(direction), m_limitsRinging(limitsRinging)
{
    set.check().addContext("Filter is invalid.").throwIfError();
    if (!set.PivotIsConstant)
        throw ErrorValue("Only constant pivots are supported.");
}

GpuPass DownScaleShader::pass(GpuPass::Size output) const
{
    const bool isHorizontal = m_direction == Horizontal;
    const int length = isHorizontal ? output.cols : output.rows;
    const std::string constants = formatString(
        "const ivec2 along = ivec2(%s);\nconst int taps = %d;\nconst int phases = %d;\n"
        "const bool limitsRinging = %s;",
        isHorizontal ? "1, 0" : "0, 1", m_set.numtabs, m_set.numphases, m_limitsRinging ? "true" : "false");
    return GpuPass(constants + filterText)
        .table("windowStart", length, windowStarts(length))
        .table("weight", m_set.numtabs, weights())
        .size(output.cols, output.rows);
}

/// Made here, since the positions of a file's set may pass the 32 bits of a shader's integers.
std::vector<float> DownScaleShader::windowStarts(int count) const
{
    // Floats are exact up to here, and no texture reaches so far.
    constexpr std::int64_t limit = 1 << 22;
    const std::int64_t shift = m_direction == Horizontal ? m_set.InCoordOffsetX : m_set.InCoordOffsetY;
    std::vector<float> starts;
    for (const std::int64_t base : m_set.basePositions(count))
        starts.push_back(static_cast<float>(std::clamp(base + shift - m_set.getPivot(), -limit, limit)));
    return starts;
}

std::vector<float> DownScaleShader::weights() const
{
    std::vector<float> all;
    for (int phase = 0; phase < m_set.numphases; ++phase)
        all.insert(all.end(), m_set.filters.rowAddress(phase), m_set.filters.rowAddress(phase) + m_set.numtabs);
    return all;
}

}

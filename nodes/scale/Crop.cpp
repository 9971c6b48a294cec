/*
 * Clips the requested rectangle to the picture and returns it as the area to take. prepare only
 * logs that area; nothing is stored, so area can be called on its own.
 */
#include "nodes/scale/Crop.h"

#include "nodes/shared/CopyPass.h"

namespace Kova
{

const ParameterTable<Crop>& Crop::parameters()
{
    static const ParameterTable<Crop> table{
        {"setCropX", &Crop::m_x, "0"},
        {"setCropY", &Crop::m_y, "0"},
        {"setCropDX", &Crop::m_width, "0"},
        {"setCropDY", &Crop::m_height, "0"},
    };
    return table;
}

void Crop::prepare(Frame& frame, const ImageShape& input)
{
    const Tobrik::AOI clipped = area(input);
    frame.node.logDebug("Cropping to (%ld, %ld) (%ld, %ld)", clipped.x, clipped.y, clipped.dx, clipped.dy);
}

Tobrik::AOI Crop::area(const ImageShape& input) const
{
    if (m_width < 1 || m_height < 1)
        return {0, input.rows, 0, input.cols};
    const auto end = [](int start, int length, int limit) {
        // Adds in 64 bits, because a large start and length could overflow an int.
        return static_cast<int>(std::min<std::int64_t>(std::int64_t{start} + length, limit));
    };
    const int x = std::max(m_x, 0);
    const int y = std::max(m_y, 0);
    // Measured from the unclipped start, so a part left of the picture is lost: x -10 with width
    // 100 leaves 90 columns from 0.
    const int width = end(m_x, m_width, input.cols) - x;
    const int height = end(m_y, m_height, input.rows) - y;
    return width < 1 || height < 1 ? Tobrik::AOI{} : Tobrik::AOI{y, height, x, width};
}

GpuPasses Crop::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    return {copyPass()};
}

}

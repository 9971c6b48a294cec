/*
 * Plans down-scaling on the GPU as a chain of steps in one direction each, then turns them into
 * shader passes. prepare makes the list only when a setting has changed and gpuPasses reads it, so
 * prepare has to come first. The input's size isn't part of the plan; gpuPasses derives the size
 * after each step anew on every call.
 */
#include "nodes/scale/DownScaleGpu.h"

#include "nodes/scale/OutputSize.h"

namespace Kova
{

void DownScaleGpu::prepare(Frame& /*frame*/, const ImageShape& /*input*/)
{
    if (m_isStale)
        m_steps = planSteps();
    // Cleared only after planning, so that a plan that throws is tried again at the next call.
    m_isStale = false;
}

std::vector<DownScaleGpu::Step> DownScaleGpu::planSteps()
{
    std::vector<Step> steps;
    // A stored preset of "off" gives no steps, whatever the workflow asks for.
    if (isIdentity())
        return steps;
    const auto addMain = [&](MultiphaseFilterSet filter, DownScaleShader::Direction direction, int cut) {
        filter.setInCoordOffset(m_horizontalOffset, m_verticalOffset);
        steps.push_back({std::move(filter), direction, cut});
    };
    if (m_direction != Direction::Vertical)
        addMain(referenceFilterSet(), DownScaleShader::Horizontal, m_horizontalCut);
    if (m_direction != Direction::Horizontal)
        addMain(usesVerticalRatio() ? filterSet(effectivePreset().vertical, m_filterSize, m_useTabulatedFilter)
                                    : referenceFilterSet(),
                DownScaleShader::Vertical, m_verticalCut);
    // A squeeze left by the main steps is undone last: 2:1 halves the height, 10:13 widens by the
    // 1.3 of Hawk.
    if (halvesHeight())
        steps.push_back({filterSet({2, 1}, m_filterSize, false), DownScaleShader::Vertical, 0});
    else if (widens())
        steps.push_back({filterSet({10, 13}, 9, true), DownScaleShader::Horizontal, 0});
    return steps;
}

GpuPasses DownScaleGpu::gpuPasses(Frame& /*frame*/, const ImageShape& input) const
{
    std::vector<GpuPass::Size> sizes;
    GpuPass::Size size{input.cols, input.rows};
    for (const auto& [filter, direction, cut] : m_steps) {
        int& length = direction == DownScaleShader::Horizontal ? size.cols : size.rows;
        length = scaledLength({filter.instep, filter.outstep}, length, cut);
        sizes.push_back(size);
    }
    requireOutputSize(input, size.rows, size.cols);

    GpuPasses passes;
    for (const Step& step : m_steps) {
        const DownScaleShader shader(step.filter, step.direction, m_sharpness >= m_sharpnessLimit);
        passes.push_back(shader.pass(sizes[passes.size()]));
    }
    return passes;
}

}

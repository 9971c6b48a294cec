#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "nodes/scale/multiphase/MultiphaseFilterSet.h"

namespace Kova
{

/// Applies a filter set along one direction of a texture, to all four channels alike.
class DownScaleShader
{
public:
    enum Direction
    {
        Horizontal,
        Vertical
    };

    /// Throws unless the set passes its check and has one pivot for all phases. The set must outlive the object.
    DownScaleShader(const MultiphaseFilterSet& set, Direction direction, bool limitsRinging = false);

    /// Across the direction, the size must be that of the input.
    GpuPass pass(GpuPass::Size output) const;

private:
    std::vector<float> windowStarts(int count) const;
    std::vector<float> weights() const;

    const MultiphaseFilterSet& m_set;
    Direction m_direction;
    bool m_limitsRinging;
};

}

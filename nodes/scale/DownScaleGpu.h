#pragma once

#include "nodes/scale/DownScaleNodeBase.h"
#include "nodes/scale/multiphase/DownScaleShader.h"

namespace Kova
{

/// The GPU half of DownScale. It scales and undoes a squeeze, but neither crops nor boxes. Ringing is limited up to the
/// edge, and the pass that undoes a squeeze has the sharpness and the limiter of the others.
class DownScaleGpu : public DownScaleNodeBase
{
public:
    void prepare(Frame& frame, const ImageShape& input) override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    struct Step
    {
        MultiphaseFilterSet filter;
        DownScaleShader::Direction direction;
        int cut;
    };

    std::vector<Step> planSteps();

    std::vector<Step> m_steps;
};

}

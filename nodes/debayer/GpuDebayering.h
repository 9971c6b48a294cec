#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "nodes/debayer/Debayering.h"
#include "nodes/shared/BayerPattern.h"

namespace Kova
{

/// The OpenGL half of debayering. It has one method, linear interpolation under the name "Zarn1", for every pattern,
/// size and bit depth.
class GpuDebayering : public Debayering
{
public:
    static const ParameterTable<GpuDebayering>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    bool setPattern(const std::string& text);

    BayerPattern m_pattern{"GRBG"};
    int m_threshold = 2048; ///< only stored
    std::string m_renderMode = "CUDA";
};

}

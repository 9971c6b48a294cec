/*
 * Declares the conversion to half floats with its settings, which the CPU rows and the GPU passes
 * both read, and the factory that wraps it as a plug-in.
 */
#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"
#include "nodes/shared/MatrixParameters.h"

#include <memory>

namespace Kova
{

class NodePluginInterface;

/// Scene-linear output: exposure and a colour matrix, stored as half floats.
class Aces : public BasicImageOperation<half>
{
public:
    static const ParameterTable<Aces>& parameters();

    // The matrix needs red, green and blue; alpha is optional.
    int minimumPlanes() const override { return 3; }
    bool namesNodeInPortError() const override { return false; }
    bool preparesWhileDisabled() const override { return true; }
    void prepare(Frame& frame, const ImageShape& input) override;
    void row(ConstRows in, PlaneRows<half> out, int width, int y) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    // The factor 18.0 makes this a floating-point division: 800 at a nominal speed of 400 gives
    // 36. prepare() refuses a nominal speed of 0.
    double exposure() const { return m_iso * 18.0 / m_nominalSpeed; }

    ColorMatrix3 m_matrix = identityMatrix;
    int m_iso = 400;
    int m_nominalSpeed = 400;
    int m_blackSignal = 256;
    double m_alphaScale = 1.0;
};

/// The plug-in "ACES" with this one type.
std::unique_ptr<NodePluginInterface> makeAcesPlugin();

}

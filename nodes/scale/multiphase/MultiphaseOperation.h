#pragma once

#include "nodes/scale/multiphase/DownScaleShader.h"
#include "nodes/scale/multiphase/DownscaleReference.h"

namespace Kova
{

/// Base of the node types that apply a filter set as it is, on the thread that runs the graph.
class MultiphaseOperation : public ImageOperation
{
public:
    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    int computedPlanes() const override { return allPlanes; }

    void prepare(Frame& /*frame*/, const ImageShape& input) override
    {
        if (m_filterChanged)
            updateFilter(m_filterSet);
        m_filterChanged = false;
        m_outputShape = referenceShape(input, m_filterSet);
    }
    ImageShape outputShape(const ImageShape& /*input*/) const override { return m_outputShape; }
    void compute(const Image& input, Image& output, Frame& /*frame*/) const override
    {
        downscaleReference(output, input, m_filterSet);
    }

    /// In place of `prepare`. A set that the shader refuses is made anew for the next frame.
    GpuPasses gpuPasses(Frame& /*frame*/, const ImageShape& input)
    {
        if (m_filterChanged)
            updateFilter(m_filterSet);
        const DownScaleShader horizontal(m_filterSet, DownScaleShader::Horizontal);
        const DownScaleShader vertical(m_filterSet, DownScaleShader::Vertical);
        m_filterChanged = false;
        const ImageShape output = referenceShape(input, m_filterSet);
        return {horizontal.pass({output.cols, input.rows}), vertical.pass({output.cols, output.rows})};
    }

protected:
    bool m_filterChanged = true;

private:
    /// Makes the set of the present parameters. Where it throws, the next frame tries again.
    virtual void updateFilter(MultiphaseFilterSet& set) = 0;

    MultiphaseFilterSet m_filterSet;
    ImageShape m_outputShape;
};

/// The GPU half of such a type.
template <class Twin>
struct MultiphaseGpu : Twin
{
    void prepare(Frame& /*frame*/, const ImageShape& /*input*/) override {}
};

}

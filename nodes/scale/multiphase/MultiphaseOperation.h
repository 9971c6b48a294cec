#pragma once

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

    const MultiphaseFilterSet& filterSet() const { return m_filterSet; }

protected:
    bool m_filterChanged = true;

private:
    /// Makes the set of the present parameters. Where it throws, the next frame tries again.
    virtual void updateFilter(MultiphaseFilterSet& set) = 0;

    MultiphaseFilterSet m_filterSet;
    ImageShape m_outputShape;
};

}

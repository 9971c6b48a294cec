#pragma once

#include "nodes/scale/DownScaleNodeBase.h"

#include <functional>

namespace Kova
{

/// Brings the picture to the size of a preset, undoes an anamorphic squeeze and cuts it to the shape of the final
/// frame.
class DownScale : public DownScaleNodeBase
{
public:
    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    void prepare(Frame& frame, const ImageShape& input) override;
    ImageShape outputShape(const ImageShape& input) const override;
    void compute(const Image& input, Image& output, Frame& frame) const override;
    int computedPlanes() const override { return allPlanes; }
    bool needsThreads() const override { return m_computingMethod != ComputingMethod::Reference; }

private:
    bool takes3to2Path() const;
    /// Runs a step of the default method under the context that the errors of its path have.
    void onPath(const std::function<void()>& step) const;
    void planPasses(const ImageShape& input);
    void planMainPass(int rows, int cols);
    void planExtraPass(int rows, int cols);
    void planFrame(int rows, int cols);
    void downscale(const Image& input, Image& output, const Frame& frame) const;

    // Made anew when a setting or the size of the input has changed.
    ImageShape m_plannedFor;
    std::vector<ResamplingPass> m_passes;
    Tobrik::AOI m_frame;   ///< what becomes the output of the last pass; may reach beyond it
    Tobrik::AOI m_visible; ///< what isn't black of the output
    MultiphaseFilterSet m_reference;
};

}

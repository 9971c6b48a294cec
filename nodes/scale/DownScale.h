#pragma once

#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"
#include "nodes/scale/multiphase/MultiphaseFilterSet.h"
#include "nodes/scale/passes/DownSampleXtoY.h"

#include <functional>
#include <map>
#include <string>

namespace Kova
{

/// Brings the picture to the size of a preset, undoes an anamorphic squeeze and cuts it to the shape of the final
/// frame.
class DownScale : public ImageOperation
{
public:
    static const ParameterTable<DownScale>& parameters();

    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    void prepare(Frame& frame, const ImageShape& input) override;
    ImageShape outputShape(const ImageShape& input) const override;
    bool isIdentity() const override;
    void compute(const Image& input, Image& output, Frame& frame) const override;
    int computedPlanes() const override { return allPlanes; }

private:
    enum class Workflow
    {
        Full,
        TwoK,
        Hd
    };
    enum class Aspect
    {
        Ratio131,
        Ratio133,
        Ratio178,
        Ratio185,
        Ratio239
    };
    enum class CropMode
    {
        None,
        Crop,
        Box
    };
    enum class Anamorph
    {
        None,
        Compress, ///< squeezed by 2
        Hawk      ///< squeezed by 1.3
    };
    enum class Direction
    {
        Both,
        Horizontal,
        Vertical
    };
    enum class ComputingMethod
    {
        Default,
        Reference
    };

    /// A factor by which pictures shrink. The vertical ratio also undoes a squeeze; not every preset has one.
    struct Preset
    {
        const char* text;
        Ratio ratio;
        Ratio vertical{0, 0};

        bool isOff() const { return ratio.x == 0; }
        bool keepsSize() const { return ratio.x == ratio.y; }
        bool undoesSqueezeBy2() const { return ratio.x * vertical.y * 2 == vertical.x * ratio.y && vertical.x > 0; }
    };
    static const std::vector<Preset>& presets();
    static int presetNamed(const std::string& text);
    const Preset& storedPreset() const { return presets()[static_cast<std::size_t>(m_preset)]; }
    /// The workflow may ask for another one.
    const Preset& effectivePreset() const;

    bool isTwoPassAnamorphic() const;
    const DownSampleXtoY& downsampler(Ratio ratio, int sharpness, int filterSize, bool useTabulatedFilter);
    bool takes3to2Path() const;
    /// Runs a step of the default method under the context that the errors of its path have.
    void onPath(const std::function<void()>& step) const;
    void planPasses(const ImageShape& input);
    void planMainPass(int rows, int cols);
    void planExtraPass(int rows, int cols);
    void planFrame(int rows, int cols);
    MultiphaseFilterSet referenceFilterSet();
    void downscale(const Image& input, Image& output, const Frame& frame) const;

    int m_method = 0;
    int m_sharpness = 100;
    int m_sharpnessLimit = 200;
    int m_filterMaxIterations = 100;
    Workflow m_workflow = Workflow::Full;
    Aspect m_aspect = Aspect::Ratio133;
    CropMode m_cropMode = CropMode::None;
    Anamorph m_anamorph = Anamorph::None;
    int m_preset = presetNamed("1_50");
    Direction m_direction = Direction::Both;
    int m_filterSize = 7;
    int m_horizontalCut = 0;
    int m_verticalCut = 0;
    int m_horizontalOffset = 0;
    int m_verticalOffset = 0;
    bool m_useTabulatedFilter = false;
    ComputingMethod m_computingMethod = ComputingMethod::Default;
    int m_filterVariant = 0; ///< both variants have the same kernels
    ResamplingPass::Work m_threadingStrategy = ResamplingPass::Work::Planes;

    // Made anew when a setting or the size of the input has changed.
    bool m_isStale = true;
    ImageShape m_plannedFor;
    std::map<Ratio, DownSampleXtoY> m_downsamplers;
    std::vector<ResamplingPass> m_passes;
    Tobrik::AOI m_frame;   ///< what becomes the output of the last pass; may reach beyond it
    Tobrik::AOI m_visible; ///< what isn't black of the output
    MultiphaseFilterSet m_reference;
};

}

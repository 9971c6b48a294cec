#pragma once

#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"
#include "nodes/scale/multiphase/MultiphaseFilterSet.h"
#include "nodes/scale/passes/DownSampleXtoY.h"

#include <map>
#include <string>

namespace Kova
{

/// The settings and presets of the type "DownScale", and the kernels that follow from them.
class DownScaleNodeBase : public ImageOperation
{
public:
    static const ParameterTable<DownScaleNodeBase>& parameters();

    bool isIdentity() const override { return storedPreset().isOff(); }

protected:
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
    /// Whether the vertical ratio of the preset takes the place of its ratio.
    bool usesVerticalRatio() const { return isTwoPassAnamorphic() && effectivePreset().vertical.x > 0; }
    /// Squeezes that the main pass can't undo are undone afterwards, by one of these two.
    bool halvesHeight() const { return m_anamorph == Anamorph::Compress && !isTwoPassAnamorphic(); }
    bool widens() const { return m_anamorph == Anamorph::Hawk && storedPreset().keepsSize(); }

    const DownSampleXtoY& downsampler(Ratio ratio, int sharpness, int filterSize, bool useTabulatedFilter);
    MultiphaseFilterSet filterSet(Ratio ratio, int filterSize, bool useTabulatedFilter);
    /// Of the effective preset.
    MultiphaseFilterSet referenceFilterSet();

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

    bool m_isStale = true; ///< a setting has changed

private:
    std::map<Ratio, DownSampleXtoY> m_downsamplers;
};

}

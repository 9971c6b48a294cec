/*
 * Holds the down-scaling settings and derives from them the ratios and kernels to use. The stored
 * preset is an index into one table, and effectivePreset may put another row in its place when a
 * workflow is chosen. The squeeze setting then decides between a separate vertical ratio in the
 * main pass and an extra pass afterwards. The filter functions build kernels for a ratio and keep
 * one downsampler for each. Changed settings raise m_isStale, which tells a node to plan again.
 */
#include "nodes/scale/DownScaleNodeBase.h"

#include "nodes/scale/kernels/DownScale3to2.h"

namespace Kova
{

const std::vector<DownScaleNodeBase::Preset>& DownScaleNodeBase::presets()
{
    // A ratio gives input to output samples: 3:2 makes two out of three, 10:13 enlarges. Except in
    // 1_00, a second ratio is either twice the first, as 5:2 against 5:4, or about 1.3 times, as
    // 72:37 against 3:2 (1.946 / 1.5 = 1.297). Rows without one keep 0:0, which counts as none.
    static const std::vector<Preset> table{
        {"1_00", {1, 1}, {1, 1}},
        {"1_25", {5, 4}, {5, 2}},
        {"1_28", {41, 32}, {41, 16}},
        {"1_33", {4, 3}, {8, 3}},
        {"1_37", {41, 30}, {41, 15}},
        {"1_40", {45, 32}, {135, 74}},
        {"1_41", {45, 32}, {135, 74}},
        {"1_44", {160, 111}, {15, 8}},
        {"1_50", {3, 2}, {72, 37}},
        {"1_60", {8, 5}},
        {"1_66", {5, 3}},
        {"1_71", {41, 24}},
        {"1_75", {7, 4}},
        {"1_78", {16, 9}},
        {"1_80", {9, 5}},
        {"1_82", {135, 74}},
        {"1_88", {15, 8}},
        {"1_95", {72, 37}},
        {"2_00", {2, 1}},
        {"2_50", {5, 2}},
        {"2_56", {41, 16}},
        {"2_67", {8, 3}},
        {"2_73", {41, 15}},
        {"3_00", {3, 1}},
        {"3_75", {15, 4}},
        {"2K_new", {7, 5}},
        {"0_63", {5, 8}, {5, 4}},
        {"0_64", {41, 64}, {41, 32}},
        {"0_67", {2, 3}, {4, 3}},
        {"0_68", {41, 60}, {41, 30}},
        {"0_70", {45, 64}, {135, 148}},
        {"0_72", {80, 111}, {15, 16}},
        {"0_75", {3, 4}, {36, 37}},
        {"0_77", {10, 13}},
        {"0_83", {5, 6}},
        {"0_85", {41, 48}},
        {"0_89", {8, 9}},
        {"0_91", {135, 148}},
        {"0_94", {15, 16}},
        {"0_97", {36, 37}},
        {"off", {0, 0}},
    };
    return table;
}

// Finds a row by its exact text and gives its index; an unknown text throws. effectivePreset looks
// up 1_25, 1_40 and 1_50 this way, so these rows have to stay in the table.
int DownScaleNodeBase::presetNamed(const std::string& text)
{
    for (std::size_t i = 0; i < presets().size(); ++i)
        if (text == presets()[i].text)
            return static_cast<int>(i);
    throw ErrorValue("invalid down-scaling setting '%s'", text);
}

const ParameterTable<DownScaleNodeBase>& DownScaleNodeBase::parameters()
{
    using Self = DownScaleNodeBase;
    static const ParameterTable<Self> table = [] {
        using Strategy = ResamplingPass::Work;
        // Choices store plain integers, so enum values, preset indices and the filter sizes 7, 9
        // and 15 themselves go through the same cast.
        const auto choice = [](const char* text, auto value) { return Choices::Entry{text, static_cast<int>(value)}; };
        Choices presetTexts{{}, "invalid down-scaling setting '%s'"};
        // Made from the preset table itself, so that a text gets the index that storedPreset looks
        // up.
        for (std::size_t i = 0; i < presets().size(); ++i)
            presetTexts.entries.push_back(choice(presets()[i].text, i));
        return ParameterTable<Self>{
            {"method", "setMethod", &Self::m_method, "0"},
            {"sharpness", "setSharpness", &Self::m_sharpness, "100"},
            {"workflow",
             "setWorkflow",
             &Self::m_workflow,
             {{choice("full", Workflow::Full), choice("2K", Workflow::TwoK), choice("HD", Workflow::Hd)},
              "invalid workflow '%s'"},
             "full"},
            {"aspect",
             "setAspect",
             &Self::m_aspect,
             {{choice("1_31", Aspect::Ratio131), choice("1_33", Aspect::Ratio133), choice("1_78", Aspect::Ratio178),
               choice("1_85", Aspect::Ratio185), choice("2_39", Aspect::Ratio239)},
              "invalid aspect '%s'"},
             "1_33"},
            {"cropmode",
             "setCropmode",
             &Self::m_cropMode,
             {{choice("none", CropMode::None), choice("crop", CropMode::Crop), choice("box", CropMode::Box)},
              "invalid crop mode '%s'"},
             "none"},
            {"anamorph",
             "setAnamorph",
             &Self::m_anamorph,
             {{choice("none", Anamorph::None), choice("compress", Anamorph::Compress), choice("hawk", Anamorph::Hawk)},
              "invalid anamorphic setting '%s'"},
             "none"},
            {"downscale", "setDownScale", &Self::m_preset, presetTexts, "1_50"},
            {"direction",
             "setDirection",
             &Self::m_direction,
             {{choice("Both", Direction::Both), choice("Horizontal", Direction::Horizontal),
               choice("Vertical", Direction::Vertical)},
              "invalid down-scaling direction '%s'"},
             "Both"},
            {"filterSize",
             "setFilterSize",
             &Self::m_filterSize,
             {{choice("7", 7), choice("9", 9), choice("15", 15)}, "invalid down-scaling filter size '%s'"},
             "7"},
            {"sharpnessLimit", "setSharpnessLimit", &Self::m_sharpnessLimit, "200"},
            {"filterMaxIterations", "setFilterOptMaxIterations", &Self::m_filterMaxIterations, "100"},
            {"horizontalCut", "setHorizontalCut", &Self::m_horizontalCut, "0"},
            {"verticalCut", "setVerticalCut", &Self::m_verticalCut, "0"},
            {"horizontalOffset", "setHorizontalOffset", &Self::m_horizontalOffset, "0"},
            {"verticalOffset", "setVerticalOffset", &Self::m_verticalOffset, "0"},
            {"useTabulatedFilter", "setUseTabulatedFilter", &Self::m_useTabulatedFilter, "false"},
            {"setComputingMethod",
             "setComputingMethod",
             &Self::m_computingMethod,
             {{choice("default", ComputingMethod::Default), choice("reference", ComputingMethod::Reference)},
              "invalid computing method '%s'"},
             "default"},
            {"setFilterVariant", &Self::m_filterVariant, "0"},
            {"setThreadingStrategy",
             "setThreadingStrategy",
             &Self::m_threadingStrategy,
             {{choice("planes", Strategy::Planes), choice("stripes", Strategy::Stripes)},
              "invalid parallization strategy %s"},
             "planes"},
        }
            .marking(&Self::m_isStale);
    }();
    return table;
}

const DownScaleNodeBase::Preset& DownScaleNodeBase::effectivePreset() const
{
    // The stored preset gives the ratio only in the full workflow, but in the others it still
    // decides whether the node is off and how a squeeze is undone.
    switch (m_workflow) {
    case Workflow::TwoK:
        return presets()[static_cast<std::size_t>(presetNamed(m_aspect == Aspect::Ratio239 ? "1_25" : "1_40"))];
    case Workflow::Hd:
        return presets()[static_cast<std::size_t>(presetNamed("1_50"))];
    default:
        return storedPreset();
    }
}

// Decides whether a squeeze is left to the main passes, so that no extra pass follows. Compress
// needs tabulated filters and a vertical ratio of exactly twice the other, tested without
// division: for 1_25, 5 * 2 * 2 equals 5 * 4, but for 1_50, 3 * 37 * 2 = 222 differs from 72 * 2 =
// 144. Hawk needs just a change of size; whether the preset has a vertical ratio is tested by
// usesVerticalRatio.
bool DownScaleNodeBase::isTwoPassAnamorphic() const
{
    const Preset& preset = storedPreset();
    return m_anamorph == Anamorph::Hawk
               ? !preset.keepsSize()
               : m_anamorph == Anamorph::Compress && m_useTabulatedFilter && preset.undoesSqueezeBy2();
}

const DownSampleXtoY& DownScaleNodeBase::downsampler(Ratio ratio, int sharpness, int filterSize,
                                                     bool useTabulatedFilter)
{
    // Made on first use and then kept; std::map leaves the reference valid when other ratios are
    // added. The settings are applied on each call, so a result has to be read before the same
    // ratio is asked for with other settings.
    DownSampleXtoY& downsampler = m_downsamplers.try_emplace(ratio, ratio).first->second;
    downsampler.setFilterParameters(sharpness, filterSize, useTabulatedFilter, m_filterMaxIterations);
    return downsampler;
}

MultiphaseFilterSet DownScaleNodeBase::filterSet(Ratio ratio, int filterSize, bool useTabulatedFilter)
{
    MultiphaseFilterSet set;
    set.setupFromFilterKernel(ratio, downsampler(ratio, m_sharpness, filterSize, useTabulatedFilter).getFilterSet());
    return set;
}

MultiphaseFilterSet DownScaleNodeBase::referenceFilterSet()
{
    const Ratio ratio = effectivePreset().ratio;
    // Method 1 has its own kernels for 3:2, chosen by sharpness alone; filter size and tabulated
    // filters play no part. As the effective preset is tested, the HD workflow gets them too.
    if (!(ratio == Ratio{3, 2} && m_method == 1))
        return filterSet(ratio, m_filterSize, m_useTabulatedFilter);
    MultiphaseFilterSet set;
    set.setup3to2(DownScale3to2::selectKernel(m_sharpness), DownScale3to2::kernelScale);
    return set;
}

}

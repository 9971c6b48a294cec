/*
 * Sets up a 3:2 kernel and leaves the resampling to the multiphase operation. The taps and their
 * scale come from single settings or from a named preset, and a change to the settings marks the
 * filter as changed. updateFilter resolves the preset before it sets up the filter set, so a
 * preset wins over taps given one by one. prepare and compute wrap the inherited work, so that a
 * failure is written to the node's log and then thrown on.
 */
#include "nodes/scale/DownScale32.h"

#include "nodes/scale/FailureLog.h"
#include "nodes/scale/kernels/DownScale3to2.h"

namespace Kova
{
namespace
{

struct Preset
{
    const char* name;
    std::vector<int> coefficients;
};

const std::vector<Preset>& presets()
{
    // Each row needs as many taps as the initial kernel, since the tap settings index the vector
    // that a preset replaces. The taps of the last row add up to 512.
    static const std::vector<Preset> table{
        {"Zarn2Standard", DownScale3to2::selectKernel(0)},
        {"Zarn2Sharp1", DownScale3to2::selectKernel(150)},
        {"Zarn2Sharp2", {-2, -26, -66, 66, 378, 275, -47, -59, -7}},
    };
    return table;
}

}

const std::vector<int>& DownScale32::initialCoefficients()
{
    return DownScale3to2::selectKernel(100);
}

const ParameterTable<DownScale32>& DownScale32::parameters()
{
    static const ParameterTable<DownScale32> table = [] {
        std::vector<Parameter<DownScale32>> rows;
        for (std::size_t tap = 0; tap < initialCoefficients().size(); ++tap)
            rows.emplace_back(
                formatString("setFilterCoeff%d", tap),
                [tap](DownScale32& self) -> int& { return self.m_coefficients[tap]; },
                formatString("%d", initialCoefficients()[tap]));
        rows.emplace_back("setFilterScale", &DownScale32::m_scale, "512");
        std::vector<std::string> presetNames;
        for (const Preset& preset : presets())
            presetNames.emplace_back(preset.name);
        rows.emplace_back("setPreset", &DownScale32::m_preset, "").allowed(presetNames);
        return ParameterTable<DownScale32>({}).with(rows).marking(&DownScale32::m_filterChanged);
    }();
    return table;
}

void DownScale32::resolvePreset()
{
    if (m_preset.empty() || m_preset == "custom")
        return;
    const auto preset =
        std::find_if(presets().begin(), presets().end(), [&](const Preset& row) { return m_preset == row.name; });
    if (preset == presets().end())
        throw ErrorValue("invalid filter preset '%s'", m_preset);
    // The stored values themselves are replaced, so they stay in force if the preset is later set
    // to "custom".
    m_coefficients = preset->coefficients;
    m_scale = DownScale3to2::kernelScale;
}

void DownScale32::updateFilter(MultiphaseFilterSet& set)
{
    withContext(
        [&] {
            resolvePreset();
            set.setup3to2(m_coefficients, m_scale);
        },
        "downsample filter setup failed");
}

void DownScale32::prepare(Frame& frame, const ImageShape& input)
{
    loggingFailure(frame.node, [&] { MultiphaseOperation::prepare(frame, input); });
}

void DownScale32::compute(const Image& input, Image& output, Frame& frame) const
{
    loggingFailure(frame.node, [&] { MultiphaseOperation::compute(input, output, frame); });
}

}

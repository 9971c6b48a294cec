/*
 * Builds the three plugins for scaling, cropping and resizing, each from a list of node types.
 * Some types come in pairs that share one operation and differ in the parameters they declare:
 * withoutOthers takes a full type and strikes out the keys that belong to its sibling.
 * downScale32Type and resizeType use it to make both halves of a pair from one function.
 */
#include "nodes/scale/ScalePlugins.h"

#include "Portabel/GpuNodes/GpuNode.h"
#include "nodes/scale/Crop.h"
#include "nodes/scale/DownScale.h"
#include "nodes/scale/DownScale32.h"
#include "nodes/scale/DownScaleFilterFile.h"
#include "nodes/scale/DownScaleGpu.h"
#include "nodes/scale/Resize.h"
#include "nodes/scale/ResizeGpu.h"

#include <algorithm>
#include <set>

namespace Kova
{
namespace
{

/// One of two types that share an operation. It declares neither the parameters of the other nor "disable", though its
/// nodes take them all.
template <class IsOther>
NodeInterface withoutOthers(NodeInterface type, const IsOther& isOther)
{
    type.canBeDisabled = false;
    const auto hasOtherKey = [&](const NodeMessageDefinition& parameter) { return isOther(parameter.key); };
    // remove_if only moves the kept parameters to the front, in their old order; erase then drops
    // the rest.
    type.parameters.erase(std::remove_if(type.parameters.begin(), type.parameters.end(), hasOtherKey),
                          type.parameters.end());
    return type;
}

NodeInterface downScale32Type(const char* name, NodeInterface::Version version, bool hasPresets)
{
    // With presets this drops every key but setPreset; without them it drops setPreset alone.
    return withoutOthers(twinNodeType<DownScale32, MultiphaseGpu<DownScale32>>(name, version, withoutThreading),
                         [&](const std::string& key) { return (key == "setPreset") != hasPresets; });
}

// The flag decides how both the CPU and the GPU operation find their size, so it must match the
// keys that are struck out.
NodeInterface resizeType(const char* name, bool hasFixedOutputSize, const std::set<std::string>& otherKeys)
{
    NodeInterface type = withoutOthers(imageNodeType<Resize>(name, {1, 0, 0, 6}, {}, hasFixedOutputSize),
                                       [&](const std::string& key) { return otherKeys.count(key) > 0; });
    // Unlike its twin, the GPU node can't be disabled.
    type.createGpuNode = [hasFixedOutputSize](const NodeArguments& node) {
        // The flag is captured by value because the function is called after resizeType has
        // returned. Each call builds a ResizeGpu of its own, so nodes share no settings.
        return std::make_unique<GpuNode<ResizeGpu>>(node, Capabilities{false}, ResizeGpu(hasFixedOutputSize));
    };
    // Both types know the names of the methods, but only one lists them.
    if (hasFixedOutputSize)
        for (NodeMessageDefinition& parameter : type.parameters)
            parameter.allowedValues.clear();
    return type;
}

}

std::unique_ptr<NodePluginInterface> makeDownScalePlugin()
{
    return std::make_unique<NodePluginInterface>(
        "Scale", FeatureLevel::full,
        std::vector<NodeInterface>{twinNodeType<DownScale, DownScaleGpu>("DownScale", {1, 0, 0, 19}),
                                   downScale32Type("DownScale32", {1, 0, 0, 3}, false),
                                   downScale32Type("DownScale32Preset", {1, 0, 0, 4}, true),
                                   twinNodeType<DownScaleFilterFile, MultiphaseGpu<DownScaleFilterFile>>(
                                       "DownScaleFilterFile", {1, 0, 0, 1}, withoutThreading)});
}

std::unique_ptr<NodePluginInterface> makeCropPlugin()
{
    return std::make_unique<NodePluginInterface>(
        "Crop", FeatureLevel::basic,
        std::vector<NodeInterface>{twinNodeType<Crop>("Crop", {1, 0, 0, 1}, withoutThreading)});
}

std::unique_ptr<NodePluginInterface> makeResizePlugin()
{
    // The type with a fixed size hides the fraction and scaleAnamorph, the one by scale hides
    // width and height. Keys in neither list, such as anamorphFactor, stay declared in both.
    return std::make_unique<NodePluginInterface>(
        "", FeatureLevel::withThreading,
        std::vector<NodeInterface>{
            resizeType("resample", true, {"scaleFractionNumerator", "scaleFractionDenominator", "scaleAnamorph"}),
            resizeType("ResampleByScale", false, {"width", "height"})});
}

}

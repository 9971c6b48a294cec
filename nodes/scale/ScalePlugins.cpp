#include "nodes/scale/ScalePlugins.h"

#include "nodes/scale/Crop.h"
#include "nodes/scale/DownScale.h"
#include "nodes/scale/Resize.h"

#include <algorithm>

namespace Kova
{
namespace
{

/// One of the two types that Resize serves, without the parameters of the other. The type doesn't offer "disable", but
/// its nodes know it.
NodeInterface resizeType(const char* name, bool hasFixedOutputSize, const std::vector<std::string>& otherKeys)
{
    NodeInterface type = imageNodeType<Resize>(name, {1, 0, 0, 6}, {}, hasFixedOutputSize);
    type.canBeDisabled = false;
    const auto isOther = [&](const NodeMessageDefinition& parameter) {
        return std::find(otherKeys.begin(), otherKeys.end(), parameter.key) != otherKeys.end();
    };
    type.parameters.erase(std::remove_if(type.parameters.begin(), type.parameters.end(), isOther),
                          type.parameters.end());
    return type;
}

}

std::unique_ptr<NodePluginInterface> makeDownScalePlugin()
{
    return std::make_unique<NodePluginInterface>(
        "Scale", 12, std::vector<NodeInterface>{imageNodeType<DownScale>("DownScale", {1, 0, 0, 19})});
}

std::unique_ptr<NodePluginInterface> makeCropPlugin()
{
    return std::make_unique<NodePluginInterface>(
        "Crop", 3, std::vector<NodeInterface>{imageNodeType<Crop>("Crop", {1, 0, 0, 1}, {true, false, false})});
}

std::unique_ptr<NodePluginInterface> makeResizePlugin()
{
    return std::make_unique<NodePluginInterface>(
        "", 9,
        std::vector<NodeInterface>{
            resizeType("resample", true, {"scaleFractionNumerator", "scaleFractionDenominator", "scaleAnamorph"}),
            resizeType("ResampleByScale", false, {"width", "height"})});
}

}

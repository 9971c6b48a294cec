#include "nodes/color/ColorNodesPlugin.h"

#include "nodes/color/balance/BayerColorBalance.h"
#include "nodes/color/balance/ColorBalance.h"
#include "nodes/color/balance/Gain.h"
#include "nodes/color/matrix/ColorMatrix.h"
#include "nodes/color/matrix/ColorMatrixAdaptive.h"
#include "nodes/color/matrix/SaturationMatrix.h"

namespace Kova
{

std::unique_ptr<NodePluginInterface> makeColorNodesPlugin()
{
    constexpr Capabilities withoutThreading{true, false};
    std::vector<NodeInterface> types{
        imageNodeType<ColorBalance>("ColorBalance", {1, 0, 0, 4}),
        imageNodeType<Gain>("Gain", {1, 0, 0, 4}, withoutThreading),
        imageNodeType<GainRgb>("GainRGB", {1, 0, 0, 4}, withoutThreading),
        imageNodeType<ColorMatrix>("ColorMatrix", {1, 0, 0, 9}),
        imageNodeType<ColorMatrixAdaptive>("ColorMatrixAdaptive", {1, 0, 0, 10}),
        imageNodeType<BayerColorBalance>("BayerColorBalance", {1, 0, 0, 5}),
        imageNodeType<SaturationMatrix>("SaturationMatrix", {1, 0, 0, 1}),
    };
    for (NodeInterface& type : types) {
        type.labels = {"Colors"};
        if (type.typeName.find("Matrix") != std::string::npos)
            type.labels.push_back("Matrix");
    }
    return std::make_unique<NodePluginInterface>("", 9, std::move(types), NodePluginInterface::TypeOrder::AsGiven);
}

}

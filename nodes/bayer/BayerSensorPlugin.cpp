#include "nodes/bayer/BayerSensorPlugin.h"

#include "nodes/bayer/BayerProxy.h"
#include "nodes/bayer/BayerXtc.h"
#include "nodes/bayer/UserDeadPixel.h"

namespace Kova
{

std::unique_ptr<NodePluginInterface> makeBayerSensorPlugin(NodeInterface debayering)
{
    constexpr Capabilities singleThreaded{true, false};
    return std::make_unique<NodePluginInterface>(
        "Bayer Sensor", 12,
        std::vector<NodeInterface>{
            std::move(debayering),
            imageNodeType<BayerProxy>("BayerProxy", {1, 0, 0, 4}, singleThreaded),
            imageNodeType<BayerXtc>("BayerXTC", {1, 0, 0, 5}),
            imageNodeType<UserDeadPixel>("UserDeadPixel", {1, 0, 0, 0}),
        });
}

}

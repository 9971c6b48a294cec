#include "nodes/bayer/BayerSensorPlugin.h"

#include "nodes/bayer/BayerProxy.h"
#include "nodes/bayer/BayerXtc.h"
#include "nodes/bayer/UserDeadPixel.h"
#include "nodes/debayer/Debayering.h"

namespace Kova
{

std::unique_ptr<NodePluginInterface> makeBayerSensorPlugin()
{
    constexpr Capabilities singleThreaded{true, false};
    return std::make_unique<NodePluginInterface>(
        "Bayer Sensor", 12,
        std::vector<NodeInterface>{
            imageNodeType<Debayering>("debayering", {1, 0, 0, 41}),
            imageNodeType<BayerProxy>("BayerProxy", {1, 0, 0, 4}, singleThreaded),
            imageNodeType<BayerXtc>("BayerXTC", {1, 0, 0, 5}),
            imageNodeType<UserDeadPixel>("UserDeadPixel", {1, 0, 0, 0}),
        });
}

}

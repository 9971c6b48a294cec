#include "nodes/bayer/BayerSensorPlugin.h"

#include "nodes/bayer/BayerXtc.h"

namespace Kova
{

std::unique_ptr<NodePluginInterface> makeBayerSensorPlugin()
{
    return std::make_unique<NodePluginInterface>("Bayer Sensor", 12,
                                                 std::vector<NodeInterface>{
                                                     imageNodeType<BayerXtc>("BayerXTC", {1, 0, 0, 5}),
                                                 });
}

}

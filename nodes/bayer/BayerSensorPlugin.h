#pragma once

#include "graph/node/NodePluginInterface.h"

namespace Kova
{

/// The node types that work on the sensor mosaic, and the one that turns it into colour.
std::unique_ptr<NodePluginInterface> makeBayerSensorPlugin(NodeInterface debayering);

}

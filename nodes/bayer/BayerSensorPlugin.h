#pragma once

#include "graph/NodeInterface.h"

namespace Kova
{

/// The node types that work on the sensor mosaic.
std::unique_ptr<NodePluginInterface> makeBayerSensorPlugin();

}

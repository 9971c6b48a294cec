#pragma once

#include "graph/node/NodePluginInterface.h"

namespace Kova
{

/// The types that change colours.
std::unique_ptr<NodePluginInterface> makeColorNodesPlugin();

}

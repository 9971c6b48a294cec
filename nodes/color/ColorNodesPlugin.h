#pragma once

#include "graph/NodeInterface.h"

namespace Kova
{

/// The types that change colours.
std::unique_ptr<NodePluginInterface> makeColorNodesPlugin();

}

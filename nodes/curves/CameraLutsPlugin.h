#pragma once

#include "graph/node/NodePluginInterface.h"

namespace Kova
{

/// The camera curves. Setting its value "TableLuts" to a path prefix writes the tables of the version 3 curves.
std::unique_ptr<NodePluginInterface> makeCameraLutsPlugin();

}

/*
 * Declares the function that creates the plugin with the look nodes.
 */
#pragma once

#include "graph/node/NodePluginInterface.h"

namespace Kova
{

std::unique_ptr<NodePluginInterface> makeLookPlugin();

}

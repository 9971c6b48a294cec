#pragma once

#include "graph/NodeInterface.h"

namespace Kova
{

std::unique_ptr<NodePluginInterface> makeLookPlugin();

}

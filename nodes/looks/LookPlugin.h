#pragma once

#include "graph/NodePluginInterface.h"

namespace Kova
{

std::unique_ptr<NodePluginInterface> makeLookPlugin();

}

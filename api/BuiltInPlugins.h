#pragma once

#include "graph/PluginManager.h"

namespace Kova
{

/// Makes all node types of the library known. The error names the first plug-in that was refused.
ErrorValue registerBuiltInPlugins(PluginManager& manager);

}

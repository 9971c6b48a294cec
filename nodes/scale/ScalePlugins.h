/*
 * Declares the makers of the scaling, cropping and resizing plugins; the caller owns the result.
 */
#pragma once

#include "graph/node/NodePluginInterface.h"

#include <memory>

namespace Kova
{

std::unique_ptr<NodePluginInterface> makeDownScalePlugin();
std::unique_ptr<NodePluginInterface> makeCropPlugin();
std::unique_ptr<NodePluginInterface> makeResizePlugin();

}

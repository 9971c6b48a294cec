#pragma once

#include "api/chain/ProcessingGraphSettings.h"
#include "api/settings/DownscaleModes.h"
#include "foundation/NodeMessage.h"

#include <vector>

namespace KovaRawPrivate
{

using NodeParameters = std::vector<Kova::NodeMessage>;

/// For the nodes that change the size of the picture, under the names that the node types declare.
NodeParameters downscaleParameters(const ProcessingGraphSettings& settings);
NodeParameters proxyParameters(const ProcessingGraphSettings& settings);
/// These throw where the settings call for no such crop.
NodeParameters openGateCropParameters(const ProcessingGraphSettings& settings);
NodeParameters monochromeCropParameters(const ProcessingGraphSettings& settings);

/// Whether a proxy picture gets a size of its own instead of a scale.
bool hasFixedProxySize(const ProcessingGraphSettings& settings);

}

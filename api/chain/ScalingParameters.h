#pragma once

#include "api/chain/ProcessingGraphSettings.h"
#include "api/settings/DownscaleModes.h"
#include "foundation/NodeMessage.h"

#include <vector>

namespace KovaRawPrivate
{

using NodeParameters = std::vector<Kova::NodeMessage>;

/// The parameters of the nodes that change the size of the picture, under the keys that the node types declare.
NodeParameters downscaleParameters(const ProcessingGraphSettings& settings);
NodeParameters proxyParameters(const ProcessingGraphSettings& settings);
/// These throw where the settings call for no such crop.
NodeParameters openGateCropParameters(const ProcessingGraphSettings& settings);
NodeParameters monochromeCropParameters(const ProcessingGraphSettings& settings);

/// Whether the mode gives its half-size proxy a fixed width and height, instead of scaling it by a fraction.
bool hasFixedProxySize(const ProcessingGraphSettings& settings);

}

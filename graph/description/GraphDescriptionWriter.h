#pragma once

#include "graph/ProcessorMetaGraph.h"

#include <memory>

#include <tinyxml.h>

namespace Kova
{

/// An element "ipgraph" with the nodes, their connections and the values that are in force. Of several nodes of one
/// type only the first has parameters.
std::unique_ptr<TiXmlElement> writeGraphDescription(const ProcessorMetaGraph& processor,
                                                    const NodeParameterStore& parameters);

}

#pragma once

#include "graph/ProcessorMetaGraph.h"

#include <memory>
#include <set>

#include <tinyxml.h>

namespace Kova
{

/// An element "ipgraph" with the nodes and their connections.
std::unique_ptr<TiXmlElement> writeGraphDescription(const std::vector<ProcessorMetaGraph::NodeDescription>& nodes);

/// Node type and parameter name.
using WrittenParameters = std::set<std::pair<std::string, std::string>>;

/// Adds the stored values to the nodes of such an element, unless they have been written for the node's type before.
void writeParameters(TiXmlElement& ipgraph, const NodeParameterStore& parameters, WrittenParameters& written);

}

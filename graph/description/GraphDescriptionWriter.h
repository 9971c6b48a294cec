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

/// Adds the stored parameter values to the nodes of an "ipgraph" element. A parameter is written once for each node
/// type: those in `written` are skipped, the others are added to it.
void writeParameters(TiXmlElement& ipgraph, const NodeParameterStore& parameters, WrittenParameters& written);

}

#pragma once

#include "api/chain/ProcessingGraphSettings.h"

#include <string>
#include <vector>

#include <tinyxml.h>

namespace KovaRawPrivate
{

/// Where a graph editor shows a node, in the cells of its grid.
struct NodePlace
{
    std::string id;
    std::string type;
    int col = 0;
    int row = 0;
    int colExtent = 1;
    int rowExtent = 1;
};

/// Places the nodes of an "ipgraph" element, beginning with the node that has no inputs. Each branch gets rows of its
/// own, and a node stands to the right of all its parents. Nodes that the first one doesn't lead to are left out.
std::vector<NodePlace> computeLayout(const TiXmlElement& graph);

/// The text of an "ip" document for a graph editor: the description and, with `withGrid`, places for its nodes, eight
/// to a row.
std::string exportDescription(const std::string& description, bool withGrid);
/// The same with the places of `computeLayout`. With settings, the document begins with the master control, which ties
/// an editor's controls for white balance and exposure to the nodes that depend on them.
///
/// The input node is removed from `graph` itself, because TinyXML aborts where the copy of an element runs out of
/// memory.
std::string exportLayout(TiXmlElement& graph, const ProcessingGraphSettings* settings);

}

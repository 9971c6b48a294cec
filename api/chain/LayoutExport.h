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

/// The nodes of an "ipgraph" element that its root leads to, chain after chain. Each branch has rows of its own, and a
/// node stands to the right of all its parents.
std::vector<NodePlace> computeLayout(const TiXmlElement& graph);

/// An "ip" document around a graph description, with or without its nodes on a grid.
std::string exportDescription(const std::string& description, bool withGrid);
/// An "ip" document with a graph, less its input node, and the computed layout. With settings the master control comes
/// first.
std::string exportLayout(TiXmlElement graph, const ProcessingGraphSettings* settings);

}

#pragma once

#include "api/chain/ProcessingGraphSettings.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

namespace KovaRawPrivate
{

/// The list of nodes from which the description of a decode graph is written. Each node reads the one before it.
class IpGuiLayout
{
public:
    struct GraphNode
    {
        std::string id;
        std::string type;
    };
    /// Gives the description of a node type with its default parameters; empty where there is no such type.
    using TemplateSource = std::function<std::string(const std::string& type)>;

    void addNode(const std::string& id, const std::string& type) { m_nodes.push_back({id, type}); }
    void addNode(const std::string& type) { addNode(type, type); }
    std::string lastNodeId() const { return m_nodes.empty() ? std::string() : m_nodes.back().id; }
    const std::vector<GraphNode>& nodes() const { return m_nodes; }

    /// Where a node type does the work of several consecutive nodes in one pass, replaces those by one node of it.
    void combineNodes(const ProcessingGraphSettings& settings);
    std::map<std::string, std::string> idToType() const;
    /// The whole description, in the form in which the render manager loads it.
    std::string toXml(const TemplateSource& templates) const;

private:
    std::vector<GraphNode> m_nodes;
};

}

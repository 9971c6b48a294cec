/*
 * Shortens the list of graph nodes where one node can do the work of several, and writes the list
 * as the XML of the graph. The list is a plain chain: its order alone decides the connections, as
 * toXml() makes each node the parent of the next. Combining therefore has to come before the XML
 * is written, and needs no connections to be mended.
 */
#include "api/chain/IpGuiLayout.h"

#include "api/PublicError.h"
#include "foundation/Xml.h"

#include <algorithm>

namespace KovaRawPrivate
{
namespace
{

using Nodes = std::vector<IpGuiLayout::GraphNode>;

struct CombinedNode
{
    const char* id;
    const char* type;
    /// For each place of the run the ids that may stand there.
    std::vector<std::vector<std::string>> run;
    // Whether the run may be replaced while the settings apply a look.
    bool allowsLook;

    bool matches(Nodes::const_iterator node, Nodes::const_iterator end, bool isLookApplied) const
    {
        // The length is checked first, so the walk below can't pass the end of the list. all_of()
        // goes through the places of the run in order, and node, a copy of the caller's iterator,
        // advances with it.
        return std::size_t(end - node) >= run.size() && (allowsLook || !isLookApplied) &&
               std::all_of(run.begin(), run.end(), [&node](const std::vector<std::string>& ids) {
                   return std::find(ids.begin(), ids.end(), (node++)->id) != ids.end();
               });
    }
};

const std::vector<CombinedNode>& combinedNodes()
{
    static const std::vector<CombinedNode> nodes{
        {"Lin->Nolic",
         "OrvelLuMaLu",
         {{"DebayerQenQLutOut"}, {"ColorMatrixAdaptive", "ColorMatrixV4"}, {"Nolicv3"}},
         true},
        {"Nolic->Video",
         "OrvelLuMaLu",
         {{"ToneMapCurveV3"}, {"ColorMatrixV3", "SaturationMatrix"}, {"GammaCurveV3"}},
         false},
        {"PrepDebayer",
         "PrepDebayer",
         {{"QLut12to16"}, {"BayerXTC"}, {"BayerColorBalance"}, {"DebayerQenQLutIn"}},
         true},
    };
    return nodes;
}

void connect(TiXmlElement& node, const std::string& parent)
{
    // The next element is fetched before the removal, because RemoveChild() deletes the
    // connection.
    for (TiXmlElement *next, *connection = node.FirstChildElement("connection"); connection; connection = next) {
        next = connection->NextSiblingElement("connection");
        node.RemoveChild(connection);
    }
    // The first node of the chain has no parent and stays without a connection.
    if (parent.empty())
        return;
    TiXmlElement connection("connection");
    connection.SetAttribute("parent", parent);
    connection.SetAttribute("inport", "in");
    connection.SetAttribute("outport", "out");
    node.InsertEndChild(connection);
}

}

void IpGuiLayout::combineNodes(const ProcessingGraphSettings& settings)
{
    for (std::size_t i = 0; i < m_nodes.size(); ++i) {
        for (const CombinedNode& combined : combinedNodes()) {
            const auto first = m_nodes.begin() + std::ptrdiff_t(i);
            // For example, DebayerQenQLutOut, ColorMatrixV4 and Nolicv3 at places 4 to 6 become
            // Lin->Nolic at place 4, and the two nodes after it are erased. The new id occurs in
            // none of the runs, so the remaining entries don't match at this place.
            if (combined.matches(first, m_nodes.end(), settings.settings().isLookApplied())) {
                *first = {combined.id, combined.type};
                m_nodes.erase(first + 1, first + std::ptrdiff_t(combined.run.size()));
            }
        }
    }
}

std::map<std::string, std::string> IpGuiLayout::idToType() const
{
    std::map<std::string, std::string> types;
    // If an id occurred twice, emplace() would keep the type of the first.
    for (const GraphNode& node : m_nodes)
        types.emplace(node.id, node.type);
    return types;
}

std::string IpGuiLayout::toXml(const TemplateSource& templates) const
{
    TiXmlElement graph("ipgraph");
    std::string parent;
    for (const GraphNode& node : m_nodes) {
        TiXmlDocument document;
        const auto fault = Kova::parseXml(document, templates(node.type));
        TiXmlElement* element = document.RootElement();
        if (fault || !element)
            throw publicError(KovaRaw::ErrorCodes::Internal, "failed to create processing XML: no node type '%s'",
                              node.type);
        // The id tells nodes of one type apart, such as the two combined nodes of type
        // OrvelLuMaLu.
        element->SetAttribute("id", node.id);
        // exchange() hands over the id of the previous node, empty at first, and stores this one
        // for the next round.
        connect(*element, std::exchange(parent, node.id));
        // Inserts a copy, so the document may end with this round of the loop.
        graph.InsertEndChild(*element);
    }
    TiXmlPrinter printer;
    graph.Accept(&printer);
    return printer.Str();
}

}

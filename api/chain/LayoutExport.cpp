/*
 * Wraps a decode graph in an "ip" document and adds positions, so that a graph editor can draw it.
 * A description that comes as text is parsed and can get a plain grid, while one that comes as an
 * element loses its input node and gets positions that follow its connections. For the latter,
 * computeLayout turns parent ids into indices, links the nodes in both directions and has
 * assignColumns and assignRows fill in the places of one shared vector. The input node has to go
 * first, because the layout starts at a node without connections.
 */
#include "api/chain/LayoutExport.h"

#include "foundation/ErrorValue.h"
#include "foundation/Xml.h"

#include <algorithm>
#include <map>

namespace KovaRawPrivate
{
namespace
{

constexpr const char* inputNode = "ImageInput";

template <class Element>
std::vector<Element*> childrenOf(Element& parent, const char* name)
{
    // The list is complete before the caller touches a child, so removeInputNode can delete
    // elements inside its loops. Walking the siblings directly there would read the next pointer
    // of a deleted element.
    std::vector<Element*> children;
    for (Element* child = parent.FirstChildElement(name); child; child = child->NextSiblingElement(name))
        children.push_back(child);
    return children;
}

std::string attribute(const TiXmlElement& element, const char* name)
{
    // A missing attribute reads as an empty string, so callers can compare or look up the result
    // without a test of their own.
    return Kova::xmlAttribute(element, name).value_or("");
}

TiXmlElement makeElement(const char* name, std::initializer_list<std::pair<const char*, std::string>> attributes)
{
    TiXmlElement element(name);
    for (const auto& [key, value] : attributes)
        element.SetAttribute(key, value);
    return element;
}

std::string printed(const TiXmlElement& element)
{
    TiXmlPrinter printer;
    // Stream printing leaves out indentation and line breaks.
    printer.SetStreamPrinting();
    element.Accept(&printer);
    return printer.Str();
}

NodePlace placeOf(const TiXmlElement& node)
{
    // The key is the type, not the id, and the pair is columns first, then rows: "Enhancement"
    // with {3, 1} is three columns wide and one row high.
    static const std::map<std::string, std::pair<int, int>> extents{
        {"QLut16to12", {2, 1}},          {"QLut12to16", {2, 1}},
        {"BayerColorBalance", {2, 1}},   {"DebayerOpenCl", {2, 1}},
        {"NoiseReduction", {2, 1}},      {"Camera2VideoCurve", {2, 1}},
        {"ResampleByScale", {2, 1}},     {"ACES", {2, 1}},
        {"ColorMatrix", {2, 1}},         {"debayering", {2, 2}},
        {"ColorMatrixAdaptive", {2, 2}}, {"DownScale", {2, 2}},
        {"SaturationMatrix", {2, 2}},    {"ColorDecisionList", {2, 2}},
        {"OrvelLuMaLu", {2, 2}},         {"PrepDebayer", {2, 2}},
        {"Enhancement", {3, 1}},         {"UpScaling", {3, 1}},
    };
    NodePlace place{attribute(node, "id"), attribute(node, "type")};
    // A type that isn't in the table keeps the default of one cell.
    if (const auto extent = extents.find(place.type); extent != extents.end())
        std::tie(place.colExtent, place.rowExtent) = extent->second;
    return place;
}

struct LayoutNode
{
    NodePlace place;
    std::vector<std::size_t> parents;
    std::vector<std::size_t> children;
};

/// Answers the nodes in the order in which they got their rows. A chain follows first children as long as it is their
/// first parent.
std::vector<std::size_t> assignRows(std::vector<LayoutNode>& nodes, std::size_t root)
{
    std::vector<std::size_t> order;
    std::vector<bool> hasRow(nodes.size());
    std::vector<std::size_t> branches{root};
    // Each pass lays one chain along a row. If A leads to B and C, and B to D, then A, B and D
    // share row 0 and C starts the next chain. The row advances by the tallest node, so C gets row
    // 2 if D is two rows high. A branch whose node has a row already adds a height of 0 and leaves
    // no gap.
    for (int row = 0; !branches.empty();) {
        std::size_t index = branches.back();
        branches.pop_back();
        int height = 0;
        while (!hasRow[index]) {
            LayoutNode& node = nodes[index];
            hasRow[index] = true;
            order.push_back(index);
            node.place.row = row;
            height = std::max(height, node.place.rowExtent);
            if (node.children.empty())
                break;
            // The children after the first wait in reverse, because branches are taken from the
            // back: of B, C and D, first D and then C is pushed, so C gets its row first. The
            // break above guarantees a child, without which rend() - 1 would be invalid.
            branches.insert(branches.end(), node.children.rbegin(), node.children.rend() - 1);
            // Otherwise index stays on a node that has its row by now, which ends the chain. The
            // child is left to the chain of its own first parent.
            if (nodes[node.children.front()].parents.front() == index)
                index = node.children.front();
        }
        row += height;
    }
    return order;
}

void assignColumns(std::vector<LayoutNode>& nodes, std::size_t root)
{
    // Counts how often a node was reached from a placed parent. Where A leads to B and D, and B
    // also to D, D is passed over beside B and placed one level later, to the right of both
    // parents.
    std::vector<std::size_t> visits(nodes.size());
    std::vector<std::size_t> level{root};
    for (int col = 0; !level.empty();) {
        int width = 0;
        // The exchange empties level before the loop starts, so the insertions below build the
        // next level without disturbing the one being read.
        for (const std::size_t index : std::exchange(level, {})) {
            LayoutNode& node = nodes[index];
            // The root has no parents and passes at its first visit.
            if (++visits[index] < node.parents.size())
                continue;
            node.place.col = col;
            width = std::max(width, node.place.colExtent);
            level.insert(level.end(), node.children.begin(), node.children.end());
        }
        // The widest node of the level sets the step. A level in which every node was passed over
        // has width 0 and uses no column.
        col += width;
    }
}

std::vector<NodePlace> gridLayout(const TiXmlElement& graph)
{
    constexpr int nodesPerRow = 8;
    std::vector<NodePlace> places;
    for (const TiXmlElement* node : childrenOf(graph, "node")) {
        const int index = static_cast<int>(places.size());
        // Columns go in steps of two because each node here is two cells wide: index 9 gets column
        // 2 in row 1.
        places.push_back(
            {attribute(*node, "id"), attribute(*node, "type"), 2 * (index % nodesPerRow), index / nodesPerRow, 2, 1});
    }
    return places;
}

TiXmlElement placeElement(const char* name, const NodePlace& place)
{
    return makeElement(name, {{"name", place.id},
                              {"type", place.type},
                              {"col", std::to_string(place.col)},
                              {"row", std::to_string(place.row)},
                              {"col_extent", std::to_string(place.colExtent)},
                              {"row_extent", std::to_string(place.rowExtent)}});
}

TiXmlElement guiElement(const std::vector<NodePlace>& places)
{
    TiXmlElement gui = makeElement("ipgui", {{"version", "1.0"}});
    for (const NodePlace& place : places)
        gui.InsertEndChild(placeElement("Node", place));
    return gui;
}

/// From the ports of the master control to the nodes that they reach.
std::multimap<std::string, std::string> controlledNodes(const TiXmlElement& graph)
{
    // One port can drive several nodes, and one node can hang on several ports: a node of type
    // "ACES" is entered under both "ASA" and "AcesMatrix".
    std::multimap<std::string, std::string> slaves;
    for (const TiXmlElement* node : childrenOf(graph, "node")) {
        const std::string id = attribute(*node, "id");
        const std::string type = attribute(*node, "type");
        const bool isMatrixAndCurve = id == "Lin->Nolic" || type == "Enhancement";
        if (type == "PrepDebayer" || type == "BayerColorBalance")
            slaves.emplace("ColorBalance", id);
        if (isMatrixAndCurve || id == "ColorMatrixV4" || id == "ColorMatrixAdaptive")
            slaves.emplace("ColorMatrix", id);
        if (isMatrixAndCurve || type.rfind("Nolic", 0) == 0 || id == "ToneMapCurveV3" || id == "Nolic->Video" ||
            type == "ACES")
            slaves.emplace("ASA", id);
        if (type == "ACES")
            slaves.emplace("AcesMatrix", id);
    }
    // Scene-linear output is exposed at the end; its logarithmic curve is always the same.
    const auto curve = std::find_if(slaves.begin(), slaves.end(), [](const auto& slave) {
        return slave.first == "ASA" && (slave.second == "Lin->Nolic" || slave.second == "Nolicv3");
    });
    // An "AcesMatrix" entry marks scene-linear output. Erasing by iterator drops this one curve
    // and keeps the other "ASA" connections, among them that of the "ACES" node.
    if (slaves.count("AcesMatrix") && curve != slaves.end())
        slaves.erase(curve);
    return slaves;
}

TiXmlElement masterControl(const TiXmlElement& graph, const ProcessingGraphSettings& settings)
{
    const KovaRaw::KovaRawDecoderSettings& s = settings.settings();
    const bool hasNdFilter = s.getNDFilter() == 1;
    const bool isFirstVersion = settings.getProcessingVersion() == 1.0 || !settings.isOrvel();
    const std::pair<const char*, std::string> values[] = {
        {"acesDatasetVersion", hasNdFilter ? "OrvelAcesNd" : "OrvelAces"},
        {"asa", Kova::formatString("%d", s.getISO())},
        {"colorSpace", "ITU709"},
        {"colorTemperature", Kova::formatString("%lf", s.getCorrelatedColorTemperature())},
        {"datasetVersion", isFirstVersion ? "OrvelV1"
                           : hasNdFilter  ? "OrvelV3Nd"
                                          : "OrvelV3"},
        {"greenMagentaTint", Kova::formatString("%lf", s.getGreenMagentaTint())},
    };
    // The control has a fixed place, column 0 and row 2, three columns by two rows, whatever the
    // graph looks like.
    TiXmlElement control =
        placeElement("MasterControl", {"KovaRawMasterControl", "OrvelColorTemperatureControl", 0, 2, 3, 2});
    for (const auto& [name, value] : values)
        control.InsertEndChild(makeElement("Setting", {{"name", name}, {"value", value}}));
    for (const auto& [port, id] : controlledNodes(graph))
        control.InsertEndChild(makeElement("Connection", {{"slave", id}, {"outport", port}, {"inport", "slaveport"}}));
    TiXmlElement controls = makeElement("ipmastercontrol", {{"version", "1.0"}});
    controls.InsertEndChild(control);
    return controls;
}

void removeInputNode(TiXmlElement& graph)
{
    // The connections to the input node go as well. A node that read nothing else is then without
    // connections, which is how computeLayout recognizes its root.
    for (TiXmlElement* node : childrenOf(graph, "node")) {
        for (TiXmlElement* connection : childrenOf(*node, "connection"))
            if (attribute(*connection, "parent") == inputNode)
                node->RemoveChild(connection);
        if (attribute(*node, "id") == inputNode)
            graph.RemoveChild(node);
    }
}

}

std::vector<NodePlace> computeLayout(const TiXmlElement& graph)
{
    const std::vector<const TiXmlElement*> elements = childrenOf(graph, "node");
    std::vector<LayoutNode> nodes;
    std::map<std::string, std::size_t> indices;
    std::optional<std::size_t> root;
    for (const TiXmlElement* element : elements) {
        // With several nodes without connections, the last one in the document becomes the root.
        if (!element->FirstChildElement("connection"))
            root = nodes.size();
        // A repeated id keeps the index of its first node, so connections by that id lead there.
        indices.emplace(attribute(*element, "id"), nodes.size());
        nodes.push_back({placeOf(*element), {}, {}});
    }
    // An empty graph, or one in which every node has a connection, gives an empty list.
    if (!root)
        return {};
    for (std::size_t index = 0; index < nodes.size(); ++index)
        for (const TiXmlElement* connection : childrenOf(*elements[index], "connection"))
            if (const auto parent = indices.find(attribute(*connection, "parent")); parent != indices.end()) {
                // The order of these insertions decides the rows: children follow the order of the
                // nodes in the document, parents that of the connections. A parent id without a
                // node is passed over.
                nodes[index].parents.push_back(parent->second);
                nodes[parent->second].children.push_back(index);
            }

    assignColumns(nodes, *root);
    std::vector<NodePlace> places;
    // The result has the order in which rows were given, not that of the document.
    for (const std::size_t index : assignRows(nodes, *root))
        places.push_back(nodes[index].place);
    return places;
}

std::string exportDescription(const std::string& description, bool withGrid)
{
    TiXmlDocument document;
    if (const auto fault = Kova::parseXml(document, description))
        throw Kova::ErrorValue("%s", fault->description);
    TiXmlElement ip("ip");
    // InsertEndChild puts a copy into the new element, so the parsed document stays intact for the
    // grid below.
    ip.InsertEndChild(*document.RootElement());
    if (withGrid)
        ip.InsertEndChild(guiElement(gridLayout(*document.RootElement())));
    return printed(ip);
}

std::string exportLayout(TiXmlElement& graph, const ProcessingGraphSettings* settings)
{
    removeInputNode(graph);
    TiXmlElement ip("ip");
    if (settings)
        ip.InsertEndChild(masterControl(graph, *settings));
    ip.InsertEndChild(graph);
    ip.InsertEndChild(guiElement(computeLayout(graph)));
    return printed(ip);
}

}

/*
 * Turns the nodes of a graph into a TinyXML tree in two passes. writeGraphDescription builds the
 * nodes with their connections, and writeParameters then walks that tree and adds the stored
 * values below the nodes. The second pass looks values up by the type and id attributes that the
 * first one wrote, so the two must agree on them. The set of written parameters belongs to the
 * caller and carries over between calls that share it.
 */
#include "graph/description/GraphDescriptionWriter.h"

namespace Kova
{
namespace
{

/// The source that is known to serve a parameter; empty for most.
std::string dataSourceOf(const std::string& type, const std::string& parameter)
{
    if ((type == "Lut" && parameter == "lutdata") || (type == "Lut3D" && parameter == "lutpack"))
        return "kovastrakluts";
    if ((type == "Ravuriro" || type == "Filter" || type == "UnsharpMasking") && parameter == "filterdata")
        return "kovastrakfilters";
    return {};
}

/// The values stored for the node itself, each replaced by the one that a wildcard has for all.
std::vector<NodeMessage> valuesOf(const ElementIdHashedString& node, const NodeParameterStore& parameters)
{
    std::vector<NodeMessage> values = parameters.getDeclaredValues(node);
    // The order sets the precedence, since a later wildcard overwrites an earlier one: with 1
    // declared, 2 stored for the type and 3 for the double wildcard, the result is 3. A wildcard
    // value whose name the node hasn't declared is ignored.
    for (const ElementIdHashedString& wildcard :
         {ElementIdHashedString(node.first(), "*"), ElementIdHashedString("*", node.second()),
          ElementIdHashedString("*", "*")})
        for (const NodeMessage& wider : parameters.getValues(wildcard))
            for (NodeMessage& value : values)
                if (value.name == wider.name)
                    value.value = wider.value;
    return values;
}

TiXmlElement parameterElement(const std::string& nodeType, const std::string& name, ValueType type,
                              const std::string& text)
{
    TiXmlElement element("param");
    element.SetAttribute("name", name);
    element.SetAttribute("value", text);
    element.SetAttribute("type", valueTypeName(type));
    if (const std::string source = dataSourceOf(nodeType, name); !source.empty())
        element.SetAttribute("datasource", source);
    return element;
}

TiXmlElement connectionElement(const ProcessorMetaGraph::Connection& connection)
{
    TiXmlElement element("connection");
    element.SetAttribute("parent", connection.parent);
    element.SetAttribute("outport", connection.outPort);
    element.SetAttribute("inport", connection.inPort);
    return element;
}

}

std::unique_ptr<TiXmlElement> writeGraphDescription(const std::vector<ProcessorMetaGraph::NodeDescription>& nodes)
{
    auto ipgraph = std::make_unique<TiXmlElement>("ipgraph");
    ipgraph->SetAttribute("version", "1.0");
    for (const ProcessorMetaGraph::NodeDescription& node : nodes) {
        const auto& [major, minor, patch, build] = node.type->version;
        TiXmlElement element("node");
        element.SetAttribute("id", node.id.second());
        element.SetAttribute("type", node.id.first());
        element.SetAttribute("version", formatString("%d.%d.%d.%d", major, minor, patch, build));
        for (const ProcessorMetaGraph::Connection& connection : node.connections)
            element.InsertEndChild(connectionElement(connection));
        // TinyXML inserts a copy, so the connections must be in the element before this.
        ipgraph->InsertEndChild(element);
    }
    return ipgraph;
}

void writeParameters(TiXmlElement& ipgraph, const NodeParameterStore& parameters, WrittenParameters& written)
{
    for (TiXmlElement* node = ipgraph.FirstChildElement("node"); node; node = node->NextSiblingElement("node")) {
        // TinyXML returns null for a missing attribute and a std::string can't be built from null,
        // so each node needs both type and id.
        const std::string type = node->Attribute("type");
        // A value without a text form isn't entered in the set, so a later node of the same type
        // can still write that parameter.
        for (const NodeMessage& value : valuesOf({type, node->Attribute("id")}, parameters))
            if (const auto text = textFromValue(value.value); text && written.emplace(type, value.name).second)
                node->InsertEndChild(parameterElement(type, value.name, text->type, text->text));
    }
}

}

#include "graph/description/GraphDescriptionReader.h"

#include "foundation/File.h"
#include "foundation/Xml.h"

#include <algorithm>

namespace Kova
{
namespace
{

constexpr std::uint64_t maxLutFileSize = 64u << 20;

std::string attributeOr(const TiXmlElement& element, const char* name, const char* otherwise)
{
    return xmlAttribute(element, name).value_or(otherwise);
}

/// The type of a value that is given without one. Signs and exponents make a text.
std::string inferTypeName(const std::string& value)
{
    if (value == "true" || value == "false")
        return "bool";
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    const auto digits = std::count_if(value.begin(), value.end(), isDigit);
    const auto points = std::count(value.begin(), value.end(), '.');
    if (value.empty() || static_cast<std::size_t>(digits + points) != value.size() || points > 1)
        return "string";
    return points == 1 ? "double" : "int";
}

std::optional<ValueType> typeNamed(const std::string& name)
{
    for (const ValueType type :
         {ValueType::Int, ValueType::Double, ValueType::Bool, ValueType::String, ValueType::LuMaLu})
        if (name == valueTypeName(type))
            return type;
    return std::nullopt;
}

/// Four numbers with dots between them. Whatever follows, such as "beta", is ignored.
std::optional<NodeInterface::Version> parseVersion(std::string_view text)
{
    NodeInterface::Version version{};
    for (std::size_t i = 0; i < version.size(); ++i) {
        if (i > 0) {
            if (text.substr(0, 1) != ".")
                return std::nullopt;
            text.remove_prefix(1);
        }
        const auto number = takeInteger(text);
        if (!number)
            return std::nullopt;
        version[i] = static_cast<int>(*number);
    }
    return version;
}

}

std::vector<std::string> GraphDescriptionReader::parseXml(const TiXmlElement* ipgraph)
{
    m_processor.clear();
    if (!ipgraph)
        return {"No root element found."};
    if (ipgraph->ValueStr() != "ipgraph")
        report("Root element is not <ipgraph>, found <%s> instead.", ipgraph->ValueStr());
    const TiXmlElement* first = ipgraph->FirstChildElement("node");
    for (const TiXmlElement* element = first; element; element = element->NextSiblingElement("node"))
        createNode(*element);
    for (const TiXmlElement* element = first; element; element = element->NextSiblingElement()) {
        if (const auto node = m_nodes.find(element); node != m_nodes.end())
            readNode(*element, node->second);
        else if (element->ValueStr() == "datasources")
            readDataSources(*element);
        else if (element->ValueStr() == "lumalu")
            readLuMaLu(*element);
        else if (element->ValueStr() != "node")
            report("Expected <node>, <lut>, <lumalu> or <colormap> element, found <%s> at line %d", element->ValueStr(),
                   element->Row());
    }
    if (const ErrorValue result = buildGraph(); result.isError())
        report("%s", result.message());
    serveDataSources();
    serveRootNodes();
    m_processor.logDebug("parseXml: Found %ld nodes", m_nodes.size());
    return std::move(m_problems);
}

void GraphDescriptionReader::createNode(const TiXmlElement& element)
{
    const auto name = xmlAttribute(element, "id");
    const auto type = xmlAttribute(element, "type");
    if (!name)
        return report("Found node with no id attribute at line %d", element.Row());
    if (!type)
        return report("Node '%s' has no type attribute at line %d", *name, element.Row());
    const ErrorValue result = asResult([&] { m_processor.addNode(*type, *name); });
    if (result.isError())
        return report("%s at line %d", result.message(), element.Row());
    m_nodes.emplace(&element, ElementIdHashedString(*type, *name));
}

void GraphDescriptionReader::readNode(const TiXmlElement& element, const ElementIdHashedString& node)
{
    std::vector<ParameterEntry> entries;
    const auto add = [&](ParameterEntry entry) {
        // Of a parameter that is given twice only the later element counts.
        const auto isSame = [&](const ParameterEntry& other) { return other.parameter == entry.parameter; };
        entries.erase(std::remove_if(entries.begin(), entries.end(), isSame), entries.end());
        entries.push_back(std::move(entry));
    };
    for (const TiXmlElement* child = element.FirstChildElement(); child; child = child->NextSiblingElement()) {
        if (child->ValueStr() == "connection")
            readConnection(*child, node);
        else if (child->ValueStr() != "param")
            report("Node '%s' contains unknown element '%s' at line %d", node.second(), child->ValueStr(),
                   child->Row());
        else if (std::optional<ParameterEntry> entry = readParameter(*child, node))
            add(std::move(*entry));
    }
    for (ParameterEntry& entry : entries)
        setParameter(node, std::move(entry));
}

std::optional<GraphDescriptionReader::ParameterEntry>
GraphDescriptionReader::readParameter(const TiXmlElement& element, const ElementIdHashedString& node)
{
    const std::string name = requireAttribute(element, "name");
    const std::string text = requireAttribute(element, "value");
    const std::string sourceName = attributeOr(element, "datasource", "");
    std::string typeName = attributeOr(element, "type", "");
    if (typeName.empty() && sourceName.empty())
        typeName = inferTypeName(text);
    const auto type = typeNamed(typeName);
    if (!type) {
        report("Unknown type '%s' for parameter '%s' of node '%s'", typeName, name, node.toString());
        return std::nullopt;
    }
    NodeFactory& factory = m_services.nodeFactory;
    const NodeMessageDefinition* parameter = factory.findMessageInfo(node.first(), name);
    if (!parameter || !acceptType(*type, *parameter, *factory.getNodeTypeInfo(node.first()), element))
        return std::nullopt;
    if (sourceName.empty())
        return ParameterEntry{parameter, text, {}};

    DataSourceFactory::Instance instance =
        m_services.dataSourceFactory.createDataSource(node.first(), name, sourceName);
    if (!instance.source) {
        report("No DataSource plugin found for node '%s', parameter '%s' at line %d", node.first(), name,
               element.Row());
        return std::nullopt;
    }
    return ParameterEntry{parameter, text, std::move(instance)};
}

void GraphDescriptionReader::setParameter(const ElementIdHashedString& node, ParameterEntry entry)
{
    const NodeMessageDefinition& parameter = *entry.parameter;
    if (entry.dataSource.source) {
        m_dataSources.emplace_back(entry.dataSource.sourceName, entry.dataSource.source.get());
        m_processor.setDataSource(node, parameter.key, std::move(entry.dataSource), entry.text);
    } else if (!entry.text.empty() || parameter.defaultText) {
        // Without either it is a template's place for a value, not filled in.
        m_processor.setParameter(node, parameter, entry.text);
    }
}

/// A description that is older than the node type may have another idea of the parameter's type.
bool GraphDescriptionReader::acceptType(ValueType found, const NodeMessageDefinition& parameter,
                                        const NodeInterface& nodeType, const TiXmlElement& element)
{
    if (found == parameter.type)
        return true;
    const std::string versionText = attributeOr(*element.Parent()->ToElement(), "version", "");
    const auto version = parseVersion(versionText);
    if (version && *version < nodeType.version)
        return true;
    const char* expected = valueTypeName(parameter.type);
    const auto& [major, minor, patch, build] = nodeType.version;
    if (version && nodeType.version < *version)
        report("Plugin for node type '%s' is outdated. The XML has been created from version %s, your plugin reports "
               "version %d.%d.%d.%d. Please update the plugin. (Found at line %d)",
               nodeType.typeName, versionText, major, minor, patch, build, element.Row());
    else
        report("Wrong type of parameter '%s' of node '%s': Expected %s, found %s.\nPlease use <param name=\"%s\" "
               "value=\"...\" type=\"%s\"> in the XML file.",
               parameter.key, nodeType.typeName, expected, valueTypeName(found), parameter.key, expected);
    return false;
}

void GraphDescriptionReader::readConnection(const TiXmlElement& element, const ElementIdHashedString& node)
{
    const auto parent = xmlAttribute(element, "parent");
    if (!parent)
        report("Node '%s' has a <connection> element without parent attribute at line %d", node.second(),
               element.Row());
    m_connections[node].push_back({parent.value_or(""), attributeOr(element, "outport", "out"), node.second(),
                                   attributeOr(element, "inport", "in")});
}

void GraphDescriptionReader::readDataSources(const TiXmlElement& element)
{
    for (const TiXmlElement* source = element.FirstChildElement("source"); source;
         source = source->NextSiblingElement("source"))
    {
        const std::string sourceName = requireAttribute(*source, "name");
        if (!source->Attribute("name"))
            continue;
        for (const TiXmlElement* parameter = source->FirstChildElement("param"); parameter;
             parameter = parameter->NextSiblingElement("param"))
        {
            const std::string name = requireAttribute(*parameter, "name");
            const std::string value = requireAttribute(*parameter, "value");
            // The empty name is that of parameters without a source.
            if (sourceName.empty())
                report("missing data source plugin for '%s' '%s'", name, value);
            else if (parameter->Attribute("name") && parameter->Attribute("value"))
                m_services.dataSourceFactory.parametersOf(sourceName).emplace_back(name, value);
        }
    }
}

void GraphDescriptionReader::readLuMaLu(const TiXmlElement& element)
{
    const auto name = xmlAttribute(element, "name");
    if (!name)
        return report("Found lumalu with no name attribute at line %d", element.Row());
    ImageLuMaLuFactory& factory = m_services.luMaLuFactory;
    const std::string colormap = readColormap(element);
    const std::string preLut =
        readLut(element, "lut1", [&](const std::string& lut, std::string_view text, const std::string& path) {
            factory.addPreLut(lut, parseLut<float>(text, path, "size of lut 1: %ld"));
        });
    const std::string postLut =
        readLut(element, "lut2", [&](const std::string& lut, std::string_view text, const std::string& path) {
            factory.addPostLut(lut, parseLut<std::uint16_t>(text, path, "size of lut 2: %d"));
            if (const TiXmlElement* scaling = element.FirstChildElement("lut2")->FirstChildElement("lutscaling"))
                factory.setLutScaling(lut, leadingDouble(attributeOr(*scaling, "min", "0.0")),
                                      leadingDouble(attributeOr(*scaling, "max", "65535.0")));
        });
    factory.addLuMaLu(*name, colormap, preLut, postLut);
}

/// Numbers in groups of four: an index and its entries in the first three channels. The others are 0.
template <class T>
SKlut<T> GraphDescriptionReader::parseLut(std::string_view text, const std::string& path, const char* sizeFormat)
{
    SKlut<T> lut(ImageLuMaLu::channels, ImageLuMaLu::depth);
    std::int64_t size = 0;
    while (!text.empty()) {
        const auto index = takeInteger(text);
        const std::optional<T> entries[] = {takeNumber<T>(text), takeNumber<T>(text), takeNumber<T>(text)};
        if (!index || !entries[0] || !entries[1] || !entries[2])
            throw ErrorValue("Invalid entry before '%s'.", trimmed(text).substr(0, 20));
        if (*index < 0 || *index >= ImageLuMaLu::depth) {
            report("Index %ld out of range in file %s", *index, path);
            continue;
        }
        for (std::uint32_t channel = 0; channel < std::size(entries); ++channel)
            lut.channel(channel)[*index] = *entries[channel];
        size = *index + 1;
    }
    m_processor.logDebug(sizeFormat, size);
    return lut;
}

std::string GraphDescriptionReader::readColormap(const TiXmlElement& luMaLu)
{
    const TiXmlElement* element = luMaLu.FirstChildElement("colormap");
    if (!element)
        return {};
    const TiXmlElement* data = element->FirstChildElement("data");
    if (!data)
        report("Found colormap with no 'data' element at line %d", element->Row());
    std::string_view text = trimmed(data && data->GetText() ? data->GetText() : "");
    if (text.empty())
        return {};
    const std::string name = requireAttribute(*element, "name");
    Tobrik::matrix<double> matrix(3, 3);
    matrix.fill(0.0);
    for (int i = 0; i < 9; ++i) {
        const auto number = takeDouble(text);
        if (!number) {
            report("Found colormap with %d of 9 numbers at line %d", i, element->Row());
            break;
        }
        matrix.rowAddress(i / 3)[i % 3] = *number;
    }
    m_services.luMaLuFactory.addColormap(name, matrix);
    const TiXmlElement* offset = element->FirstChildElement("offset");
    const char* offsetText = offset ? offset->GetText() : nullptr;
    m_services.luMaLuFactory.addOffset(name, static_cast<float>(leadingDouble(offsetText ? offsetText : "")));
    return name;
}

std::string GraphDescriptionReader::readLut(const TiXmlElement& luMaLu, const char* kind, const LutReader& read)
{
    const TiXmlElement* element = luMaLu.FirstChildElement(kind);
    if (!element)
        return {};
    const std::string name = requireAttribute(*element, "name");
    if (!element->Attribute("name"))
        return name;
    const std::string path = requireAttribute(*element, "datafile");
    if (!element->Attribute("datafile"))
        return name;
    const ErrorValue result = asResult([&] {
        const std::string content = readFile(path, maxLutFileSize);
        m_processor.logDebug("%s file %s with %ld bytes has been read", kind, path, content.size());
        if (const std::string_view text = trimmed(content); !text.empty())
            read(name, text, path);
    });
    if (result.isError())
        report("Could not open file %s from line %d\n  - %s", path, element->Row(), result.message());
    return name;
}

/// A refused connection ends the work on its node, a missing parent all of it. The last failure is the result.
ErrorValue GraphDescriptionReader::buildGraph()
{
    ErrorValue refusal;
    for (const auto& [node, connections] : m_connections)
        for (const ProcessorMetaGraph::Connection& connection : connections) {
            const bool hasParent = m_processor.findNodeByName(connection.parent);
            const ErrorValue result =
                hasParent
                    ? asResult([&] { m_processor.addConnection(connection); })
                    : ErrorValue("buildGraph: Node %s has connection to non-exisiting node %s (%s).", node.toString(),
                                 ElementIdHashedString("", connection.parent).toString(), connection.parent);
            if (!result.isError())
                continue;
            m_processor.logError("buildGraph: %s", result.message());
            if (!hasParent)
                return result;
            refusal = result;
            break;
        }
    return refusal.addContext("Error building graph");
}

void GraphDescriptionReader::serveDataSources()
{
    for (const auto& [sourceName, source] : m_dataSources)
        for (const auto& [name, value] : m_services.dataSourceFactory.parametersOf(sourceName)) {
            m_processor.logDebug("parseXml: Sending '%s'='%s' to datasource '%s'", name, value, sourceName);
            source->setParameter(name, value);
        }
}

/// A source of frames has its inputs before the render targets activate them.
void GraphDescriptionReader::serveRootNodes()
{
    for (const ProcessorMetaGraph::NodeDescription& node : m_processor.describeGraph()) {
        if (!node.type->inPorts.empty())
            continue;
        if (const ErrorValue result = asResult([&] { m_processor.sendNodeMessages(node.id); }); result.isError())
            report("%s", result.message());
    }
}

std::string GraphDescriptionReader::requireAttribute(const TiXmlElement& element, const char* name)
{
    if (const auto value = xmlAttribute(element, name))
        return *value;
    report("Missing attribute '%s' at line %d", name, element.Row());
    return {};
}

}

#pragma once

#include "graph/ProcessorMetaGraph.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

#include <tinyxml.h>

namespace Kova
{

/// Builds a graph from its description, an element "ipgraph". What can't be read is left out and reported.
class GraphDescriptionReader
{
public:
    GraphDescriptionReader(ProcessorMetaGraph& processor, const ProcessorMetaGraph::Services& services)
        : m_processor(processor), m_services(services)
    {}

    /// Replaces the processor's graph. The answer holds a text for each problem.
    std::vector<std::string> parseXml(const TiXmlElement* ipgraph);

private:
    struct ParameterEntry
    {
        const NodeMessageDefinition* parameter;
        std::string text;
        DataSourceFactory::Instance dataSource; ///< empty unless the description names a data source
    };

    void createNode(const TiXmlElement& element);
    void readNode(const TiXmlElement& element, const ElementIdHashedString& node);
    std::optional<ParameterEntry> readParameter(const TiXmlElement& element, const ElementIdHashedString& node);
    void setParameter(const ElementIdHashedString& node, ParameterEntry entry);
    bool acceptType(ValueType found, const NodeMessageDefinition& parameter, const NodeInterface& nodeType,
                    const TiXmlElement& element);
    void readConnection(const TiXmlElement& element, const ElementIdHashedString& node);
    void readLuMaLu(const TiXmlElement& element);
    template <class T>
    SKlut<T> parseLut(std::string_view text, const std::string& path, const char* sizeFormat);
    using LutReader = std::function<void(const std::string& name, std::string_view text, const std::string& path)>;
    // These two read one part of a "lumalu" element (LUT, matrix, LUT) and answer its name; empty if it is missing.
    std::string readColormap(const TiXmlElement& luMaLu);
    std::string readLut(const TiXmlElement& luMaLu, const char* kind, const LutReader& read);
    void readDataSources(const TiXmlElement& element);
    ErrorValue buildGraph();
    void serveDataSources();
    void serveRootNodes();

    std::string requireAttribute(const TiXmlElement& element, const char* name);
    template <class... Arguments>
    void report(const char* format, const Arguments&... arguments)
    {
        if (m_problems.size() < maxProblems)
            m_problems.push_back(formatString(format, arguments...));
    }

    /// Further problems aren't reported: a damaged file can have one in every line.
    static constexpr std::size_t maxProblems = 100;

    ProcessorMetaGraph& m_processor;
    const ProcessorMetaGraph::Services& m_services;
    std::map<const TiXmlElement*, ElementIdHashedString> m_nodes;
    /// By the node that they feed.
    std::map<ElementIdHashedString, std::vector<ProcessorMetaGraph::Connection>> m_connections;
    std::vector<std::pair<std::string, DataSource*>> m_dataSources; ///< of the processor's nodes, by name
    std::vector<std::string> m_problems;
};

}

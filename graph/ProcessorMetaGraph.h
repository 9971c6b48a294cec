#pragma once

#include "Portabel/CordalIP/ImageLuMaLuFactory.h"
#include "graph/Graph.h"
#include "graph/NodeFactory.h"
#include "graph/messages/NodeComChannel.h"
#include "graph/messages/NodeParameterStore.h"
#include "graph/output/RenderOutput.h"
#include "io/sequence/DataSourcePluginManager.h"
#include "io/sequence/ImageDefinition.h"
#include "io/sequence/InputManager.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

namespace Kova
{

/// Owns the nodes of one graph and runs it frame by frame.
class ProcessorMetaGraph : public ErrorObject
{
public:
    struct Services
    {
        NodeFactory& nodeFactory;
        NodeParameterStore& parameterStore;
        ImageLuMaLuFactory& luMaLuFactory;
        DataSourcePluginManager& dataSources;
        InputManager& inputManager;
        NodeComHub& comHub;
        RenderOutputSignal& renderOutputSignal;
    };
    /// Nodes by name.
    struct Connection
    {
        std::string parent;
        std::string outPort = "out";
        std::string node;
        std::string inPort = "in";
    };
    struct NodeDescription
    {
        ElementIdHashedString id;
        const NodeInterface* type;
        std::vector<Connection> connections; ///< those that feed the node
    };

    /// Nodes take the memory for their images from a clone of the allocator.
    ProcessorMetaGraph(const Services& services, const Memory::MemAllocator& allocator);
    ~ProcessorMetaGraph() override;

    // These change the graph, and throw where they can't.
    void addNode(const std::string& typeName, const std::string& name);
    void deleteNode(const std::string& name);
    void addConnection(const Connection& connection);
    void removeConnection(const Connection& connection);
    void clear();
    /// Stores a value that is given as text.
    void setParameter(const ElementIdHashedString& node, const NodeMessageDefinition& parameter,
                      const std::string& text);
    /// The parameter's values are texts that the source turns into what the node gets.
    void setDataSource(const std::string& node, const std::string& parameter, std::unique_ptr<DataSource> source);
    /// The ports that frames are computed for: "node" or "node.port".
    void setRenderTargets(const std::vector<std::string>& targets);

    /// Null where there is no such node.
    Node* findNode(const ElementIdHashedString& id) const;
    MetaNode* findNodeByName(const std::string& name) const;
    std::vector<NodeDescription> describeGraph() const;
    /// Runs a frame: sends changed parameters to the nodes, then computes the render targets.
    ErrorValue process(const ImageDefinition& definition);

    /// Of the last frame.
    const GraphStatistics& statistics() const { return m_statistics; }

    Graph& graph() { return m_graph; }

private:
    struct NodeRecord
    {
        const NodeInterface* type;
        std::unique_ptr<MetaNode> node;
        std::map<std::string, std::unique_ptr<DataSource>> dataSources; ///< by parameter
    };
    struct RenderTarget
    {
        Node* node;
        std::string port;
    };

    MetaNode& nodeNamed(const std::string& name, const char* errorFormat) const;
    std::vector<Node*> getRootNodes();
    void activateRootNodes();
    void sendNodeMessages();
    void runFrame(RenderOutputSet& outputs);
    void logTimings(const GraphStatistics& statistics) const;

    Services m_services;
    std::unique_ptr<Memory::MemAllocator> m_allocator;
    NodeComChannel m_comChannel;
    std::map<ElementIdHashedString, NodeRecord> m_nodes;
    std::vector<RenderTarget> m_renderTargets;
    Graph m_graph;
    GraphStatistics m_statistics;
};

}

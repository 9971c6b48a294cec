#pragma once

#include "Portabel/CordalIP/ImageLuMaLuFactory.h"
#include "graph/Graph.h"
#include "graph/NodeFactory.h"
#include "graph/Wiring.h"
#include "graph/description/DataSourceFactory.h"
#include "graph/gpu/GpuContext.h"
#include "graph/messages/NodeComChannel.h"
#include "graph/messages/NodeParameterStore.h"
#include "graph/output/RenderOutput.h"
#include "graph/output/ScriptManager.h"
#include "io/sequence/ImageDefinition.h"
#include "io/sequence/input/InputManager.h"

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace Kova
{

/// Takes the outputs of each frame that has succeeded and was no preflight, to save them. Its error is the frame's.
using OutputHandler = std::function<ErrorValue(const RenderOutputSet&, const ImageDefinition&, JobScriptRunner&)>;

/// The size of a render target's image.
struct PreflightInfo
{
    int width = 0;
    int height = 0;
    int planes = 0;
};
/// By "node.port".
using PreflightResults = std::map<std::string, PreflightInfo>;

/// Owns the nodes of one graph and runs it frame by frame.
class ProcessorMetaGraph : public ErrorObject
{
public:
    struct Services
    {
        NodeFactory& nodeFactory;
        NodeParameterStore& parameterStore;
        ImageLuMaLuFactory& luMaLuFactory;
        DataSourceFactory& dataSourceFactory;
        ScriptManager& scriptManager;
        InputManager& inputManager;
        NodeComHub& comHub;
        RenderOutputSignal& renderOutputSignal;
        PerformanceMonitor* performanceMonitor = nullptr;
        FileOutputManager* fileOutputManager = nullptr;
        ostra::Gpu* gpu = nullptr; ///< without one, no OpenGL call is made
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
    void setDataSource(const ElementIdHashedString& node, const std::string& parameter,
                       DataSourceFactory::Instance source);
    /// The ports that frames are computed for: "node" or "node.port".
    void setRenderTargets(const std::vector<std::string>& targets);

    /// An empty one ends the handling.
    void setOutputHandler(OutputHandler handler) { m_outputHandler = std::move(handler); }
    /// With true, no node that is connected from now on writes into its input.
    void setConnectOption(bool copyAlways) { m_graph.setCopyAlways(copyAlways); }
    void setStrictMessages(bool strict) { m_graph.setStrictMessages(strict); }

    /// Null where there is no such node.
    Node* findNode(const ElementIdHashedString& id) const;
    MetaNode* findNodeByName(const std::string& name) const;
    std::vector<NodeDescription> describeGraph() const;
    /// The nodes without inputs that the render targets depend on, each once.
    std::vector<Node*> getRootNodes();
    /// Runs a frame: sends changed parameters to the nodes, then computes the render targets.
    ErrorValue process(const ImageDefinition& definition);
    /// Sends one node its changed parameters ahead of the next frame. Throws where it refuses one.
    void sendNodeMessages(const ElementIdHashedString& node);
    /// The node gets its changed parameters first.
    ErrorValue executeNodeAction(const ElementIdHashedString& node, const NodeMessage& action);

    /// Of the last frame.
    const GraphStatistics& statistics() const { return m_statistics; }
    /// Empty unless that was a preflight.
    const PreflightResults& preflightResults() const { return m_preflightResults; }

    Graph& graph() { return m_graph; }

private:
    struct NodeRecord
    {
        const NodeInterface* type;
        std::unique_ptr<MetaNode> node;
        std::map<std::string, DataSourceFactory::Instance> dataSources; ///< by parameter
    };
    struct RenderTarget
    {
        Node* node;
        std::string port;
    };

    MetaNode& nodeNamed(const std::string& name, const char* errorFormat) const;
    void dropNodes();
    void activateRootNodes();
    void sendNodeMessages();
    bool sendMessages(const NodeRecord& record, std::vector<NodeMessage> messages);
    ErrorValue processFrame(const ImageDefinition& definition);
    void computeTargets(const ImageDefinition& definition, RenderOutputSet& outputs);
    void collectOutput(const ImageDefinition& definition, NodePortOut& port, RenderOutputSet& outputs);
    ErrorValue dispatchOutput(const ImageDefinition& definition, const RenderOutputSet& outputs);
    void logTimings(const GraphStatistics& statistics) const;

    Services m_services;
    GpuContext m_context; ///< outlives the nodes and their textures
    std::unique_ptr<Memory::MemAllocator> m_allocator;
    NodeComChannel m_comChannel;
    NodeParameterStoreClient m_storeClient;
    OutputHandler m_outputHandler;
    PreflightResults m_preflightResults;
    std::map<ElementIdHashedString, NodeRecord> m_nodes;
    std::vector<RenderTarget> m_renderTargets;
    Graph m_graph;
    Wiring m_wiring;
    GraphStatistics m_statistics;
};

}

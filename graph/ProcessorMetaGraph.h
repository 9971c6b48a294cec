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

/// Gets the outputs of each successful frame, to save them; a preflight (a frame that is run only to learn its sizes)
/// is left out. An error that it returns becomes the result of the frame.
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
    /// From an out port of `parent` to an in port of `node`; both nodes are given by their names.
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
    /// Converts a default or a value of a description to the parameter's type, and writes it to the parameter store.
    void setParameter(const ElementIdHashedString& node, const NodeMessageDefinition& parameter,
                      const std::string& text);
    /// Stores the text as it is. The source turns it, and later texts for the parameter, into what the node gets.
    void setDataSource(const ElementIdHashedString& node, const std::string& parameter,
                       DataSourceFactory::Instance source, const std::string& text);
    /// The ports that frames are computed for: "node" or "node.port".
    void setRenderTargets(const std::vector<std::string>& targets);

    /// An empty function removes the handler.
    void setOutputHandler(OutputHandler handler) { m_outputHandler = std::move(handler); }
    /// With true, nodes that are connected from now on never work in place, in the memory of their input.
    void setConnectOption(bool copyAlways) { m_graph.setCopyAlways(copyAlways); }
    /// With true, a message that a node doesn't know is an error.
    void setStrictMessages(bool strict) { m_graph.setStrictMessages(strict); }

    /// Null where there is no such node.
    Node* findNode(const ElementIdHashedString& id) const;
    MetaNode* findNodeByName(const std::string& name) const;
    std::vector<NodeDescription> describeGraph() const;
    /// The nodes without inputs that the render targets depend on, each once.
    std::vector<Node*> getRootNodes();
    /// Runs a frame: sends changed parameters to the nodes, then computes the render targets. A value that a node
    /// refuses fails every frame until it is replaced or the node ends.
    ErrorValue process(const ImageDefinition& definition);
    /// Sends one node its changed parameters ahead of the next frame. Throws where it refuses one.
    void sendNodeMessages(const ElementIdHashedString& node);
    /// Sends the node its changed parameters, then has it carry out the action.
    ErrorValue executeNodeAction(const ElementIdHashedString& node, const NodeMessage& action);

    /// The timings of the last frame.
    const GraphStatistics& statistics() const { return m_statistics; }
    /// Empty unless the last frame was a preflight.
    const PreflightResults& preflightResults() const { return m_preflightResults; }

    Graph& graph() { return m_graph; }

private:
    using Serial = NodeParameterStoreClient::Serial;
    struct NodeRecord
    {
        const NodeInterface* type;
        std::unique_ptr<MetaNode> node;
        std::map<std::string, DataSourceFactory::Instance> dataSources; ///< by parameter
        /// By parameter, the last change that the node has taken. A change for several nodes is kept until all have
        /// it, and must not come to this one again.
        std::map<std::string, Serial> received;
        /// The changes between these two are its defaults and the values of its description.
        Serial addedAfter;
        Serial describedUpTo = 0;
        Serial failedUpTo = 0; ///< the last change that had been made when a delivery to this node alone failed
    };
    using NodeTable = std::map<ElementIdHashedString, NodeRecord>;
    struct RenderTarget
    {
        Node* node;
        std::string port;
    };

    MetaNode& nodeNamed(const std::string& name, const char* errorFormat) const;
    void dropNodes();
    void activateRootNodes();
    void sendNodeMessages();
    Serial sendChanges(NodeTable::iterator first, NodeTable::iterator last, Serial& failedUpTo);
    bool sendChanges(NodeRecord& record);
    void forgetChangesOf(const NodeRecord& record);
    void forgetSharedChanges(Serial upTo);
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
    Serial m_failedUpTo = 0; ///< the last change that had been made when a frame of this graph failed in delivery
    OutputHandler m_outputHandler;
    PreflightResults m_preflightResults;
    NodeTable m_nodes;
    std::vector<RenderTarget> m_renderTargets;
    Graph m_graph;
    Wiring m_wiring;
    GraphStatistics m_statistics;
};

}

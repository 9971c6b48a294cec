#pragma once

#include "foundation/ErrorObject.h"
#include "graph/node/Node.h"
#include "graph/output/GraphStatistics.h"

#include <map>
#include <set>
#include <string>
#include <vector>

namespace Kova
{

/// Knows how the nodes of a processor depend on each other, and computes the data of a port by running only those nodes
/// whose results are stale (dirty). The connections are kept in the ports, and the processor owns the nodes.
class Graph : public ErrorObject
{
public:
    Graph() : ErrorObject("Graph") {}

    /// Refuses a connection that closes a cycle.
    void connect(Node& from, const std::string& outPort, Node& to, const std::string& inPort);
    /// Only this in port loses its source; other readers of the out port keep it.
    void disconnect(Node& from, const std::string& outPort, Node& to, const std::string& inPort);
    /// Forgets a node. One that was ever connected must be disconnected and forgotten before it is destroyed.
    void deleteNode(const Node& node);
    /// Forgets all nodes.
    void clear();
    /// Null unless the node has been connected.
    Node* findNode(const ElementIdHashedString& id) const;

    /// Throws where the node refuses the message. True where the message has changed which of the node's out ports
    /// depend on which in ports.
    bool sendMsg(Node& node, const NodeMessage& message);
    /// The same for all nodes that have been connected and match, until one refuses. Where the pattern's type or name
    /// has a "*", only what stands before it is compared.
    bool sendMsg(const ElementIdHashedString& pattern, const NodeMessage& message);
    /// Makes everything stale that the node's data goes into.
    void setGraphDirty(Node& node);

    /// A render target is read from outside: its data is neither overwritten nor freed.
    void setRenderTarget(NodePortOut& port, bool isRenderTarget);
    /// The nodes without inputs that the port depends on. For a node that was never connected, that node.
    std::vector<Node*> getRootNodes(NodePortOut& port);
    /// Brings the data of the port up to date.
    void process(NodePortOut& port, const FrameInfo& frame);
    const GraphStatistics& statistics() const { return m_statistics; }

    /// Whether a message that a node doesn't know is an error.
    void setStrictMessages(bool strict) { m_strictMessages = strict; }
    /// A node that is connected while this is on never works in place, in the memory of its input.
    void setCopyAlways(bool copyAlways) { m_copyAlways = copyAlways; }
    /// Frees the data between the nodes as soon as its last reader has run.
    void setReleaseMode(bool release) { m_releaseMode = release; }

private:
    /// One out port to compute. A plan lists all that a target needs, each after its sources.
    struct Step
    {
        NodePortOut* port;
        std::vector<NodePortIn*> inputs;
        std::vector<NodePortOut*> lastReadHere; ///< the sources that no later step needs
    };
    using Plan = std::vector<Step>;

    /// An in port by its owner and name, which stay the same when a node changes between CPU and GPU.
    using Input = std::pair<const Node*, std::string>;

    void requirePortNames(const char* operation, const std::string& outPort, const std::string& inPort) const;
    void addNode(Node& node);
    void passDirtyMarksOn();
    void requireTaken(const Node& node, const NodeMessage& message, const MessageResult& result) const;
    void requireNoCycleThrough(Node& node, const NodeMessage& message) const;
    const Plan& planFor(NodePortOut& target);
    void run(const Step& step, const FrameInfo& frame);
    void skip(const Step& step);
    void freeData(NodePortOut& port) const;

    std::map<ElementIdHashedString, Node*> m_nodes;
    std::set<Input> m_copiedInputs;
    std::map<NodePortOut*, Plan> m_plans;
    /// Set until the nodes that depend on it are marked dirty. Where that runs out of memory, the next message makes up
    /// for it: the node itself reports no change when it gets the same message again.
    Node* m_changedNode = nullptr;
    GraphStatistics m_statistics;
    bool m_strictMessages = false;
    bool m_copyAlways = false;
    bool m_releaseMode = false;
};

}

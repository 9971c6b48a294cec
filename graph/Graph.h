#pragma once

#include "foundation/ErrorObject.h"
#include "graph/node/Node.h"
#include "graph/output/GraphStatistics.h"

#include <map>
#include <string>
#include <vector>

namespace Kova
{

/// How the nodes of a processor depend on each other, and the evaluation that runs only what is stale. The connections
/// themselves are those of the ports; nodes belong to the processor.
class Graph : public ErrorObject
{
public:
    Graph() : ErrorObject("Graph") {}

    /// Refuses a connection that closes a cycle.
    void connect(Node& from, const std::string& outPort, Node& to, const std::string& inPort);
    /// Only this in port loses its source; other readers of the out port keep it.
    void disconnect(Node& from, const std::string& outPort, Node& to, const std::string& inPort);
    void clear() { m_plans.clear(); }

    /// Throws where the node refuses the message. True where the node's inner edges have changed.
    bool sendMsg(Node& node, const NodeMessage& message);
    /// Makes everything stale that the node's data goes into.
    void setGraphDirty(Node& node);

    /// A render target is read from outside: its data is neither overwritten nor freed.
    void setRenderTarget(NodePortOut& port, bool isRenderTarget);
    /// The nodes without inputs that the port depends on.
    std::vector<Node*> getRootNodes(NodePortOut& port);
    /// Brings the data of the port up to date.
    void process(NodePortOut& port, const FrameInfo& frame);
    const GraphStatistics& statistics() const { return m_statistics; }

    /// Whether a message that a node doesn't know is an error.
    void setStrictMessages(bool strict) { m_strictMessages = strict; }
    /// Frees the data between the nodes as soon as its last reader has run.
    void setReleaseMode(bool release) { m_releaseMode = release; }

private:
    struct Step
    {
        NodePortOut* port;
        std::vector<NodePortIn*> inputs;
        std::vector<NodePortOut*> lastReadHere;
    };
    using Plan = std::vector<Step>;

    const Plan& planFor(NodePortOut& target);
    void run(const Step& step, const FrameInfo& frame);

    std::map<NodePortOut*, Plan> m_plans;
    GraphStatistics m_statistics;
    bool m_strictMessages = false;
    bool m_releaseMode = false;
};

}

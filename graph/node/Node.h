#pragma once

#include "foundation/ElementIdHashedString.h"
#include "foundation/ErrorObject.h"
#include "foundation/NodeMessage.h"
#include "graph/messages/NodeComChannel.h"
#include "graph/node/NodePort.h"
#include "graph/workers/ParallelProcessor.h"

#include <string>
#include <utility>
#include <vector>

namespace Kova
{

struct FrameInfo
{
    std::uint32_t imageNumber = 0;
};

/// A step of the graph: it has ports, takes its parameters as messages and computes the data of its out ports on
/// demand.
class Node : public ErrorObject
{
public:
    /// The data of the out port depends on that of the in port.
    struct InternalEdge
    {
        NodePortIn* in;
        NodePortOut* out;
    };

    explicit Node(ElementIdHashedString id);

    const ElementIdHashedString& getId() const { return m_id; }

    virtual std::vector<InternalEdge> getInternalEdges() = 0;
    virtual std::vector<NodePortOut*> getOutPorts() = 0;
    /// These throw where there is no port of that name.
    virtual NodePortIn& getInPort(const std::string& name) = 0;
    virtual NodePortOut& getOutPort(const std::string& name) = 0;
    virtual void markOutputsDirty() = 0;
    /// Makes another node the owner of all ports.
    virtual void reparentPorts(Node& owner) = 0;

    /// Computes the data of an out port. Implementations call this one first.
    virtual void process(NodePortOut& port, const FrameInfo& frame);
    /// Implementations hand on what they don't know.
    virtual MessageResult receiveMsg(const NodeMessage& message);
    /// An action is a name and a value, like a message, but is carried out at once and stored nowhere.
    virtual ErrorValue executeAction(const NodeMessage& action);

    /// Until there is a pool, the node's work runs on the calling thread.
    void setThreadPool(ThreadPool* pool) { m_parallel.setThreadPool(pool); }
    virtual void setComChannel(NodeComChannel* channel) { m_channel = channel; }
    virtual int getMaxCpuThreads() const { return m_parallel.numThreads(); }

    /// Publishes values; does nothing where nobody listens.
    void publish(std::vector<NodeMessage> values) const;

protected:
    /// Runs once, before the first frame.
    virtual void init() { logDebug("Initializing"); }

    const ParallelProcessor& parallel() const { return m_parallel; }

private:
    void initOnce();

    bool m_isInitialized = false;
    ElementIdHashedString m_id;
    ParallelProcessor m_parallel;
    std::pair<bool, double> m_proxyMode{false, 1.0};
    NodeComChannel* m_channel = nullptr;
};

}

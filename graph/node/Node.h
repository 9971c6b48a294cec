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

class FileOutputManager;
class GpuContext;
class PerformanceMonitor;

enum class NodeKind
{
    Root,
    Processing,
    Meta,
    Transition
};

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
    /// Compares only the hashes of the identifiers, as the graph does.
    bool hasSameId(const Node& other) const { return m_id == other.m_id; }
    virtual NodeKind getNodeKind() const { return NodeKind::Processing; }
    virtual bool usesGpu() const { return false; }
    virtual bool isInitialized() const { return m_isInitialized; }

    virtual std::vector<InternalEdge> getInternalEdges() = 0;
    virtual std::vector<NodePortOut*> getOutPorts() = 0;
    /// These throw where there is no port of that name.
    virtual NodePortIn& getInPort(const std::string& name) = 0;
    virtual NodePortOut& getOutPort(const std::string& name) = 0;
    virtual void markOutputsDirty() = 0;
    /// Makes all ports name another node as their owner: the MetaNode that stands for this one in the graph.
    virtual void reparentPorts(Node& owner) = 0;

    /// Computes the data of an out port. An override calls this first, which runs `init` once.
    virtual void process(NodePortOut& port, const FrameInfo& frame);
    /// Sets a parameter. An override passes the messages that it doesn't know to its base class.
    virtual MessageResult receiveMsg(const NodeMessage& message);
    /// An action is a name and a value, like a message, but is carried out at once and stored nowhere.
    virtual ErrorValue executeAction(const NodeMessage& action);
    /// This implementation of a node is about to work in the place of another. Both have had the same messages, but
    /// only the other has seen the latest frames.
    virtual void takeOverFrom(const Node& /*other*/) {}

    /// Until there is a pool, the node's work runs on the calling thread.
    void setThreadPool(ThreadPool* pool) { m_parallel.setThreadPool(pool); }
    virtual void setComChannel(NodeComChannel* channel) { m_channel = channel; }
    virtual void setPerformanceMonitor(PerformanceMonitor* monitor) { m_performanceMonitor = monitor; }
    virtual void setFileOutputManager(FileOutputManager* manager) { m_fileOutputManager = manager; }
    /// Tells the node which OpenGL context it works in. CPU nodes ignore it.
    virtual void setContextThread(GpuContext* /*thread*/) {}
    PerformanceMonitor* performanceMonitor() const { return m_performanceMonitor; }
    FileOutputManager* fileOutputManager() const { return m_fileOutputManager; }
    virtual int getMaxCpuThreads() const { return m_parallel.numThreads(); }

    /// Sends values to this node's subscribers (see NodeComHub), all of them or none.
    void publish(std::vector<NodeMessage> values, PostKind kind = PostKind::Store) const;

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
    PerformanceMonitor* m_performanceMonitor = nullptr;
    FileOutputManager* m_fileOutputManager = nullptr;
};

}

#pragma once

#include "graph/node/NodeInterface.h"

#include <map>
#include <memory>

namespace Kova
{

class InputManager;

/// One node of the graph, which wraps its implementations (CPU, OpenGL). One of them is current: its ports are
/// connected and it does the work. Messages reach all of them, so that they keep the same parameters.
class MetaNode : public Node
{
public:
    using Implementations = std::map<Implementation, std::unique_ptr<Node>>;

    /// The map must not be empty. Its first implementation is current at the start.
    MetaNode(ElementIdHashedString id, Implementations implementations);

    NodeKind getNodeKind() const override { return NodeKind::Meta; }
    bool usesGpu() const override { return true; }
    bool isInitialized() const override { return current().isInitialized(); }
    std::vector<InternalEdge> getInternalEdges() override { return current().getInternalEdges(); }
    std::vector<NodePortOut*> getOutPorts() override { return current().getOutPorts(); }
    NodePortIn& getInPort(const std::string& name) override { return current().getInPort(name); }
    NodePortOut& getOutPort(const std::string& name) override { return current().getOutPort(name); }
    void markOutputsDirty() override;
    void reparentPorts(Node& /*owner*/) override {}
    void process(NodePortOut& port, const FrameInfo& frame) override;
    /// "rendermode" ("cpu" or "gpu") chooses the current implementation.
    MessageResult receiveMsg(const NodeMessage& message) override;
    ErrorValue executeAction(const NodeMessage& action) override;
    void setComChannel(NodeComChannel* channel) override;
    void setPerformanceMonitor(PerformanceMonitor* monitor) override;
    void setFileOutputManager(FileOutputManager* manager) override;
    void setContextThread(GpuContext* thread) override;
    int getMaxCpuThreads() const override { return current().getMaxCpuThreads(); }

    /// In ascending order.
    std::vector<Implementation> getImplementationNumbers() const;
    NodePortIn& getInPort(const std::string& name, Implementation number);
    NodePortOut& getOutPort(const std::string& name, Implementation number);
    /// Moves the connections to the ports of that implementation and makes its outputs stale. Answers whether another
    /// one was current before. If it throws, nothing has changed.
    bool switchImplementation(Implementation number);

    /// Gives the manager to the implementations that are sources of frames (RootNode), and answers whether any is.
    bool setInputManager(InputManager* manager);
    /// Whether a source of frames has a new input, although no parameter has changed. Throws if the node is no source.
    bool isRootNodeDirty() const;

private:
    Node& current() const { return *m_current->second; }
    Node& implementation(Implementation number) const;
    MessageResult setRenderMode(const NodeMessage& message);

    const Implementations m_implementations;
    Implementations::const_iterator m_current;
};

}

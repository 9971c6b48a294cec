#pragma once

#include "graph/node/NodeInterface.h"

#include <map>
#include <memory>

namespace Kova
{

class InputManager;

/// Stands in the graph for all implementations of a node. One of them is current: its ports are connected and it does
/// the work; messages reach all, so that they keep the same parameters.
class MetaNode : public Node
{
public:
    using Implementations = std::map<Implementation, std::unique_ptr<Node>>;

    /// There must be an implementation; the first one is current.
    MetaNode(ElementIdHashedString id, Implementations implementations);

    std::vector<InternalEdge> getInternalEdges() override { return m_current->getInternalEdges(); }
    std::vector<NodePortOut*> getOutPorts() override { return m_current->getOutPorts(); }
    NodePortIn& getInPort(const std::string& name) override { return m_current->getInPort(name); }
    NodePortOut& getOutPort(const std::string& name) override { return m_current->getOutPort(name); }
    void markOutputsDirty() override;
    void reparentPorts(Node& /*owner*/) override {}
    void process(NodePortOut& port, const FrameInfo& frame) override { m_current->process(port, frame); }
    /// "rendermode" ("cpu" or "gpu") chooses the current implementation.
    MessageResult receiveMsg(const NodeMessage& message) override;
    ErrorValue executeAction(const NodeMessage& action) override { return m_current->executeAction(action); }
    void setComChannel(NodeComChannel* channel) override;
    int getMaxCpuThreads() const override { return m_current->getMaxCpuThreads(); }

    /// Gives it to those implementations that are sources.
    void setInputManager(InputManager* manager);
    /// Whether a source has something new by itself.
    bool hasNewInput() const;

private:
    MessageResult setRenderMode(const NodeMessage& message);
    bool switchImplementation(Implementation number);

    Implementations m_implementations;
    Node* m_current;
};

}

#pragma once

#include "graph/node/ImageOperation.h"
#include "graph/node/Node.h"

#include <memory>

namespace Kova
{

/// Base of the nodes that work on images or textures: it keeps any number (k) of ports, and the alignment and
/// allocator for new images.
class NodeImgProcKadic : public Node
{
public:
    NodeImgProcKadic(ElementIdHashedString id, const Tobrik::Alignment& alignment,
                     const Memory::MemAllocator& allocator);

    /// Every out port depends on every in port.
    std::vector<InternalEdge> getInternalEdges() override;
    std::vector<NodePortOut*> getOutPorts() override;
    NodePortIn& getInPort(const std::string& name) override;
    NodePortOut& getOutPort(const std::string& name) override;
    void markOutputsDirty() override;
    void reparentPorts(Node& owner) override;
    /// Tries `receiveParameter`, then the messages that all nodes know. A changed parameter makes the outputs stale.
    MessageResult receiveMsg(const NodeMessage& message) override;

    const Tobrik::Alignment& alignment() const { return m_alignment; }
    const Memory::MemAllocator& allocator() const { return *m_allocator; }

protected:
    virtual MessageResult receiveParameter(const NodeMessage& /*message*/) { return {MsgReturnType::MsgUnknown, {}}; }

    template <class Port = NodePortInImg>
    Port& addInPort(std::string name)
    {
        return static_cast<Port&>(*m_inPorts.emplace_back(std::make_unique<Port>(*this, std::move(name))));
    }
    template <class Port, class... Arguments>
    Port& addOutPort(Arguments&&... arguments)
    {
        return static_cast<Port&>(
            *m_outPorts.emplace_back(std::make_unique<Port>(*this, std::forward<Arguments>(arguments)...)));
    }
    NodePortIn& firstInPort() { return *m_inPorts.front(); }
    /// Looks among the ports that `getOutPorts` lists; null if none has the name.
    NodePortOut* findOutPort(const std::string& name);

private:
    Tobrik::Alignment m_alignment;
    std::unique_ptr<Memory::MemAllocator> m_allocator;
    std::vector<std::unique_ptr<NodePortIn>> m_inPorts;
    std::vector<std::unique_ptr<NodePortOut>> m_outPorts;
};

/// A node that runs one NodeOperation from its first in port to its one out port, or after the message "disable" hands
/// the input on unchanged. CpuNode and GpuNode add the ports and what depends on their kind of data.
class NodeImgProcMonadic : public NodeImgProcKadic
{
public:
    NodePortOut& getOutPort(const std::string& name) override;
    MessageResult receiveMsg(const NodeMessage& message) override;
    ErrorValue executeAction(const NodeMessage& action) override;
    void takeOverFrom(const Node& other) override;
    void process(NodePortOut& port, const FrameInfo& info) override;

    bool isDisabled() const { return m_isDisabled; }

protected:
    NodeImgProcMonadic(ElementIdHashedString id, const Tobrik::Alignment& alignment,
                       const Memory::MemAllocator& allocator, bool canBeDisabled,
                       std::unique_ptr<NodeOperation> operation);

    NodeOperation& nodeOperation() const { return *m_operation; }
    /// Makes the input the output.
    void processIfDisabled();

    NodePortInImg* secondInPort = nullptr;

private:
    /// How the node uses the memory of its input while it is enabled.
    virtual DataAccessPolicy getDataAccessPolicy() const = 0;
    virtual ImageShape inputShape() = 0;
    /// These two fill an out port, with the input itself or with the operation's result, and return that port.
    virtual NodePortOut& shareInput() = 0;
    virtual NodePortOut& computeOutput(Frame& frame, const ImageShape& input) = 0;
    /// Adds the node's context to the error of a failed frame.
    virtual ErrorValue frameError(ErrorValue cause) const = 0;

    MessageResult disable(bool disabled);
    void processFrame(NodePortOut& port, const FrameInfo& info);

    const std::unique_ptr<NodeOperation> m_operation;
    const bool m_canBeDisabled;
    bool m_isDisabled = false;
};

}

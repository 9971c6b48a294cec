#pragma once

#include "graph/node/Node.h"

#include <memory>

namespace Kova
{

/// Base of the CPU nodes: any number of ports, and what new images are made with.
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

    const Tobrik::Alignment& alignment() const { return m_alignment; }
    const Memory::MemAllocator& allocator() const { return *m_allocator; }

protected:
    NodePortInImg& addInPort(std::string name);
    template <class Port>
    Port& addOutPort(std::string name)
    {
        m_outPorts.push_back(std::make_unique<Port>(*this, std::move(name)));
        return static_cast<Port&>(*m_outPorts.back());
    }

private:
    Tobrik::Alignment m_alignment;
    std::unique_ptr<Memory::MemAllocator> m_allocator;
    std::vector<std::unique_ptr<NodePortInImg>> m_inPorts;
    std::vector<std::unique_ptr<NodePortOut>> m_outPorts;
};

/// One image in, one out, and "disable", which hands the input on.
class NodeImgProcMonadic : public NodeImgProcKadic
{
public:
    NodeImgProcMonadic(ElementIdHashedString id, const Tobrik::Alignment& alignment,
                       const Memory::MemAllocator& allocator, bool canBeDisabled);

    MessageResult receiveMsg(const NodeMessage& message) override;

protected:
    /// What the node wants with its input while it is enabled.
    virtual DataAccessPolicy getDataAccessPolicy() const = 0;

    bool isDisabled() const { return m_isDisabled; }
    /// Makes the input image the output image.
    void processIfDisabled();

    NodePortInImg& inPort;
    NodePortOutImg& outPort;

private:
    MessageResult disable(bool disabled);

    const bool m_canBeDisabled;
    bool m_isDisabled = false;
};

}

#include "graph/node/NodeImgProc.h"

namespace Kova
{
namespace
{

template <class Ports>
auto* findPort(const Ports& ports, const std::string& name)
{
    for (const auto& port : ports)
        if (port->name() == name)
            return port.get();
    return static_cast<decltype(ports.front().get())>(nullptr);
}

}

NodeImgProcKadic::NodeImgProcKadic(ElementIdHashedString id, const Tobrik::Alignment& alignment,
                                   const Memory::MemAllocator& allocator)
    : Node(std::move(id)), m_alignment(alignment.checked()), m_allocator(allocator.clone())
{}

NodePortInImg& NodeImgProcKadic::addInPort(std::string name)
{
    m_inPorts.push_back(std::make_unique<NodePortInImg>(*this, std::move(name)));
    return *m_inPorts.back();
}

std::vector<Node::InternalEdge> NodeImgProcKadic::getInternalEdges()
{
    std::vector<InternalEdge> edges;
    for (const auto& in : m_inPorts)
        for (NodePortOut* out : getOutPorts())
            edges.push_back({in.get(), out});
    return edges;
}

std::vector<NodePortOut*> NodeImgProcKadic::getOutPorts()
{
    std::vector<NodePortOut*> ports;
    for (const auto& port : m_outPorts)
        ports.push_back(port.get());
    return ports;
}

NodePortIn& NodeImgProcKadic::getInPort(const std::string& name)
{
    if (NodePortInImg* port = findPort(m_inPorts, name))
        return *port;
    throw ErrorValue("In port with ID '%s' not found", name);
}

NodePortOut& NodeImgProcKadic::getOutPort(const std::string& name)
{
    if (NodePortOut* port = findPort(m_outPorts, name))
        return *port;
    throw ErrorValue("Out port with ID '%s' not found in node %s", name, getId().toString());
}

void NodeImgProcKadic::markOutputsDirty()
{
    for (const auto& port : m_outPorts)
        port->dirty = true;
}

void NodeImgProcKadic::reparentPorts(Node& owner)
{
    for (const auto& port : m_inPorts)
        port->setOwner(owner);
    for (const auto& port : m_outPorts)
        port->setOwner(owner);
}

NodeImgProcMonadic::NodeImgProcMonadic(ElementIdHashedString id, const Tobrik::Alignment& alignment,
                                       const Memory::MemAllocator& allocator, bool canBeDisabled)
    : NodeImgProcKadic(std::move(id), alignment, allocator), inPort(addInPort("in")),
      outPort(addOutPort<NodePortOutImg>("out")), m_canBeDisabled(canBeDisabled)
{}

MessageResult NodeImgProcMonadic::receiveMsg(const NodeMessage& message)
{
    if (message.name != "disable")
        return NodeImgProcKadic::receiveMsg(message);
    return handleMessage(getId().toString(), message, [&] { return disable(boost::any_cast<bool>(message.value)); });
}

MessageResult NodeImgProcMonadic::disable(bool disabled)
{
    MessageResult result;
    if (!m_canBeDisabled) {
        logDebug("receiveMsg: Received message %s but node cannot be disabled.", "disable");
        return result;
    }
    if (disabled == m_isDisabled)
        return result;
    logDebug("receiveMsg: %s node.", disabled ? "Disabling" : "Enabling");
    m_isDisabled = disabled;
    inPort.setDataAccessPolicy(disabled ? DataAccessPolicy::Propagate : getDataAccessPolicy());
    markOutputsDirty();
    result.stateChanged = true;
    result.policyChanged = true;
    return result;
}

void NodeImgProcMonadic::processIfDisabled()
{
    outPort.image.map(inPort.getImage());
    outPort.getMetaData() = inPort.getMetaData();
    outPort.dirty = false;
}

}

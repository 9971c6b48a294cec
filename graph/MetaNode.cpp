#include "graph/MetaNode.h"

#include "io/sequence/RootNode.h"

namespace Kova
{
namespace
{

/// What several nodes made of one message: a refusal counts most, then that one of them took it.
MessageResult joined(MessageResult first, const MessageResult& second)
{
    const auto weight = [](const MessageResult& result) {
        return result.returnType == MsgReturnType::MsgInvalid ? 2 : result.returnType == MsgReturnType::MsgHandled;
    };
    if (weight(second) > weight(first)) {
        first.returnType = second.returnType;
        first.error = second.error;
    }
    first.stateChanged |= second.stateChanged;
    first.structureChanged |= second.structureChanged;
    first.policyChanged |= second.policyChanged;
    return first;
}

}

MetaNode::MetaNode(ElementIdHashedString id, Implementations implementations)
    : Node(std::move(id)), m_implementations(std::move(implementations)),
      m_current(m_implementations.begin()->second.get())
{
    for (const auto& [number, node] : m_implementations)
        node->reparentPorts(*this);
}

void MetaNode::markOutputsDirty()
{
    for (const auto& [number, node] : m_implementations)
        node->markOutputsDirty();
}

void MetaNode::setComChannel(NodeComChannel* channel)
{
    for (const auto& [number, node] : m_implementations)
        node->setComChannel(channel);
}

void MetaNode::setInputManager(InputManager* manager)
{
    for (const auto& [number, node] : m_implementations)
        if (auto* root = dynamic_cast<RootNode*>(node.get()))
            root->setInputManager(manager);
}

bool MetaNode::hasNewInput() const
{
    const auto* root = dynamic_cast<const RootNode*>(m_current);
    return root && root->hasNewInput();
}

MessageResult MetaNode::receiveMsg(const NodeMessage& message)
{
    if (message.name == "rendermode")
        return handleMessage(getId().toString(), message, [&] { return setRenderMode(message); });
    auto node = m_implementations.begin();
    MessageResult result = node->second->receiveMsg(message);
    while (++node != m_implementations.end())
        result = joined(std::move(result), node->second->receiveMsg(message));
    return result;
}

MessageResult MetaNode::setRenderMode(const NodeMessage& message)
{
    const std::string& mode = boost::any_cast<const std::string&>(message.value);
    MessageResult result;
    if (mode != "cpu" && mode != "gpu") {
        result.returnType = MsgReturnType::MsgInvalid;
        result.error.setError("%s: '%s' is no longer supported", getId().toString(), message.name);
        return result;
    }
    result.stateChanged = switchImplementation(mode == "gpu" ? Implementation::OpenGl : Implementation::Cpu);
    result.structureChanged = result.stateChanged;
    return result;
}

/// Where the node lacks the implementation, it takes the first that it has.
bool MetaNode::switchImplementation(Implementation number)
{
    const auto wanted = m_implementations.find(number);
    Node* next = (wanted == m_implementations.end() ? m_implementations.begin() : wanted)->second.get();
    if (next == m_current)
        return false;
    for (const InternalEdge& edge : m_current->getInternalEdges()) {
        NodePortOut* source = edge.in->getConnection();
        edge.in->setConnection(nullptr);
        if (source)
            next->getInPort(edge.in->name()).setConnection(source);
    }
    for (NodePortOut* port : m_current->getOutPorts()) {
        const std::vector<NodePortIn*> readers = port->connections();
        for (NodePortIn* reader : readers)
            reader->setConnection(&next->getOutPort(port->name()));
        next->getOutPort(port->name()).isRenderTarget = std::exchange(port->isRenderTarget, false);
    }
    m_current = next;
    m_current->markOutputsDirty();
    return true;
}

}

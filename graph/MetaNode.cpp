/*
 * Lets several implementations of one node, such as one for OpenGL, appear to the graph as a
 * single node with one ID. One of them is current and does the processing, while messages and
 * settings go to all, so that the others are ready to take its place. The message "rendermode" is
 * handled by the meta node itself: it selects an implementation, moves the connections to its
 * ports and reports a changed structure, upon which the graph drops plans that point to the old
 * ports.
 */
#include "graph/MetaNode.h"

#include "graph/gpu/TransitionNode.h"
#include "graph/node/RootNode.h"

namespace Kova
{
namespace
{

/// What several nodes made of one message: a refusal counts most, then that one of them took it.
MessageResult joined(MessageResult first, const MessageResult& second)
{
    // Refused weighs 2, handled 1, anything else 0. At equal weight the earlier answer stays:
    // "unknown" followed by "handled" gives "handled", and so does the reverse.
    const auto weight = [](const MessageResult& result) {
        return result.returnType == MsgReturnType::MsgInvalid ? 2 : result.returnType == MsgReturnType::MsgHandled;
    };
    if (weight(second) > weight(first)) {
        first.returnType = second.returnType;
        first.error = second.error;
    }
    // The changes count whatever the answer was, because a node may change and still be
    // outweighed, or refuse.
    first.stateChanged |= second.stateChanged;
    first.structureChanged |= second.structureChanged;
    first.policyChanged |= second.policyChanged;
    return first;
}

/// One connection as it goes from the ports of one implementation to those of another.
struct Rewiring
{
    // Gives up its connection before `reader` takes `source`. For a reader behind the node both
    // can be the same port, and just the source is new.
    NodePortIn* oldReader;
    NodePortIn* reader;
    NodePortOut* source;
};

TransitionNode* transitionOf(const NodePort& port)
{
    return dynamic_cast<TransitionNode*>(&port.owner());
}

/// Changes nothing, but throws where a connection can't be made. A transition beside the node follows with its port
/// for the new kind of data.
std::vector<Rewiring> planRewiring(Node& from, Node& to)
{
    // Ports of the two implementations are paired by name. The list is complete before anything
    // moves, since moving a connection alters the very lists of readers that are walked here.
    std::vector<Rewiring> plan;
    for (const Node::InternalEdge& edge : from.getInternalEdges())
        if (NodePortOut* source = edge.in->getConnection()) {
            NodePortIn& reader = to.getInPort(edge.in->name());
            // A transition converts between kinds of data. If one feeds the node, the new
            // implementation has to read from the out port that matches its own kind.
            TransitionNode* transition = transitionOf(*source);
            plan.push_back(
                {edge.in, &reader, transition ? &transition->getOutPortForType(reader.getDataType()) : source});
        }
    for (NodePortOut* port : from.getOutPorts()) {
        NodePortOut& source = to.getOutPort(port->name());
        for (NodePortIn* reader : port->connections()) {
            TransitionNode* transition = transitionOf(*reader);
            plan.push_back(
                {reader, transition ? &transition->getInPortForType(source.getDataType()) : reader, &source});
        }
    }
    // Every new connection is checked before the caller cuts the first old one, so a refusal
    // leaves the graph as it was.
    for (const Rewiring& step : plan)
        step.reader->checkConnection(*step.source);
    return plan;
}

void moveConnections(Node& from, Node& to)
{
    for (const Rewiring& step : planRewiring(from, to)) {
        // Cut first, as old and new reader may be one port.
        step.oldReader->setConnection(nullptr);
        step.reader->setConnection(step.source);
        // The transitions on both sides have to learn which kind of data now passes through them.
        if (TransitionNode* behind = transitionOf(*step.reader))
            behind->setInType(step.reader->getDataType());
        if (TransitionNode* before = transitionOf(*step.source))
            before->setOutType(step.source->getDataType());
    }
    for (NodePortOut* port : from.getOutPorts()) {
        // The mark moves along with the connections. Left behind, it would protect a port that
        // nobody reads any more, while the new one could be overwritten or freed.
        to.getOutPort(port->name()).isRenderTarget = std::exchange(port->isRenderTarget, false);
        // The old implementation is out of use and needn't hold on to its results.
        port->freeData();
    }
}

}

// Needs at least one implementation, as the first becomes the current one and is used without a
// check.
MetaNode::MetaNode(ElementIdHashedString id, Implementations implementations)
    : Node(std::move(id)), m_implementations(std::move(implementations)), m_current(m_implementations.begin())
{
    // The graph reaches nodes through the owner of a port. With the meta node as owner of all
    // these ports, it sees the same node whichever implementation is current.
    for (const auto& [number, node] : m_implementations)
        node->reparentPorts(*this);
}

void MetaNode::markOutputsDirty()
{
    for (const auto& [number, node] : m_implementations)
        node->markOutputsDirty();
}

void MetaNode::process(NodePortOut& port, const FrameInfo& frame)
{
    logDebug("process: using implementation %d", static_cast<int>(m_current->first));
    current().process(port, frame);
}

ErrorValue MetaNode::executeAction(const NodeMessage& action)
{
    logDebug("executeAction: using implementation %d", static_cast<int>(m_current->first));
    return current().executeAction(action);
}

void MetaNode::setComChannel(NodeComChannel* channel)
{
    // Given to all implementations, so that a later switch finds the new one fully set up. The
    // setters below do the same for the same reason.
    for (const auto& [number, node] : m_implementations)
        node->setComChannel(channel);
}

void MetaNode::setPerformanceMonitor(PerformanceMonitor* monitor)
{
    for (const auto& [number, node] : m_implementations)
        node->setPerformanceMonitor(monitor);
}

void MetaNode::setFileOutputManager(FileOutputManager* manager)
{
    for (const auto& [number, node] : m_implementations)
        node->setFileOutputManager(manager);
}

void MetaNode::setContextThread(GpuContext* thread)
{
    for (const auto& [number, node] : m_implementations)
        node->setContextThread(thread);
}

// True if at least one implementation is a root node; the others are passed over.
bool MetaNode::setInputManager(InputManager* manager)
{
    bool hasRoot = false;
    for (const auto& [number, node] : m_implementations)
        if (auto* root = dynamic_cast<RootNode*>(node.get())) {
            root->setInputManager(manager);
            hasRoot = true;
        }
    return hasRoot;
}

bool MetaNode::isRootNodeDirty() const
{
    // Asks the current implementation alone. Calling this for a node whose current implementation
    // isn't a root node is an error.
    const auto* root = dynamic_cast<const RootNode*>(&current());
    if (!root)
        throw ErrorValue("Can haz no RootNode");
    return root->hasNewInput();
}

std::vector<Implementation> MetaNode::getImplementationNumbers() const
{
    std::vector<Implementation> numbers;
    for (const auto& [number, node] : m_implementations)
        numbers.push_back(number);
    return numbers;
}

Node& MetaNode::implementation(Implementation number) const
{
    const auto found = m_implementations.find(number);
    if (found == m_implementations.end())
        throw ErrorValue("Invalid implementation");
    return *found->second;
}

NodePortIn& MetaNode::getInPort(const std::string& name, Implementation number)
{
    return implementation(number).getInPort(name);
}

NodePortOut& MetaNode::getOutPort(const std::string& name, Implementation number)
{
    return implementation(number).getOutPort(name);
}

MessageResult MetaNode::receiveMsg(const NodeMessage& message)
{
    if (message.name == "rendermode")
        return handleMessage(getId().toString(), message, [&] { return setRenderMode(message); });
    // Those not in use get the message too, or they would work with old parameters after a switch.
    // A refusal by one doesn't keep it from the rest.
    auto node = m_implementations.begin();
    MessageResult result = node->second->receiveMsg(message);
    while (++node != m_implementations.end())
        result = joined(std::move(result), node->second->receiveMsg(message));
    return result;
}

/// A mode that the node lacks, or that nobody knows, selects the first implementation.
MessageResult MetaNode::setRenderMode(const NodeMessage& message)
{
    const std::string& mode = boost::any_cast<const std::string&>(message.value);
    // "gpu" on a node without an OpenGL implementation is no error: it quietly selects the first
    // one.
    const bool takesGpu = mode == "gpu" && m_implementations.count(Implementation::OpenGl);
    MessageResult result;
    const ErrorValue refusal = asResult([&] {
        result.structureChanged =
            switchImplementation(takesGpu ? Implementation::OpenGl : m_implementations.begin()->first);
        // Reached if the switch has worked. If it throws, both flags stay as they were and the
        // result carries the refusal.
        result.stateChanged = true;
    });
    // An unknown mode is refused although the switch to the first implementation has already
    // happened. The flags still report the change, so the graph can act on it.
    if (refusal.isError())
        result.error.setError("%s: %s", getId().toString(), refusal.message());
    else if (mode != "cpu" && mode != "gpu")
        result.error.setError("%s: '%s' is no longer supported", getId().toString(), message.name);
    if (result.error.isError())
        result.returnType = MsgReturnType::MsgInvalid;
    return result;
}

bool MetaNode::switchImplementation(Implementation number)
{
    const auto next = m_implementations.find(number);
    if (next == m_implementations.end())
        throw ErrorValue("Implementation %d does not exist", static_cast<int>(number));
    const bool isOther = next != m_current;
    if (isOther) {
        // m_current still names the old implementation while its state and connections are taken
        // over. If either step throws, it goes on being the one in use.
        next->second->takeOverFrom(current());
        moveConnections(current(), *next->second);
    }
    m_current = next;
    // Done even if the same implementation is chosen again: nothing moves then, but its results
    // count as stale.
    current().markOutputsDirty();
    return isOther;
}

}

/*
 * Runs the steps of a frame that image nodes share, and keeps the state of their ports. For an
 * enabled node, `processFrame` runs `init` once, checks the planes, lets the operation prepare,
 * has the derived class compute the output and then marks that port as computed. A disabled node
 * hands on its input instead. `disable` switches the flag, the shown port and the access policy
 * together, which `processIfDisabled` relies on.
 */
#include "graph/node/NodeImgProc.h"

namespace Kova
{
namespace
{

// Comes last in a frame: if an earlier step throws, the port keeps its old metadata and its dirty
// flag.
void markComputed(NodePortOut& port, MetaDataMap metaData)
{
    port.getMetaData() = std::move(metaData);
    port.dirty = false;
}

}

NodeImgProcKadic::NodeImgProcKadic(ElementIdHashedString id, const Tobrik::Alignment& alignment,
                                   const Memory::MemAllocator& allocator)
    : Node(std::move(id)), m_alignment(alignment.checked()), m_allocator(allocator.clone())
{}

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
    for (const auto& port : m_inPorts)
        if (port->name() == name)
            return *port;
    throw ErrorValue("In port with ID '%s' not found", name);
}

NodePortOut* NodeImgProcKadic::findOutPort(const std::string& name)
{
    // The virtual `getOutPorts` leaves out a hidden port, so that one can't be found by name.
    for (NodePortOut* port : getOutPorts())
        if (port->name() == name)
            return port;
    return nullptr;
}

NodePortOut& NodeImgProcKadic::getOutPort(const std::string& name)
{
    if (NodePortOut* port = findOutPort(name))
        return *port;
    throw ErrorValue("Out port with ID '%s' not found", name);
}

void NodeImgProcKadic::markOutputsDirty()
{
    // Includes ports that `getOutPorts` hides, so one that is shown again later is computed anew.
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

MessageResult NodeImgProcKadic::receiveMsg(const NodeMessage& message)
{
    MessageResult result = receiveParameter(message);
    // What `Node` sets, such as the thread count, doesn't mark the outputs dirty.
    if (result.returnType == MsgReturnType::MsgUnknown)
        return Node::receiveMsg(message);
    if (result.stateChanged)
        markOutputsDirty();
    return result;
}

NodeImgProcMonadic::NodeImgProcMonadic(ElementIdHashedString id, const Tobrik::Alignment& alignment,
                                       const Memory::MemAllocator& allocator, bool canBeDisabled,
                                       std::unique_ptr<NodeOperation> operation)
    : NodeImgProcKadic(std::move(id), alignment, allocator), m_operation(std::move(operation)),
      m_canBeDisabled(canBeDisabled)
{}

NodePortOut& NodeImgProcMonadic::getOutPort(const std::string& name)
{
    if (m_operation->namesNodeInPortError() && !findOutPort(name))
        throw ErrorValue("Out port with ID '%s' not found in node %s", name, getId().toString());
    return NodeImgProcKadic::getOutPort(name);
}

MessageResult NodeImgProcMonadic::receiveMsg(const NodeMessage& message)
{
    // An operation that doesn't know "disable" gets it like any other message.
    if (message.name != "disable" || !m_operation->knowsDisable())
        return NodeImgProcKadic::receiveMsg(message);
    if (!m_canBeDisabled) {
        logDebug("receiveMsg: Received message %s but node cannot be disabled.", message.name);
        return {};
    }
    return handleMessage(getId().toString(), message, [&] { return disable(boost::any_cast<bool>(message.value)); });
}

MessageResult NodeImgProcMonadic::disable(bool disabled)
{
    MessageResult result;
    if (disabled == m_isDisabled)
        return result;
    // A type whose result is another kind of data than its input shows another out port now. Readers can't follow.
    NodePortOut& before = *getOutPorts().front();
    // `getOutPorts` goes by this flag, so it has to change before `after` is read.
    m_isDisabled = disabled;
    try {
        NodePortOut& after = *getOutPorts().front();
        if (&after != &before && before.isConnected())
            before.connections().front()->checkConnection(after);
        // If both are the same port, the exchange clears the flag and the assignment puts it back,
        // so true stays true.
        after.isRenderTarget = std::exchange(before.isRenderTarget, false);
    } catch (...) {
        // The old state was `!disabled`, as equal states returned above.
        m_isDisabled = !disabled;
        throw;
    }
    logDebug(disabled ? "receiveMsg: Disabling node." : "receiveMsg: Enabling node.");
    // `processIfDisabled` refuses to share the input under another policy than Propagate.
    firstInPort().setDataAccessPolicy(disabled ? DataAccessPolicy::Propagate : getDataAccessPolicy());
    markOutputsDirty();
    result.stateChanged = true;
    result.policyChanged = true;
    return result;
}

ErrorValue NodeImgProcMonadic::executeAction(const NodeMessage& action)
{
    return handleAction(getId().toString(), action, [&] {
        // Runs `init` if nothing has run it yet. Its error is thrown on, so the operation's action
        // doesn't run in that call.
        Node::executeAction(action).throwIfError();
        m_operation->executeAction(action);
    });
}

void NodeImgProcMonadic::takeOverFrom(const Node& other)
{
    if (const auto* twin = dynamic_cast<const NodeImgProcMonadic*>(&other))
        m_operation->takeOverFrom(*twin->m_operation);
}

void NodeImgProcMonadic::process(NodePortOut& port, const FrameInfo& info)
{
    // The graph reports any other exception.
    try {
        processFrame(port, info);
    } catch (const ErrorValue& error) {
        throw frameError(error);
    } catch (const std::exception& exception) {
        throw frameError(ErrorValue("%s", exception.what()));
    }
}

void NodeImgProcMonadic::processFrame(NodePortOut& port, const FrameInfo& info)
{
    // This path skips `init` too, which then waits for the first enabled frame or an action.
    if (m_isDisabled && !m_operation->preparesWhileDisabled())
        return processIfDisabled();
    Node::process(port, info);
    const ImageShape shape = inputShape();
    // Checked before `prepare`, which can therefore count on these planes.
    if (shape.planes < m_operation->minimumPlanes())
        throw ErrorValue("Minimum %d color channels required (input image has only %d)", m_operation->minimumPlanes(),
                         shape.planes);
    // The frame gets a copy of the metadata, so what the operation changes in it doesn't reach the
    // in port.
    Frame frame{*this, parallel(), alignment(), allocator(), info, firstInPort().getMetaData(), secondInPort};
    m_operation->prepare(frame, shape);
    // For a disabled node, `prepare` ran only for its chance to fail; the metadata it left is
    // dropped, and the input's goes on.
    if (m_isDisabled)
        return processIfDisabled();
    NodePortOut& output = computeOutput(frame, shape);
    markComputed(output, std::move(frame.metaData));
}

void NodeImgProcMonadic::processIfDisabled()
{
    const char* const base = usesGpu() ? "NodeGpuProcMonadic" : "NodeImgProcMonadic";
    if (!m_isDisabled)
        throw ErrorValue("%s: internal error: processIfDisabled() called but node is not disabled.", base);
    if (const DataAccessPolicy policy = firstInPort().checkDataAccessPolicy(); policy != DataAccessPolicy::Propagate)
        throw ErrorValue(
            "%s::processIfDisabled() internal error: in port data access policy is %d != DataAccessPropagate", base,
            static_cast<int>(policy));
    NodePortOut& output = shareInput();
    markComputed(output, firstInPort().getMetaData());
}

}

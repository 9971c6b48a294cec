/*
 * Answers a request for one out port by running the nodes whose data is stale, sources first.
 * Dependencies run along two kinds of edges: a connection leads from an out port to in ports of
 * other nodes, and an internal edge leads from an in port to an out port of the same node.
 * process() takes a plan from planFor(), which is cached per target and dropped when connections,
 * render targets or the inner structure of a node change. Whether a step of the plan runs depends
 * on the dirty flag of its port. Messages, new connections and in-place writes set that flag on
 * everything they make stale.
 */
#include "graph/Graph.h"

#include "foundation/HighPerfTimer.h"
#include "graph/node/NodeMessageDefinition.h"

#include <algorithm>
#include <set>

namespace Kova
{
namespace
{

using InPorts = std::vector<NodePortIn*>;
using OutPorts = std::vector<NodePortOut*>;

/// The in ports that an out port of the same node depends on.
InPorts inputsOf(NodePortOut& port)
{
    InPorts inputs;
    for (const Node::InternalEdge& edge : port.owner().getInternalEdges())
        if (edge.out == &port)
            inputs.push_back(edge.in);
    return inputs;
}

OutPorts outputsOf(NodePortIn& port)
{
    OutPorts outputs;
    for (const Node::InternalEdge& edge : port.owner().getInternalEdges())
        if (edge.in == &port)
            outputs.push_back(edge.out);
    return outputs;
}

/// These out ports and all that depend on them through in ports which `follows` accepts.
template <class Follows>
OutPorts downstreamOf(OutPorts ports, const Follows& follows)
{
    // Holds whatever is in `ports` already, so a port reached by two ways is added once and the
    // walk ends. If A feeds B and C, and both feed D, then D is appended while B is handled and
    // refused while C is.
    std::set<NodePortOut*> seen(ports.begin(), ports.end());
    // The list grows during the loop. An index survives the reallocation that push_back() may
    // cause; an iterator would not.
    for (std::size_t i = 0; i < ports.size(); ++i)
        for (NodePortIn* reader : ports[i]->connections())
            if (follows(*reader))
                for (NodePortOut* output : outputsOf(*reader))
                    if (seen.insert(output).second)
                        ports.push_back(output);
    return ports;
}

OutPorts downstreamOf(OutPorts ports)
{
    return downstreamOf(std::move(ports), [](const NodePortIn&) { return true; });
}

void markDirty(const OutPorts& ports)
{
    for (NodePortOut* port : ports)
        port->dirty = true;
}

ErrorValue cycleError()
{
    return ErrorValue("There are cycles in the graph").addContext("Graph consistency check failed");
}

/// All out ports that the target depends on, each behind its own sources; the target comes last.
OutPorts processingOrder(NodePortOut& target)
{
    OutPorts order;
    OutPorts path{&target};
    // No entry: not visited yet. False: its sources are still being worked on. True: it stands in
    // `order`.
    std::map<NodePortOut*, bool> isFinished;
    while (!path.empty()) {
        NodePortOut* port = path.back();
        // emplace() leaves an existing entry alone. A port that comes to the top a second time
        // therefore has its sources behind it and can be appended.
        const auto [visit, isNew] = isFinished.emplace(port, false);
        if (!isNew) {
            path.pop_back();
            // A port may lie on the path more than once, and the first pop alone may append it. If
            // T reads A and B, and B reads A, the path grows to T, A, B, A. The upper A is
            // appended, then B; the lower A is dropped, and T ends the order A, B, T.
            if (!std::exchange(visit->second, true))
                order.push_back(port);
            continue;
        }
        for (NodePortIn* input : inputsOf(*port)) {
            NodePortOut* source = input->getConnection();
            if (!source)
                continue;
            // A source that was begun but not finished is waiting for this very port, so the two
            // depend on each other. A finished one needs no second visit.
            const auto seen = isFinished.find(source);
            if (seen == isFinished.end())
                path.push_back(source);
            else if (!seen->second)
                throw cycleError();
        }
    }
    return order;
}

OutPorts dirtyPortsOf(Node& node)
{
    OutPorts ports;
    for (NodePortOut* port : node.getOutPorts())
        if (port->dirty)
            ports.push_back(port);
    return ports;
}

bool writesIntoSource(const NodePortIn& port)
{
    // planFor() decides on copyRequired, so the answer is up to date once the plan for the target
    // has been made.
    return port.checkDataAccessPolicy() == DataAccessPolicy::InPlace && !port.copyRequired;
}

/// Whether what comes out of the node lies in the memory that comes in here.
bool passesMemoryOn(const NodePortIn& port)
{
    return port.checkDataAccessPolicy() == DataAccessPolicy::Propagate || writesIntoSource(port);
}

/// The out ports whose memory an in port sees: its source, and further ones where nodes only hand on their input.
OutPorts sharedSourcesOf(NodePortIn& port)
{
    OutPorts sources;
    // Grows as the walk goes upstream through nodes that propagate their input. If this port reads
    // P, and P hands on what it gets from Q, both P and Q are sources. The search below keeps a
    // reader from being added twice.
    InPorts readers{&port};
    for (std::size_t i = 0; i < readers.size(); ++i) {
        NodePortOut* source = readers[i]->getConnection();
        if (!source)
            continue;
        sources.push_back(source);
        for (NodePortIn* input : inputsOf(*source))
            if (input->checkDataAccessPolicy() == DataAccessPolicy::Propagate &&
                std::find(readers.begin(), readers.end(), input) == readers.end())
                readers.push_back(input);
    }
    return sources;
}

/// A root node can't hand out its data a second time, as it has to where each of several targets calls for it.
bool isNeededAgain(NodePortOut& port)
{
    // A port with inputs can be computed again from its sources, so overwriting it costs time but
    // loses nothing.
    if (!inputsOf(port).empty())
        return false;
    // The list includes the port itself, so its own render target mark counts too.
    const OutPorts dependents = downstreamOf({&port});
    return std::count_if(dependents.begin(), dependents.end(),
                         [](const NodePortOut* dependent) { return dependent->isRenderTarget; }) > 1;
}

bool hasOtherReaders(NodePortIn& port)
{
    // Every port that shares the memory has to be asked. A render target counts as one more
    // reader: one connection plus the mark makes 2, which is more than 1, and the data must not be
    // overwritten.
    const OutPorts sources = sharedSourcesOf(port);
    return std::any_of(sources.begin(), sources.end(), [](NodePortOut* source) {
        return source->connections().size() + source->isRenderTarget > 1 || isNeededAgain(*source);
    });
}

bool isDebugLogged()
{
    return BasicLogger::instance().isEnabled(LogLevel::Debug);
}

std::string textForLog(const boost::any& value)
{
    const std::optional<ValueText> text = textFromValue(value);
    return text ? text->text : typeNameOf(value);
}

bool matches(const std::string& pattern, const std::string& text)
{
    // Without a placeholder this is npos, and compare() then takes both texts whole, so they must
    // be equal. "Img*" gives 3: the first three characters decide, and "Im" fails because it is
    // shorter. "*" gives 0 and matches any text.
    const std::size_t placeholder = pattern.find('*');
    return text.compare(0, placeholder, pattern, 0, placeholder) == 0;
}

void processGuarded(Node& node, NodePortOut& port, const FrameInfo& frame)
{
    // Whatever a node throws leaves here as an ErrorValue. One that is an ErrorValue already
    // passes unchanged and keeps its context.
    try {
        node.process(port, frame);
    } catch (const ErrorValue&) {
        throw;
    } catch (const std::exception& exception) {
        // The text goes through "%s" because a percent sign in it would otherwise be read as a
        // format.
        throw ErrorValue("%s", exception.what());
    } catch (...) {
        throw ErrorValue("Unknown exception from node '%s'", node.objectName());
    }
}

}

void Graph::connect(Node& from, const std::string& outPort, Node& to, const std::string& inPort)
{
    requirePortNames("connect", outPort, inPort);
    NodePortOut& out = from.getOutPort(outPort);
    NodePortIn& in = to.getInPort(inPort);
    in.checkDataAccessPolicy();
    // An in port has one source at most. To change it, disconnect() has to come first.
    if (in.getConnection()) {
        const ErrorValue error("The in port '%s' of node %s is already connected with out port %s.", inPort,
                               to.objectName(), in.getConnection()->getId().toString());
        logError("connect: %s", error.message());
        throw error;
    }
    // Taken before the connection exists: if `out` is already among the ports that depend on `in`,
    // the new edge would close a circle. The same list is what goes stale further down.
    const OutPorts dependents = downstreamOf(outputsOf(in));
    if (std::find(dependents.begin(), dependents.end(), &out) != dependents.end())
        throw cycleError();
    addNode(from);
    addNode(to);
    in.setConnection(&out);
    if (m_copyAlways) {
        // Setting copyRequired on the port isn't enough, because planFor() works it out anew. The
        // entry makes it come out true each time, until disconnect() removes it.
        m_copiedInputs.emplace(&to, inPort);
        in.copyRequired = true;
    }
    markDirty(dependents);
    // A cached plan lists steps in an order that doesn't know the new edge.
    m_plans.clear();
}

void Graph::disconnect(Node& from, const std::string& outPort, Node& to, const std::string& inPort)
{
    requirePortNames("disconnect", outPort, inPort);
    // Errors are caught here so that they can be logged and given the names of both ports before
    // they go on to the caller.
    ErrorValue result = asResult([&] {
        NodePortOut& out = from.getOutPort(outPort);
        NodePortIn& in = to.getInPort(inPort);
        // An in port that reads from elsewhere, or from nothing, is left as it is, and that is no
        // error.
        if (in.getConnection() != &out)
            return;
        in.setConnection(nullptr);
        m_copiedInputs.erase({&to, inPort});
        markDirty(downstreamOf(outputsOf(in)));
        m_plans.clear();
    });
    if (!result.isError())
        return;
    logError("disconnect: Disconnecting %s with %s failed: %s", from.objectName() + outPort, to.objectName() + inPort,
             result.message());
    throw result.addContext("Disconnecting port '%s' of node '%s' from port '%s' of node '%s' failed", inPort,
                            to.getId().first(), outPort, from.getId().first());
}

void Graph::requirePortNames(const char* operation, const std::string& outPort, const std::string& inPort) const
{
    if (!outPort.empty() && !inPort.empty())
        return;
    const ErrorValue error(outPort.empty() ? "Internal error: portOut string is empty"
                                           : "Internal error: portIn string is empty");
    logError("%s: %s", operation, error.message());
    throw error;
}

void Graph::addNode(Node& node)
{
    // emplace() keeps the entry that is there. Adding the same node again is fine, while another
    // node under the same ID is refused.
    if (m_nodes.emplace(node.getId(), &node).first->second == &node)
        return;
    logError("vertexIndex: Internal error: Node ID has to be unique (node %s)", node.objectName());
    throw ErrorValue("Node ID has to be unique (node %s)", node.objectName());
}

void Graph::deleteNode(const Node& node)
{
    // Another node may be registered under the same ID; its entry has to stay.
    if (findNode(node.getId()) == &node)
        m_nodes.erase(node.getId());
    if (m_changedNode == &node)
        m_changedNode = nullptr;
    // Plans hold plain pointers to ports, also to those of the node that is about to go.
    m_plans.clear();
}

void Graph::clear()
{
    logDebug("clear: deleting graph with %zd nodes", m_nodes.size());
    // The ports are not touched: connections between the nodes outlast this call.
    m_nodes.clear();
    m_changedNode = nullptr;
    m_copiedInputs.clear();
    m_plans.clear();
}

Node* Graph::findNode(const ElementIdHashedString& id) const
{
    const auto found = m_nodes.find(id);
    // A key that compares equal isn't enough; the texts of both IDs have to agree as well.
    return found != m_nodes.end() && found->first.hasSameTexts(id) ? found->second : nullptr;
}

bool Graph::sendMsg(const ElementIdHashedString& pattern, const NodeMessage& message)
{
    // Checked before the first node gets the message, so a bad pattern changes nothing.
    for (const std::string& text : {pattern.first(), pattern.second()})
        if (std::count(text.begin(), text.end(), '*') > 1)
            throw ErrorValue("internal error: Multiple placeholders are not supported (%s)", text);
    bool graphHasChanged = false;
    for (const auto& [id, node] : m_nodes)
        if (matches(pattern.first(), id.first()) && matches(pattern.second(), id.second()))
            graphHasChanged |= sendMsg(*node, message);
    return graphHasChanged;
}

bool Graph::sendMsg(Node& node, const NodeMessage& message)
{
    if (isDebugLogged())
        logDebug("sendMsg: Node '%s' receives message '%s': %s", node.objectName(), message.name,
                 textForLog(message.value));
    // Makes up for marks that an earlier message left undone, before m_changedNode can be
    // overwritten with another node.
    passDirtyMarksOn();
    const MessageResult result = node.receiveMsg(message);
    // A node may change although it refuses the message.
    if (result.structureChanged || result.policyChanged)
        m_plans.clear();
    if (result.stateChanged)
        m_changedNode = &node;
    // The marks are passed on before requireTaken() may throw. Otherwise a refused message that
    // still changed the node would leave old results downstream looking good.
    passDirtyMarksOn();
    requireTaken(node, message, result);
    // connect() guards the edges between nodes, but a message can add edges within one, and these
    // can close a circle too.
    if (result.structureChanged)
        requireNoCycleThrough(node, message);
    return result.structureChanged;
}

void Graph::passDirtyMarksOn()
{
    // Starts from the out ports that the node has marked itself. What depends on its other ports
    // stays good.
    if (m_changedNode)
        markDirty(downstreamOf(dirtyPortsOf(*m_changedNode)));
    m_changedNode = nullptr;
}

/// A message that the node does not know passes, unless messages are strict.
void Graph::requireTaken(const Node& node, const NodeMessage& message, const MessageResult& result) const
{
    const std::string& answer = result.error.message();
    if (result.returnType == MsgReturnType::MsgInvalid) {
        logError("sendMsg: %s", answer);
        throw ErrorValue("%s", answer).addContext("Sending message %s to %s failed", message.name, node.objectName());
    }
    // From here on the node doesn't know the message. That is an error in strict mode and a line
    // in the debug log otherwise.
    if (result.returnType != MsgReturnType::MsgUnknown)
        return;
    constexpr const char* unknown = "sendMsg: Node '%s' does not know message '%s' (node says '%s')";
    if (!m_strictMessages)
        return logDebug(unknown, node.objectName(), message.name, answer);
    logError(unknown, node.objectName(), message.name, answer);
    if (!result.error.isError())
        throw ErrorValue("Sending message %s to %s failed (unknown message)", message.name, node.objectName());
    throw ErrorValue(result.error)
        .addContext("Sending message %s to %s failed (%s)", message.name, node.objectName(), answer);
}

void Graph::requireNoCycleThrough(Node& node, const NodeMessage& message) const
{
    // The order itself is thrown away; what matters is whether processingOrder() throws. Starting
    // from this node is enough, since its inner edges are what changed, and a new circle has to
    // lead through them.
    ErrorValue result = asResult([&] {
        for (NodePortOut* port : node.getOutPorts())
            processingOrder(*port);
    });
    if (!result.isError())
        return;
    logError("sendMsg: Consistency of graph after sending message is bad: %s", node.objectName());
    throw result.addContext("Consistency of graph after sending message %s to %s is bad", message.name,
                            node.objectName());
}

void Graph::setGraphDirty(Node& node)
{
    markDirty(downstreamOf(node.getOutPorts()));
}

void Graph::setRenderTarget(NodePortOut& port, bool isRenderTarget)
{
    port.isRenderTarget = isRenderTarget;
    // The mark decides which inputs need a copy and which sources may be freed, and both are laid
    // down in the plans.
    m_plans.clear();
}

std::vector<Node*> Graph::getRootNodes(NodePortOut& port)
{
    if (Node& node = port.owner(); findNode(node.getId()) != &node)
        return {&node};
    std::vector<Node*> roots;
    // Steps stand for ports, so a root node with two out ports in the plan is listed twice.
    for (const Step& step : planFor(port))
        if (step.inputs.empty())
            roots.push_back(&step.port->owner());
    return roots;
}

const Graph::Plan& Graph::planFor(NodePortOut& target)
{
    if (const auto known = m_plans.find(&target); known != m_plans.end())
        return known->second;
    Plan plan;
    // The step that reads a port last. Later steps overwrite earlier ones: with A read by steps 1
    // and 2, the entry for A ends at 2, and its data may be freed after that step.
    std::map<NodePortOut*, std::size_t> lastReader;
    for (NodePortOut* port : processingOrder(target)) {
        const InPorts inputs = inputsOf(*port);
        for (NodePortIn* input : inputs) {
            // plan.size() is the index that this step gets when it is pushed below. An in port
            // without a connection files itself under null, which is sorted out after the loop.
            lastReader[input->getConnection()] = plan.size();
            // If A is read by B and C, and B works in place, B has to copy, or C would read what B
            // has written over A.
            const bool copyRequired =
                m_copiedInputs.count({&input->owner(), input->name()}) ||
                (input->checkDataAccessPolicy() == DataAccessPolicy::InPlace && hasOtherReaders(*input));
            // A node that changes between working in place and on a copy has to run again, and so
            // does whatever depends on it.
            if (input->copyRequired != copyRequired)
                markDirty(downstreamOf({port}));
            input->copyRequired = copyRequired;
        }
        plan.push_back({port, inputs, {}});
    }
    for (const auto& [port, step] : lastReader)
        if (port && !port->isRenderTarget)
            plan[step].lastReadHere.push_back(port);
    // The reference stays good while other plans are added, but not after m_plans is cleared.
    // Nothing may do that while process() walks the plan.
    return m_plans.emplace(&target, std::move(plan)).first->second;
}

void Graph::process(NodePortOut& port, const FrameInfo& frame)
{
    HighPerfTimer timer;
    timer.start();
    m_statistics = {};
    // Has to come before the test of the dirty flag, because planning can itself mark the port
    // dirty.
    const Plan& plan = planFor(port);
    if (!port.dirty) {
        if (isDebugLogged())
            logDebug("process: Data of node %s is clean, no processing required.", port.getId().toString());
        ++m_statistics.cleanNodes;
        return;
    }
    m_statistics.setupSeconds = timer.lapSeconds();
    // The flag is read when the step's turn comes, not beforehand: an earlier step can make a
    // later port stale by writing into memory that the two share.
    for (const Step& step : plan) {
        if (step.port->dirty)
            run(step, frame);
        else
            skip(step);
        // Done after skipped steps as well, since a clean reader is finished with its sources too.
        if (m_releaseMode)
            for (NodePortOut* source : step.lastReadHere)
                freeData(*source);
    }
    m_statistics.totalSeconds = m_statistics.setupSeconds + timer.lapSeconds();
}

void Graph::skip(const Step& step)
{
    ++m_statistics.cleanNodes;
    if (!isDebugLogged())
        return;
    const ElementIdHashedString& id = step.port->getId();
    const bool isRoot = step.inputs.empty();
    logDebug("process: Data of node %s, port %s is clean, nothing to do.",
             isRoot ? id.first() : step.port->owner().objectName(), isRoot ? id.second() : id.toString());
}

void Graph::freeData(NodePortOut& port) const
{
    if (isDebugLogged())
        logDebug("process: Freeing memory of node outport '%s'", port.getId().toString());
    // A port whose data is gone has to be computed again next time. One that was dirty stays so,
    // whatever freeData() returns.
    port.dirty |= port.freeData();
}

void Graph::run(const Step& step, const FrameInfo& frame)
{
    Node& node = step.port->owner();
    const bool isRoot = step.inputs.empty() && step.port->isConnected();
    logDebug(isRoot ? "process: calling process for root node %s" : "process: calling process for %s",
             node.objectName());
    // Whatever lies in the same memory as the new data is overwritten, even where the node fails halfway.
    for (NodePortOut* port : dirtyPortsOf(node)) {
        // Say B works in place on A, and C reads B. After a frame A is dirty and B is clean. If C
        // alone goes stale, A runs again and overwrites the memory that holds B's result, so B is
        // marked here and runs again before C.
        markDirty(downstreamOf({port}, passesMemoryOn));
        for (NodePortIn* input : inputsOf(*port))
            if (writesIntoSource(*input))
                markDirty(sharedSourcesOf(*input));
    }

    HighPerfTimer timer;
    timer.start();
    // Counted before the call, so a node that throws is among the processed ones but has no
    // timing.
    ++m_statistics.processedNodes;
    processGuarded(node, *step.port, frame);
    m_statistics.nodeTimings.push_back({node.objectName(), timer.lapSeconds(), node.getMaxCpuThreads()});
}

}

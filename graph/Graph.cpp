#include "graph/Graph.h"

#include "foundation/HighPerfTimer.h"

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
    std::set<NodePortOut*> seen(ports.begin(), ports.end());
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

/// All out ports that the target depends on, each behind its own sources; the target comes last.
OutPorts processingOrder(NodePortOut& target)
{
    OutPorts order;
    OutPorts path{&target};
    std::map<NodePortOut*, bool> isFinished;
    while (!path.empty()) {
        NodePortOut* port = path.back();
        const auto [visit, isNew] = isFinished.emplace(port, false);
        if (!isNew) {
            path.pop_back();
            if (!std::exchange(visit->second, true))
                order.push_back(port);
            continue;
        }
        for (NodePortIn* input : inputsOf(*port)) {
            NodePortOut* source = input->getConnection();
            if (!source)
                continue;
            const auto seen = isFinished.find(source);
            if (seen == isFinished.end())
                path.push_back(source);
            else if (!seen->second)
                throw ErrorValue("There are cycles in the graph").addContext("Graph consistency check failed");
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
    if (!inputsOf(port).empty())
        return false;
    const OutPorts dependents = downstreamOf({&port});
    return std::count_if(dependents.begin(), dependents.end(),
                         [](const NodePortOut* dependent) { return dependent->isRenderTarget; }) > 1;
}

bool hasOtherReaders(NodePortIn& port)
{
    const OutPorts sources = sharedSourcesOf(port);
    return std::any_of(sources.begin(), sources.end(), [](NodePortOut* source) {
        return source->connections().size() + source->isRenderTarget > 1 || isNeededAgain(*source);
    });
}

}

void Graph::connect(Node& from, const std::string& outPort, Node& to, const std::string& inPort)
{
    NodePortOut& out = from.getOutPort(outPort);
    NodePortIn& in = to.getInPort(inPort);
    in.checkDataAccessPolicy();
    if (in.getConnection())
        throw ErrorValue("The in port '%s' of node %s is already connected with out port %s.", inPort, to.objectName(),
                         in.getConnection()->getId().toString());
    const OutPorts dependents = downstreamOf(outputsOf(in));
    if (std::find(dependents.begin(), dependents.end(), &out) != dependents.end())
        throw ErrorValue("There are cycles in the graph").addContext("Graph consistency check failed");
    in.setConnection(&out);
    logDebug("connectNodes: Node '%s' inport '%s' is connected to node '%s' outport '%s'", to.objectName(), inPort,
             from.objectName(), outPort);
    markDirty(dependents);
    m_plans.clear();
}

void Graph::disconnect(Node& from, const std::string& outPort, Node& to, const std::string& inPort)
{
    withContext(
        [&] {
            NodePortOut& out = from.getOutPort(outPort);
            NodePortIn& in = to.getInPort(inPort);
            if (in.getConnection() != &out)
                return;
            logDebug("disconnectNodes: Node '%s' inport '%s' gets disconnected from node '%s' outport '%s'",
                     to.objectName(), inPort, from.objectName(), outPort);
            in.setConnection(nullptr);
            markDirty(downstreamOf(outputsOf(in)));
            m_plans.clear();
        },
        "Disconnecting port '%s' of node '%s' from port '%s' of node '%s' failed", inPort, to.getId().first(), outPort,
        from.getId().first());
}

bool Graph::sendMsg(Node& node, const NodeMessage& message)
{
    const MessageResult result = node.receiveMsg(message);
    // A node may change although it refuses the message.
    if (result.stateChanged)
        markDirty(downstreamOf(dirtyPortsOf(node)));
    if (result.structureChanged || result.policyChanged)
        m_plans.clear();

    const std::string& answer = result.error.message();
    if (result.returnType == MsgReturnType::MsgUnknown) {
        if (m_strictMessages)
            throw ErrorValue("%s", answer)
                .addContext("Sending message %s to %s failed (unknown message)", message.name, node.objectName());
        logDebug("sendMsg: Node '%s' does not know message '%s' (node says '%s')", node.objectName(), message.name,
                 answer);
        return false;
    }
    if (result.returnType == MsgReturnType::MsgInvalid)
        throw ErrorValue("%s", answer).addContext("Sending message %s to %s failed", message.name, node.objectName());
    return result.structureChanged;
}

void Graph::setGraphDirty(Node& node)
{
    markDirty(downstreamOf(node.getOutPorts()));
}

void Graph::setRenderTarget(NodePortOut& port, bool isRenderTarget)
{
    port.isRenderTarget = isRenderTarget;
    m_plans.clear();
}

std::vector<Node*> Graph::getRootNodes(NodePortOut& port)
{
    std::vector<Node*> roots;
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
    std::map<NodePortOut*, std::size_t> lastReader;
    for (NodePortOut* port : processingOrder(target)) {
        const InPorts inputs = inputsOf(*port);
        for (NodePortIn* input : inputs) {
            lastReader[input->getConnection()] = plan.size();
            const bool copyRequired =
                input->checkDataAccessPolicy() == DataAccessPolicy::InPlace && hasOtherReaders(*input);
            if (std::exchange(input->copyRequired, copyRequired) != copyRequired)
                markDirty(downstreamOf({port}));
        }
        plan.push_back({port, inputs, {}});
    }
    for (const auto& [port, step] : lastReader)
        if (port && !port->isRenderTarget)
            plan[step].lastReadHere.push_back(port);
    return m_plans.emplace(&target, std::move(plan)).first->second;
}

void Graph::process(NodePortOut& port, const FrameInfo& frame)
{
    HighPerfTimer timer;
    timer.start();
    m_statistics = {};
    const Plan& plan = planFor(port);
    if (!port.dirty) {
        logDebug("process: Data of node %s is clean, no processing required.", port.owner().objectName());
        ++m_statistics.cleanNodes;
        return;
    }
    for (const Step& step : plan) {
        if (step.port->dirty)
            run(step, frame);
        else
            ++m_statistics.cleanNodes;
        if (m_releaseMode)
            for (NodePortOut* source : step.lastReadHere)
                source->dirty |= source->freeData();
    }
    m_statistics.totalSeconds = timer.lapSeconds();
}

void Graph::run(const Step& step, const FrameInfo& frame)
{
    Node& node = step.port->owner();
    logDebug("process: calling process for %s", node.objectName());
    // Whatever lies in the same memory as the new data is overwritten, even where the node fails halfway.
    for (NodePortOut* port : dirtyPortsOf(node)) {
        markDirty(downstreamOf({port}, passesMemoryOn));
        for (NodePortIn* input : inputsOf(*port))
            if (writesIntoSource(*input))
                markDirty(sharedSourcesOf(*input));
    }

    HighPerfTimer timer;
    timer.start();
    ++m_statistics.processedNodes;
    node.process(*step.port, frame);
    m_statistics.nodeTimings.push_back({node.objectName(), timer.lapSeconds(), node.getMaxCpuThreads()});
}

}

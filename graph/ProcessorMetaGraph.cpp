/*
 * Runs a graph of MetaNodes frame by frame and feeds it from a parameter store. Editing calls make
 * nodes, links and render targets; parameter values go into the store and wait there. `process`
 * makes the context current, delivers the waiting changes, computes each render target and hands
 * the outputs to the listeners and the output handler. The store's serials tie this together: they
 * tell what a node has received, what came with its description and what a failed delivery left
 * over. Targets, graph and wiring point to the nodes, so the nodes must be destroyed after them.
 */
#include "graph/ProcessorMetaGraph.h"

#include "foundation/HighPerfTimer.h"
#include "foundation/memory/MemoryManager.h"
#include "graph/gpu/GpuPorts.h"
#include "ostra/Gl.h"

#include <algorithm>

namespace Kova
{
namespace
{

using Change = NodeParameterStoreClient::Change;

/// The changes that apply to a node and are newer than what it has received, one for each parameter. A value for
/// several nodes wins over a value for one.
std::vector<Change> changesFor(const NodeParameterStoreClient& client, const ElementIdHashedString& node,
                               const NodeInterface& type,
                               const std::map<std::string, NodeParameterStoreClient::Serial>& received)
{
    std::vector<Change> changes;
    const auto merge = [&](const ElementIdHashedString& pattern, bool onlyDeclared) {
        for (Change& change : client.peek(pattern)) {
            const std::string& name = change.message.name;
            // Peeking leaves changes in the store, so an old one can turn up again; its serial
            // shows that the node already has it.
            if (const auto last = received.find(name); last != received.end() && change.serial <= last->second)
                continue;
            const auto known = std::find_if(changes.begin(), changes.end(),
                                            [&](const Change& other) { return other.message.name == name; });
            // The wider pattern replaces the value, but the higher serial stays. With serial 7 for
            // the node itself and 5 for all nodes, the value of 5 is sent and 7 is noted, so that
            // the value of 7 does not follow later as if it were new.
            if (known != changes.end())
                *known = {std::move(change.message), std::max(known->serial, change.serial)};
            else if (!onlyDeclared || type.findParameter(name))
                changes.push_back(std::move(change));
        }
    };
    // The order from narrow to wide decides which value wins. Names are unique in a graph, so the
    // second pattern also means just this node.
    merge(node, false);
    merge({"*", node.second()}, false);
    merge({node.first(), "*"}, false);
    // A value for all nodes reaches only types that declare the parameter, unless a narrower
    // pattern has already added it.
    merge({"*", "*"}, true);
    return changes;
}

template <class Sample>
PreflightInfo sizeOfImage(const NodePortOut& port)
{
    // The cast is unchecked: the caller must have matched the port's data type with `Sample`.
    const Tobrik::img<Sample>& image = static_cast<const NodePortOutImage<Sample>&>(port).image;
    return {image.cols(), image.rows(), image.planeCount()};
}

/// Nothing for data that is no image.
std::optional<PreflightInfo> preflightInfoOf(const NodePortOut& port)
{
    if (port.getDataType() == DataType::Image16)
        return sizeOfImage<std::uint16_t>(port);
    if (port.getDataType() == DataType::HalfImage)
        return sizeOfImage<half>(port);
    if (port.getDataType() == DataType::Texture) {
        const ostra::Texture& texture = static_cast<const NodePortOutTexture&>(port).handle;
        return PreflightInfo{texture.width(), texture.height(), texture.planes()};
    }
    return std::nullopt;
}

}

// The wiring is built with the graph and the cloned allocator, so both must be declared before it;
// members are built in the order of their declaration.
ProcessorMetaGraph::ProcessorMetaGraph(const Services& services, const Memory::MemAllocator& allocator)
    : ErrorObject("ProcessorIpGraph"), m_services(services), m_context(services.gpu, *this),
      m_allocator(allocator.clone()), m_comChannel(&services.comHub), m_storeClient(services.parameterStore),
      m_wiring(m_graph, services.gpu, *m_allocator, *this)
{}

ProcessorMetaGraph::~ProcessorMetaGraph()
{
    // Declared outside the `if`, so that a scope opened there lasts while `dropNodes` destroys the
    // nodes. The failure is only logged, because a destructor must not throw.
    std::optional<ostra::ForeignContextScope> foreignContext;
    if (const ErrorValue error = m_context.use(); error.isError()) {
        logError("%s", error.message());
        foreignContext.emplace();
    }
    dropNodes();
}

void ProcessorMetaGraph::addNode(const std::string& typeName, const std::string& name)
{
    // Names are unique across types, because connections and render targets find a node by its
    // name alone.
    if (findNodeByName(name))
        throw ErrorValue("Node ID '%s' is not unique", name);
    const ElementIdHashedString id(typeName, name);
    // After the check above, this can only be an id with another name that compares as equal.
    // `findNode` compares the texts for the same reason.
    if (m_nodes.count(id))
        throw ErrorValue("Node ID has to be unique (node %s)", id.toString());
    std::unique_ptr<MetaNode> node = m_services.nodeFactory.createNode({id, {}, *m_allocator, m_services.gpu});
    node->setPerformanceMonitor(m_services.performanceMonitor);
    node->setFileOutputManager(m_services.fileOutputManager);
    node->setComChannel(&m_comChannel);
    node->setInputManager(&m_services.inputManager);
    node->setContextThread(&m_context);
    // Not null here, since `createNode` throws for an unknown type. The call also fills what
    // `findMessageInfo` reads.
    const NodeInterface* type = m_services.nodeFactory.getNodeTypeInfo(typeName);
    // The serial is taken before the defaults are stored. If it is 40 here and 43 after them,
    // `forgetChangesOf` can drop what lies after 40 up to 43 and keep what a host stored for this
    // id earlier.
    m_nodes.emplace(id, NodeRecord{type, std::move(node), {}, {}, m_storeClient.lastSerial()});
    for (const NodeMessageDefinition& parameter : type->parameters)
        if (parameter.defaultText && parameter.flag != NodeMessageDefinition::hiddenFlag)
            setParameter(id, parameter, *parameter.defaultText);
}

void ProcessorMetaGraph::setParameter(const ElementIdHashedString& node, const NodeMessageDefinition& parameter,
                                      const std::string& text)
{
    boost::any value = parameter.type == ValueType::LuMaLu ? m_services.luMaLuFactory.createLuMaLu(text)
                                                           : valueFromText(parameter.type, text);
    // A type without a text form, such as Custom, gives an empty value, and the store stays as it
    // was.
    if (!value.empty())
        m_services.parameterStore.set(node, {parameter.key, std::move(value)});
    // An id without a record, such as a pattern for several nodes, only goes to the store.
    if (const auto record = m_nodes.find(node); record != m_nodes.end())
        record->second.describedUpTo = m_storeClient.lastSerial();
}

void ProcessorMetaGraph::deleteNode(const std::string& name)
{
    MetaNode& node = nodeNamed(name, "Node ID '%s' not found");
    logDebug("deleteNode: Deleting node %s:%s", node.getId().first(), name);
    // The targets hold plain pointers, which would dangle once the node is gone.
    if (std::any_of(m_renderTargets.begin(), m_renderTargets.end(),
                    [&](const RenderTarget& target) { return target.node == &node; }))
        throw ErrorValue("Node is a render target. Cannot delete.");
    // Made current before the first change, so that a failure here leaves the node in place.
    m_context.use().throwIfError();
    // The record supplies the serials and the links need a living node, so both are dealt with
    // before the erase destroys it.
    forgetChangesOf(m_nodes.at(node.getId()));
    m_wiring.isolate(node);
    m_graph.deleteNode(node);
    // The key is a copy of the id, so that it does not depend on the node that is destroyed here.
    m_nodes.erase(ElementIdHashedString(node.getId()));
}

void ProcessorMetaGraph::addConnection(const Connection& connection)
{
    MetaNode& parent = nodeNamed(connection.parent, "Source node '%s' not found");
    MetaNode& node = nodeNamed(connection.node, "Destination node '%s' not found");
    logDebug("connectNodes: Node '%s' inport '%s' is connected to node '%s' outport '%s'", node.objectName(),
             connection.inPort, parent.objectName(), connection.outPort);
    m_wiring.connect({&parent, connection.outPort, &node, connection.inPort});
    // A new link can bring other roots within reach of a render target.
    activateRootNodes();
}

void ProcessorMetaGraph::removeConnection(const Connection& connection)
{
    MetaNode& parent = nodeNamed(connection.parent, "Source node '%s' not found");
    MetaNode& node = nodeNamed(connection.node, "Destination node '%s' not found");
    logDebug("disconnectNodes: Node '%s' inport '%s' gets disconnected from node '%s' outport '%s'", node.objectName(),
             connection.inPort, parent.objectName(), connection.outPort);
    m_context.use().throwIfError();
    m_wiring.disconnect({&parent, connection.outPort, &node, connection.inPort});
    activateRootNodes();
}

void ProcessorMetaGraph::clear()
{
    m_context.use().throwIfError();
    // Has to happen before `dropNodes`: the ids come from the node table, and `m_failedUpTo` is
    // reset there.
    for (const auto& [id, record] : m_nodes)
        forgetChangesOf(record);
    forgetSharedChanges(m_failedUpTo);
    dropNodes();
}

/// For a node that ends. What it was described with and what a failed delivery left over must not reach a later node of
/// its name. Other changes wait for that one.
void ProcessorMetaGraph::forgetChangesOf(const NodeRecord& record)
{
    const ElementIdHashedString& id = record.node->getId();
    // A failure while serving the whole graph is noted in `m_failedUpTo`, one while serving a
    // single node in its record. The higher serial covers both.
    const Serial failedUpTo = std::max(record.failedUpTo, m_failedUpTo);
    // The last argument is the lower bound: changes from before the node was added are no part of
    // its description.
    m_storeClient.forget(id, record.describedUpTo, record.addedAfter);
    m_storeClient.forget(id, failedUpTo);
    m_storeClient.forget({"*", id.second()}, failedUpTo);
}

/// Those for all nodes, and those for all nodes of a type that the graph has.
void ProcessorMetaGraph::forgetSharedChanges(Serial upTo)
{
    for (const auto& [id, record] : m_nodes)
        m_storeClient.forget({id.first(), "*"}, upTo);
    m_storeClient.forget({"*", "*"}, upTo);
}

void ProcessorMetaGraph::dropNodes()
{
    // The nodes go after all that points to them, and garbage is collected once they have given
    // back their memory.
    m_renderTargets.clear();
    m_graph.clear();
    m_wiring.clear();
    m_nodes.clear();
    m_failedUpTo = 0;
    Memory::MemoryManager::instance().collectGarbage();
}

void ProcessorMetaGraph::setDataSource(const ElementIdHashedString& node, const std::string& parameter,
                                       DataSourceFactory::Instance source, const std::string& text)
{
    // Throws std::out_of_range for an unknown node, before anything is changed.
    NodeRecord& record = m_nodes.at(node);
    record.dataSources.insert_or_assign(parameter, std::move(source));
    // Only the text is stored. `sendChanges` asks the source for the value that belongs to it when
    // the change is delivered.
    m_services.parameterStore.set(node, {parameter, text});
    record.describedUpTo = m_storeClient.lastSerial();
}

void ProcessorMetaGraph::setRenderTargets(const std::vector<std::string>& targets)
{
    for (const RenderTarget& target : m_renderTargets)
        m_graph.setRenderTarget(target.node->getOutPort(target.port), false);
    m_renderTargets.clear();
    for (const std::string& target : targets) {
        std::vector<std::string> names = splitString(target);
        // A target without a port, such as "blur", becomes "blur" and an empty text, which then
        // means the port "out". Further parts are dropped.
        names.resize(2);
        MetaNode& node = nodeNamed(names[0], "Render target node '%s' not found.");
        const std::string port = names[1].empty() ? "out" : names[1];
        withContext([&] { m_graph.setRenderTarget(node.getOutPort(port), true); }, "Error in render targets");
        m_renderTargets.push_back({&node, port});
    }
    activateRootNodes();
}

MetaNode* ProcessorMetaGraph::findNodeByName(const std::string& name) const
{
    // The table is keyed by type and name together, so a name alone takes a walk over the nodes.
    for (const auto& [id, record] : m_nodes)
        if (id.second() == name)
            return record.node.get();
    return nullptr;
}

MetaNode& ProcessorMetaGraph::nodeNamed(const std::string& name, const char* errorFormat) const
{
    if (MetaNode* node = findNodeByName(name))
        return *node;
    // `errorFormat` must have one %s, which takes the name.
    throw ErrorValue(errorFormat, name);
}

Node* ProcessorMetaGraph::findNode(const ElementIdHashedString& id) const
{
    const auto found = m_nodes.find(id);
    // Ids with different texts can compare as equal, so a hit in the table is not enough.
    return found != m_nodes.end() && found->first.hasSameTexts(id) ? found->second.node.get() : nullptr;
}

std::vector<ProcessorMetaGraph::NodeDescription> ProcessorMetaGraph::describeGraph() const
{
    std::vector<NodeDescription> nodes;
    for (const auto& [id, record] : m_nodes) {
        nodes.push_back({id, record.type, {}});
        // Goes by the declared inports; one without a link adds no connection.
        for (const std::string& port : record.type->inPorts)
            if (const Wiring::Link* link = m_wiring.find(*record.node, port))
                nodes.back().connections.push_back({link->parent->getId().second(), link->outPort, id.second(), port});
    }
    return nodes;
}

std::vector<Node*> ProcessorMetaGraph::getRootNodes()
{
    std::vector<Node*> roots;
    for (const RenderTarget& target : m_renderTargets) {
        logDebug("RenderTarget: Node %s: %s.%s", target.node->getId().first(), target.node->getId().second(),
                 target.port);
        // A root that feeds two targets is listed once, at the place where it was first found.
        for (Node* root : m_graph.getRootNodes(target.node->getOutPort(target.port)))
            if (std::find(roots.begin(), roots.end(), root) == roots.end())
                roots.push_back(root);
    }
    return roots;
}

void ProcessorMetaGraph::activateRootNodes()
{
    std::vector<ElementIdHashedString> roots;
    for (const Node* root : getRootNodes())
        roots.push_back(root->getId());
    m_services.inputManager.activateRootNodes(roots);
}

void ProcessorMetaGraph::sendNodeMessages()
{
    // If the delivery throws, nothing shared is forgotten, and it is still there for the next try.
    forgetSharedChanges(sendChanges(m_nodes.begin(), m_nodes.end(), m_failedUpTo));
}

void ProcessorMetaGraph::sendNodeMessages(const ElementIdHashedString& node)
{
    if (!findNode(node))
        throw ErrorValue("Node '%s' not found.", node.toString());
    // A range of one node. The serial that comes back is not used, because changes for a type or
    // for all nodes may still be due at other nodes.
    const auto record = m_nodes.find(node);
    sendChanges(record, std::next(record), record->second.failedUpTo);
}

/// Answers the serial up to which these nodes have all changes now; a failure leaves it in `failedUpTo`. Changes that
/// other nodes may need are not forgotten.
ProcessorMetaGraph::Serial ProcessorMetaGraph::sendChanges(NodeTable::iterator first, NodeTable::iterator last,
                                                           Serial& failedUpTo)
{
    // Taken before anything is sent. If it is 12 and a change with serial 13 arrives during the
    // loop, forgetting up to 12 leaves that one for the next delivery.
    const Serial upTo = m_storeClient.lastSerial();
    bool graphHasChanged = false;
    try {
        for (; first != last; ++first) {
            auto& [id, record] = *first;
            graphHasChanged |= sendChanges(record);
            // Both patterns concern this node alone, so they can go as soon as it has been served.
            m_storeClient.forget(id, upTo);
            m_storeClient.forget({"*", id.second()}, upTo);
        }
        // The wiring gets the values for all nodes without the filter of `changesFor`. It can get
        // one twice, since a delivery to a single node leaves them in the store.
        std::vector<NodeMessage> forAll;
        for (Change& change : m_storeClient.peek({"*", "*"}))
            forAll.push_back(std::move(change.message));
        m_wiring.forwardMessages(forAll);
    } catch (...) {
        // Nodes that were served before the failure have noted their serials, so the next try does
        // not repeat those values. This serial tells `forgetChangesOf` how far the leftovers
        // reach.
        failedUpTo = upTo;
        throw;
    }
    if (graphHasChanged)
        activateRootNodes();
    return upTo;
}

/// True where the node's inner edges have changed.
bool ProcessorMetaGraph::sendChanges(NodeRecord& record)
{
    // The sources get their own parameters at each delivery, before `valueFor` is called below.
    for (const auto& [parameter, instance] : record.dataSources)
        for (const auto& [name, value] : m_services.dataSourceFactory.parametersOf(instance.sourceName))
            instance.source->setParameter(name, value);

    bool graphHasChanged = false;
    for (auto& [message, serial] : changesFor(m_storeClient, record.node->getId(), *record.type, record.received)) {
        // Looked up by the key, like the data source, before the message takes its other name. It
        // is set only after `sendMsg` has returned, so a change that throws stays due.
        Serial& received = record.received[message.name];
        const auto served = record.dataSources.find(message.name);
        // Nodes know the names of their messages, not the keys under which hosts and descriptions store values.
        if (const NodeMessageDefinition* parameter = record.type->findParameter(message.name))
            message.name = parameter->name;
        if (served == record.dataSources.end()) {
            logDebug("sendNodeMessages: Sending from parameter store '%s' to node '%s'", message.name,
                     record.node->objectName());
        } else {
            logDebug("sendNodeMessages: Sending from parameter store '%s' to node '%s' using datasource '%s'",
                     message.name, record.node->objectName(), served->second.sourceName);
            // The stored value must be a std::string, as `setDataSource` puts it there; the cast
            // throws for other types.
            message.value = served->second.source->valueFor(boost::any_cast<const std::string&>(message.value));
        }
        graphHasChanged |= m_graph.sendMsg(*record.node, message);
        received = serial;
    }
    return graphHasChanged;
}

ErrorValue ProcessorMetaGraph::executeNodeAction(const ElementIdHashedString& node, const NodeMessage& action)
{
    logMessage("executeNodeAction: Node %s, action %s", node.toString(), action.name);
    return asResult([&] {
        // The action is to work with the latest parameters. For an unknown id this throws, which
        // `asResult` turns into the result, so the lookup below finds a node.
        sendNodeMessages(node);
        // An action does not tell what it has changed.
        Node& target = *findNode(node);
        m_graph.setGraphDirty(target);
        return target.executeAction(action);
    });
}

ErrorValue ProcessorMetaGraph::process(const ImageDefinition& definition)
{
    logDebug("process: (MetaGraph) Processing image number %d", definition.imageNumber);
    if (m_context.usesOpenGlContext())
        logDebug("process: (MetaGraph) Using OpenGL context");
    // Without the context no frame is started, and listeners get no output either, not even one
    // with an error status.
    if (ErrorValue error = m_context.use(); error.isError())
        return error;
    logDebug("process: (MetaGraph) Calling ProcessorIpGraph::process");
    const ErrorValue result = processFrame(definition);
    logDebug("process: (MetaGraph) Let's see if i should pause...");
    logDebug("process: (MetaGraph) Happily resuming processing...");
    return result;
}

ErrorValue ProcessorMetaGraph::processFrame(const ImageDefinition& definition)
{
    const int frame = definition.imageNumber;
    logDebug("process: Processing image number %d", frame);
    m_preflightResults.clear();
    RenderOutputSet outputs;
    outputs.frameNumber = frame;
    bool isComputed = false;
    outputs.status = asResult([&] {
        // The flag is set last, so it is true only if nothing was thrown.
        computeTargets(definition, outputs);
        isComputed = true;
    });
    // For a throw whose result holds no error: listeners and the caller still have to see that the
    // frame failed.
    if (!isComputed && !outputs.status.isError())
        outputs.status.setError("Unknown error");
    if (!isComputed)
        logError("process: Error processing frame %d: %s", frame, outputs.status.message());

    HighPerfTimer timer;
    timer.start();
    // Done after a failure too, so that listeners learn the status. The statistics are moved out
    // only afterwards, because the whole set is passed on.
    const ErrorValue dispatched = dispatchOutput(definition, outputs);
    // The sum of the time for copying the outputs, gathered in `collectOutput`, and the time for
    // handing them on.
    logDebug("process: BENCH Generating output %.2f ms", outputs.info.outputMilliseconds + timer.lapMilliseconds());
    m_statistics = std::move(outputs.info);
    if (isComputed && dispatched.isError())
        logError("process: Error saving output of frame %d: %s", frame, dispatched.message());
    logDebug("process: Processing image number %d finished", frame);
    // A failure to compute the frame takes precedence over one in its output, which is then
    // neither logged here nor returned.
    return isComputed ? dispatched : outputs.status;
}

void ProcessorMetaGraph::computeTargets(const ImageDefinition& definition, RenderOutputSet& outputs)
{
    if (m_renderTargets.empty())
        throw ErrorValue(outputs.frameNumber, "No render targets have been set");
    HighPerfTimer timer;
    timer.start();
    // Precedes the search for roots, because a message can change a node's inner edges and with
    // them the roots.
    sendNodeMessages();
    logDebug("process: BENCH Sending messages to nodes %.2f ms", timer.lapMilliseconds());
    // Held until the function returns, so that it spans both the check for new input and the work
    // on all targets.
    const InputManager::SequenceLocker locker(m_services.inputManager);
    logDebug("process: BENCH Locking processing mutex and input sequence %.2f ms", timer.lapMilliseconds());
    const std::vector<Node*> roots = getRootNodes();
    logDebug("process: BENCH Getting root nodes %.2f ms", timer.lapMilliseconds());
    // A new input is no parameter change, so the graph has to be told of it. `hasInput` is asked
    // first, because `isRootNodeDirty` throws for a node that is no source. The cast relies on
    // `addNode` making MetaNodes.
    for (Node* root : roots)
        if (m_services.inputManager.hasInput(root->getId()) && static_cast<MetaNode*>(root)->isRootNodeDirty())
            m_graph.setGraphDirty(*root);
    logDebug("process: BENCH Setting graph dirty %.2f ms", timer.lapMilliseconds());

    for (const RenderTarget& target : m_renderTargets) {
        NodePortOut& port = target.node->getOutPort(target.port);
        logDebug("process: === Graph START %s ===", target.node->objectName());
        m_graph.process(port, {static_cast<std::uint32_t>(outputs.frameNumber)});
        logDebug("process: === Graph END %s  ===", target.node->objectName());
        // The statistics describe the run just made, so they are added up before the next target
        // is processed.
        logTimings(m_graph.statistics());
        outputs.info += m_graph.statistics();
        collectOutput(definition, port, outputs);
    }
}

void ProcessorMetaGraph::collectOutput(const ImageDefinition& definition, NodePortOut& port, RenderOutputSet& outputs)
{
    // Has to come before the port's data is read below.
    m_context.finish();
    // An output is a copy of the data: it is made only for somebody who takes it.
    if (!m_services.renderOutputSignal.empty() || (m_outputHandler && !definition.isPreflight)) {
        HighPerfTimer timer;
        timer.start();
        // A port from which no output can be made adds nothing to the set.
        if (std::optional<RenderOutput> output = RenderOutput::create(port))
            outputs.outputs.push_back(std::move(*output));
        const double milliseconds = timer.lapMilliseconds();
        outputs.info.outputMilliseconds += milliseconds;
        logDebug("dispatchOutput: BENCH factory creating output %.2f ms", milliseconds);
    }
    if (!definition.isPreflight)
        return;
    if (const std::optional<PreflightInfo> info = preflightInfoOf(port)) {
        // The owner is the MetaNode, as `createNode` requires, so the key has the names that the
        // graph uses, such as "blur.out".
        const std::string key = port.owner().getId().second() + "." + port.name();
        logDebug("collectOutput: Adding preflight result for target %s", key);
        m_preflightResults[key] = *info;
    }
}

ErrorValue ProcessorMetaGraph::dispatchOutput(const ImageDefinition& definition, const RenderOutputSet& outputs)
{
    // Listeners are served whatever the status is, in a preflight too. If one of them throws, the
    // handler is not called.
    if (!m_services.renderOutputSignal.empty()) {
        HighPerfTimer timer;
        timer.start();
        if (ErrorValue sent = asResult([&] { m_services.renderOutputSignal(outputs); }); sent.isError())
            return sent.addContext("Error sending render output");
        logDebug("dispatchOutput: BENCH sending signal %.2f ms", timer.lapMilliseconds());
    }
    // The handler gets neither preflights nor failed frames; passing it over counts as success.
    if (!m_outputHandler || definition.isPreflight || outputs.status.isError())
        return {};
    return asResult(
        [&] { return m_outputHandler(outputs, definition, m_services.scriptManager.getJobScriptRunner()); });
}

void ProcessorMetaGraph::logTimings(const GraphStatistics& statistics) const
{
    logDebug("process: BENCH Graph: Total Graph time %.2f ms, details follow:", statistics.totalSeconds * 1000.0);
    logDebug("process: BENCH Graph: setup %.2f ms", statistics.setupSeconds * 1000.0);
    logDebug("process: BENCH Graph: processed %d nodes", statistics.processedNodes);
    logDebug("process: BENCH Graph: %d nodes where clean", statistics.cleanNodes);
    // What is left after setup and nodes: of 20 ms in all, with 2 ms for setup and nodes of 10 and
    // 5 ms, 3 ms are logged as misc.
    double otherSeconds = statistics.totalSeconds - statistics.setupSeconds;
    for (const GraphStatistics::NodeTiming& timing : statistics.nodeTimings) {
        logDebug("process: BENCH Graph Node %s: %.2f ms", timing.node, timing.seconds * 1000.0);
        otherSeconds -= timing.seconds;
    }
    logDebug("process: BENCH Graph misc %.2f ms", otherSeconds * 1000.0);
}

}

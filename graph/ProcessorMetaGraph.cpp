#include "graph/ProcessorMetaGraph.h"

#include "foundation/HighPerfTimer.h"
#include "foundation/memory/MemoryManager.h"

#include <algorithm>

namespace Kova
{
namespace
{

/// The parameters that changed since the last frame. Until all have reached their nodes, they stay changed.
class ParameterChanges
{
public:
    explicit ParameterChanges(NodeParameterStore& store) : m_store(store) {}
    ParameterChanges(const ParameterChanges&) = delete;
    ParameterChanges& operator=(const ParameterChanges&) = delete;
    ~ParameterChanges()
    {
        for (const auto& [node, values] : m_taken)
            m_store.putBack({node.first, node.second}, values);
    }
    void setDelivered() { m_taken.clear(); }

    /// What applies to several nodes wins over what applies to one.
    std::vector<NodeMessage> messagesFor(const ElementIdHashedString& node, const NodeInterface& type)
    {
        std::vector<NodeMessage> messages = taken(node.first(), node.second());
        const auto merge = [&](const std::vector<NodeMessage>& values, bool onlyDeclared) {
            for (const NodeMessage& value : values) {
                const auto known = std::find_if(messages.begin(), messages.end(),
                                                [&](const NodeMessage& message) { return message.name == value.name; });
                if (known != messages.end())
                    known->value = value.value;
                else if (!onlyDeclared || type.findParameter(value.name))
                    messages.push_back(value);
            }
        };
        merge(taken("*", node.second()), false);
        merge(taken(node.first(), "*"), false);
        merge(taken("*", "*"), true);
        return messages;
    }

private:
    const std::vector<NodeMessage>& taken(const std::string& type, const std::string& name)
    {
        const auto [entry, isNew] = m_taken.try_emplace({type, name});
        if (isNew)
            entry->second = m_store.take({type, name});
        return entry->second;
    }

    NodeParameterStore& m_store;
    std::map<std::pair<std::string, std::string>, std::vector<NodeMessage>> m_taken;
};

std::string textForLog(const boost::any& value)
{
    const std::optional<ValueText> text = textFromValue(value);
    return text ? text->text : typeNameOf(value);
}

}

ProcessorMetaGraph::ProcessorMetaGraph(const Services& services, const Memory::MemAllocator& allocator)
    : ErrorObject("ProcessorMetaGraph"), m_services(services), m_allocator(allocator.clone()),
      m_comChannel(&services.comHub)
{}

ProcessorMetaGraph::~ProcessorMetaGraph()
{
    clear();
}

void ProcessorMetaGraph::addNode(const std::string& typeName, const std::string& name)
{
    if (findNodeByName(name))
        throw ErrorValue("Node ID '%s' is not unique", name);
    const ElementIdHashedString id(typeName, name);
    if (m_nodes.count(id))
        throw ErrorValue("Node ID has to be unique (node %s)", id.toString());
    std::unique_ptr<MetaNode> node = m_services.nodeFactory.createNode({id, {}, *m_allocator});
    node->setComChannel(&m_comChannel);
    node->setInputManager(&m_services.inputManager);
    const NodeInterface* type = m_services.nodeFactory.getNodeTypeInfo(typeName);
    m_nodes.emplace(id, NodeRecord{type, std::move(node), {}});
    for (const NodeMessageDefinition& parameter : type->parameters)
        if (parameter.defaultText && parameter.flag != NodeMessageDefinition::hiddenFlag)
            setParameter(id, parameter, *parameter.defaultText);
}

void ProcessorMetaGraph::setParameter(const ElementIdHashedString& node, const NodeMessageDefinition& parameter,
                                      const std::string& text)
{
    boost::any value = parameter.type == ValueType::LuMaLu ? m_services.luMaLuFactory.createLuMaLu(text)
                                                           : valueFromText(parameter.type, text);
    if (!value.empty())
        m_services.parameterStore.set(node, {parameter.key, std::move(value)});
}

void ProcessorMetaGraph::deleteNode(const std::string& name)
{
    MetaNode& node = nodeNamed(name, "Node ID '%s' not found");
    if (std::any_of(m_renderTargets.begin(), m_renderTargets.end(),
                    [&](const RenderTarget& target) { return target.node == &node; }))
        throw ErrorValue("Node is a render target. Cannot delete.");
    for (const Node::InternalEdge& edge : node.getInternalEdges())
        if (NodePortOut* source = edge.in->getConnection())
            m_graph.disconnect(source->owner(), source->name(), node, edge.in->name());
    for (NodePortOut* port : node.getOutPorts())
        while (port->isConnected()) {
            NodePortIn* reader = port->connections().front();
            m_graph.disconnect(node, port->name(), reader->owner(), reader->name());
        }
    m_graph.clear();
    m_nodes.erase(ElementIdHashedString(node.getId()));
}

void ProcessorMetaGraph::addConnection(const Connection& connection)
{
    MetaNode& parent = nodeNamed(connection.parent, "Source node '%s' not found");
    MetaNode& node = nodeNamed(connection.node, "Destination node '%s' not found");
    m_graph.connect(parent, connection.outPort, node, connection.inPort);
    activateRootNodes();
}

void ProcessorMetaGraph::removeConnection(const Connection& connection)
{
    MetaNode& parent = nodeNamed(connection.parent, "Source node '%s' not found");
    MetaNode& node = nodeNamed(connection.node, "Destination node '%s' not found");
    m_graph.disconnect(parent, connection.outPort, node, connection.inPort);
    activateRootNodes();
}

void ProcessorMetaGraph::clear()
{
    m_renderTargets.clear();
    m_graph.clear();
    m_nodes.clear();
    Memory::MemoryManager::instance().collectGarbage();
}

void ProcessorMetaGraph::setDataSource(const std::string& node, const std::string& parameter,
                                       std::unique_ptr<DataSource> source)
{
    const ElementIdHashedString id = nodeNamed(node, "Node ID '%s' not found").getId();
    m_nodes.at(id).dataSources[parameter] = std::move(source);
}

void ProcessorMetaGraph::setRenderTargets(const std::vector<std::string>& targets)
{
    for (const RenderTarget& target : m_renderTargets)
        m_graph.setRenderTarget(target.node->getOutPort(target.port), false);
    m_renderTargets.clear();
    for (const std::string& target : targets) {
        std::vector<std::string> names = splitString(target);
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
    for (const auto& [id, record] : m_nodes)
        if (id.second() == name)
            return record.node.get();
    return nullptr;
}

MetaNode& ProcessorMetaGraph::nodeNamed(const std::string& name, const char* errorFormat) const
{
    if (MetaNode* node = findNodeByName(name))
        return *node;
    throw ErrorValue(errorFormat, name);
}

Node* ProcessorMetaGraph::findNode(const ElementIdHashedString& id) const
{
    const auto found = m_nodes.find(id);
    return found != m_nodes.end() && found->first.hasSameTexts(id) ? found->second.node.get() : nullptr;
}

std::vector<ProcessorMetaGraph::NodeDescription> ProcessorMetaGraph::describeGraph() const
{
    std::vector<NodeDescription> nodes;
    for (const auto& [id, record] : m_nodes) {
        nodes.push_back({id, record.type, {}});
        for (const std::string& port : record.type->inPorts)
            if (const NodePortOut* source = record.node->getInPort(port).getConnection())
                nodes.back().connections.push_back(
                    {source->owner().getId().second(), source->name(), id.second(), port});
    }
    return nodes;
}

std::vector<Node*> ProcessorMetaGraph::getRootNodes()
{
    std::vector<Node*> roots;
    for (const RenderTarget& target : m_renderTargets)
        for (Node* root : m_graph.getRootNodes(target.node->getOutPort(target.port)))
            if (std::find(roots.begin(), roots.end(), root) == roots.end())
                roots.push_back(root);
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
    ParameterChanges changes(m_services.parameterStore);
    bool graphHasChanged = false;
    for (const auto& [id, record] : m_nodes)
        for (NodeMessage& message : changes.messagesFor(id, *record.type)) {
            if (const auto source = record.dataSources.find(message.name); source != record.dataSources.end())
                message.value = source->second->valueFor(boost::any_cast<const std::string&>(message.value));
            // Nodes know the names of their messages, not the keys under which hosts and descriptions store values.
            if (const NodeMessageDefinition* parameter = record.type->findParameter(message.name))
                message.name = parameter->name;
            if (BasicLogger::instance().isEnabled(LogLevel::Debug))
                logDebug("sendNodeMessages: Sending from parameter store '%s' to node '%s': %s", message.name,
                         record.node->objectName(), textForLog(message.value));
            graphHasChanged |= m_graph.sendMsg(*record.node, message);
        }
    changes.setDelivered();
    if (graphHasChanged)
        activateRootNodes();
}

ErrorValue ProcessorMetaGraph::process(const ImageDefinition& definition)
{
    const int frame = definition.imageNumber;
    logDebug("process: Processing image number %d", frame);
    RenderOutputSet outputs;
    outputs.frameNumber = frame;
    outputs.status = asResult([&] { runFrame(outputs); });
    if (outputs.status.isError())
        logError("process: Error processing frame %d: %s", frame, outputs.status.message());

    HighPerfTimer timer;
    timer.start();
    const ErrorValue sent =
        asResult([&] { m_services.renderOutputSignal(outputs); }).addContext("Error sending render output");
    logDebug("process: BENCH Generating output %.2f ms", outputs.info.outputMilliseconds + timer.lapMilliseconds());
    m_statistics = std::move(outputs.info);
    if (outputs.status.isError())
        return outputs.status;
    if (sent.isError())
        logError("process: Error saving output of frame %d: %s", frame, sent.message());
    return sent;
}

void ProcessorMetaGraph::runFrame(RenderOutputSet& outputs)
{
    if (m_renderTargets.empty())
        throw ErrorValue(outputs.frameNumber, "No render targets have been set");
    HighPerfTimer timer;
    timer.start();
    sendNodeMessages();
    logDebug("process: BENCH Sending messages to nodes %.2f ms", timer.lapMilliseconds());

    const InputManager::SequenceLocker locker(m_services.inputManager);
    for (Node* root : getRootNodes())
        if (m_services.inputManager.hasInput(root->getId()) && static_cast<MetaNode*>(root)->isRootNodeDirty())
            m_graph.setGraphDirty(*root);
    for (const RenderTarget& target : m_renderTargets) {
        NodePortOut& port = target.node->getOutPort(target.port);
        m_graph.process(port, {static_cast<std::uint32_t>(outputs.frameNumber)});
        logTimings(m_graph.statistics());
        outputs.info += m_graph.statistics();
        if (m_services.renderOutputSignal.empty())
            continue;
        timer.start();
        if (std::optional<RenderOutput> output = RenderOutput::create(port))
            outputs.outputs.push_back(std::move(*output));
        outputs.info.outputMilliseconds += timer.lapMilliseconds();
    }
}

void ProcessorMetaGraph::logTimings(const GraphStatistics& statistics) const
{
    logDebug("process: BENCH Graph: Total Graph time %.2f ms, details follow:", statistics.totalSeconds * 1000.0);
    logDebug("process: BENCH Graph: processed %d nodes", statistics.processedNodes);
    logDebug("process: BENCH Graph: %d nodes where clean", statistics.cleanNodes);
    for (const GraphStatistics::NodeTiming& timing : statistics.nodeTimings)
        logDebug("process: BENCH Graph Node %s: %.2f ms", timing.node, timing.seconds * 1000.0);
}

}

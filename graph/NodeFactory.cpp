#include "graph/NodeFactory.h"

namespace Kova
{
namespace
{

NodeMessageDefinition genericParameter(std::string name, ValueType type, std::string defaultText,
                                       std::vector<std::string> allowedValues = {})
{
    return {name, name, type, std::move(defaultText), 1, {}, std::move(allowedValues)};
}

/// A node may name its ports in its own way ("in", or "in0" where there are several); its type's names are valid.
template <class FindPort>
void fixPortNames(const NodeInterface& type, const std::vector<std::string>& names, const std::string& kind,
                  const FindPort& findPort)
{
    for (std::size_t i = 0; i < names.size(); ++i) {
        if (!asResult([&] { findPort(names[i]); }).isError())
            continue;
        const std::string ownName = names.size() > 1 ? formatString("%s%d", kind, i) : kind;
        const ErrorValue result = asResult([&] { findPort(ownName).rename(names[i]); });
        if (result.isError())
            throw ErrorValue("Error in implementation of node plugin '%s': %s port name mismatch between plugin and "
                             "node. Plugin returns '%s', node says '%s'",
                             type.typeName, kind, names[i], result.message());
    }
}

void fixNodePortNames(const NodeInterface& type, Node& node)
{
    fixPortNames(type, type.inPorts, "in", [&](const std::string& name) -> NodePort& { return node.getInPort(name); });
    fixPortNames(type, type.outPorts, "out",
                 [&](const std::string& name) -> NodePort& { return node.getOutPort(name); });
}

/// The graph takes the owner of a port for the node that it has to run.
void requireOwnPorts(const NodeInterface& type, MetaNode& node)
{
    constexpr const char* format =
        "%s '%s' of node type '%s' has not been reparented. Implement Node::reparentPorts().";
    for (const std::string& name : type.inPorts)
        if (&node.getInPort(name).owner() != &node)
            throw ErrorValue(format, "Inport", name, type.typeName);
    for (const std::string& name : type.outPorts)
        if (&node.getOutPort(name).owner() != &node)
            throw ErrorValue(format, "Outport", name, type.typeName);
}

}

std::unique_ptr<MetaNode> NodeFactory::createNode(const NodeArguments& arguments) const
{
    const std::string& typeName = arguments.id.first();
    const NodeInterface* type = m_plugins->find(typeName);
    if (!type)
        throw ErrorValue("No plugin for node type '%s' found", typeName);
    logDebug("createNode(%s): Using %s", typeName, arguments.allocator.name());

    MetaNode::Implementations implementations;
    if (type->createCpuNode)
        implementations[Implementation::Cpu] = type->createCpuNode(arguments);
    else if (!m_gpuEnabled)
        throw ErrorValue("No CPU implementation of node type '%s'", typeName);
    if (type->createGpuNode && m_gpuEnabled)
        implementations[Implementation::OpenGl] = type->createGpuNode(arguments);
    if (implementations.empty())
        throw ErrorValue("Plugin for node type '%s' has neither a CPU nor a GPU implementation", typeName);

    for (const auto& [number, node] : implementations) {
        withContext([&, &created = *node] { fixNodePortNames(*type, created); },
                    "%s implementation:", number == Implementation::Cpu ? "CPU" : "GPU");
        if (type->supportsThreading)
            node->setThreadPool(m_workerPool);
    }
    auto node = std::make_unique<MetaNode>(arguments.id, std::move(implementations));
    requireOwnPorts(*type, *node);
    return node;
}

const NodeInterface* NodeFactory::getNodeTypeInfo(const std::string& typeName)
{
    if (const auto known = m_typeInfos.find(typeName); known != m_typeInfos.end())
        return &known->second;
    const NodeInterface* type = m_plugins->find(typeName);
    if (!type)
        return nullptr;
    NodeInterface info = *type;
    std::vector<NodeMessageDefinition>& parameters = info.parameters;
    parameters.push_back(genericParameter("rendermode", ValueType::String, info.createGpuNode ? "gpu" : "cpu"));
    if (info.supportsThreading) {
        parameters.push_back(genericParameter("maxCpuThreads", ValueType::Int, "1"));
        parameters.push_back(genericParameter("setThreadingModel", ValueType::String, "thread-pool",
                                              {"native", "thread-pool", "OpenMP"}));
    }
    if (info.canBeDisabled)
        parameters.push_back(genericParameter("disable", ValueType::Bool, "false"));
    if (info.inPorts.empty())
        parameters.push_back(genericParameter("mode", ValueType::String, "None"));
    if (info.supportsProxyMode)
        parameters.push_back(genericParameter("setProxyMode", ValueType::Custom, ""));
    return &m_typeInfos.emplace(typeName, std::move(info)).first->second;
}

}

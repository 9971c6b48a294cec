/*
 * Builds graph nodes from the types that the plug-in manager knows. `createNode` makes the CPU
 * node and, with the GPU on, the GPU node, gives their ports the names that the type declares and
 * wraps them in one MetaNode, which must then own those ports. Beside that, `getNodeTypeInfo`
 * extends a type with the engine's parameters and keeps the result, and `findMessageInfo` only
 * reads what was kept. So a type has to go through `getNodeTypeInfo` before its messages can be
 * looked up.
 */
#include "graph/NodeFactory.h"

namespace Kova
{
namespace
{

NodeMessageDefinition genericParameter(std::string name, ValueType type, std::string defaultText,
                                       std::vector<std::string> allowedValues = {})
{
    // Key and message name are the same text for these parameters.
    return {name, name, type, std::move(defaultText), 1, {}, std::move(allowedValues)};
}

/// A node may name its ports in its own way ("in", or "in0" where there are several); its type's names are valid.
template <class FindPort>
void fixPortNames(const ErrorObject& log, const NodeInterface& type, const std::vector<std::string>& names,
                  const std::string& kind, const FindPort& findPort)
{
    for (std::size_t i = 0; i < names.size(); ++i) {
        // A port that already answers to its declared name is left alone, so a node may mix both
        // ways of naming.
        if (!asResult([&] { findPort(names[i]); }).isError())
            continue;
        // With the inports "a" and "b" declared, a node's "in0" becomes "a" and its "in1" becomes
        // "b". A single port goes by "in", without a number.
        const std::string ownName = names.size() > 1 ? formatString("%s%d", kind, i) : kind;
        // Lookup and renaming share one result, so a missing port and a refused name end in the
        // same error.
        const ErrorValue result = asResult([&] { findPort(ownName).rename(names[i]); });
        if (result.isError())
            throw ErrorValue("Error in implementation of node plugin '%s': %s port name mismatch between plugin and "
                             "node. Plugin returns '%s', node says '%s'",
                             type.typeName, kind, names[i], result.message());
        log.logDebug("fixNodePortNames: Renamed %sport '%s' of node type '%s' to '%s'.", kind, ownName, type.typeName,
                     names[i]);
    }
}

/// The graph takes the owner of a port for the node that it has to run.
void requireOwnPorts(const NodeInterface& type, MetaNode& node)
{
    constexpr const char* format =
        "%s '%s' of node type '%s' has not been reparented. Implement Node::reparentPorts().";
    // MetaNode hands out the ports of its current implementation, so those are the ones checked.
    for (const std::string& name : type.inPorts)
        if (&node.getInPort(name).owner() != &node)
            throw ErrorValue(format, "Inport", name, type.typeName);
    for (const std::string& name : type.outPorts)
        if (&node.getOutPort(name).owner() != &node)
            throw ErrorValue(format, "Outport", name, type.typeName);
}

}

ErrorValue NodeFactory::fixNodePortNames(const NodeInterface& type, Node& node) const
{
    return asResult([&] {
        fixPortNames(*this, type, type.inPorts, "in",
                     [&](const std::string& name) -> NodePort& { return node.getInPort(name); });
        fixPortNames(*this, type, type.outPorts, "out",
                     [&](const std::string& name) -> NodePort& { return node.getOutPort(name); });
    });
}

ErrorValue NodeFactory::addCpuNode(MetaNode::Implementations& nodes, const NodeInterface& type,
                                   const NodeArguments& arguments) const
{
    // Below the full level a missing CPU maker is no fault: the map gets no entry and the result
    // is no error.
    if (!type.hasCpuImplementation() && type.featureLevel < FeatureLevel::full)
        return {};
    std::unique_ptr<Node> node = type.hasCpuImplementation() ? type.createCpuNode(arguments) : nullptr;
    if (!node)
        return ErrorValue("No CPU implementation of node type '%s'", type.typeName);
    ErrorValue result = fixNodePortNames(type, *node).addContext("CPU implementation:");
    // The node enters the map only once its ports are named. `createNode` may ignore the failure,
    // and must not find a half-adapted node there.
    if (!result.isError())
        nodes[Implementation::Cpu] = std::move(node);
    return result;
}

ErrorValue NodeFactory::addGpuNode(MetaNode::Implementations& nodes, const NodeInterface& type,
                                   const NodeArguments& arguments) const
{
    // The entry exists before the node is checked, even if it is null. The caller has to drop the
    // map on an error, as `createNode` does by throwing.
    const std::unique_ptr<Node>& node = nodes[Implementation::OpenGl] = type.createGpuNode(arguments);
    if (!node)
        return ErrorValue("Unknown node type '%s'", type.typeName);
    return fixNodePortNames(type, *node).addContext("GPU implementation:");
}

std::unique_ptr<MetaNode> NodeFactory::createNode(const NodeArguments& arguments) const
{
    const std::string& typeName = arguments.id.first();
    const auto type = m_plugins->findType(typeName);
    if (!type)
        throw ErrorValue("No plugin for node type '%s' found", typeName);
    logDebug("createNode(%s): Using %s", typeName, arguments.allocator.name());

    MetaNode::Implementations implementations;
    // With the GPU a type may do without its CPU node.
    if (const ErrorValue failure = addCpuNode(implementations, *type, arguments); !m_gpuEnabled)
        failure.throwIfError();
    if (m_gpuEnabled && type->hasGpuImplementation())
        addGpuNode(implementations, *type, arguments).throwIfError();
    // Reached, for example, with the GPU off and a type below the full level that has only a GPU
    // maker.
    if (implementations.empty())
        throw ErrorValue("Plugin for node type '%s' has neither a CPU nor a GPU implementation", typeName);

    // Has to precede the move into the MetaNode, after which the map is no longer at hand. The
    // pool is null until `setWorkerPool` is called.
    if (type->supportsThreading)
        for (const auto& [number, implementation] : implementations)
            implementation->setThreadPool(m_workerPool);
    auto node = std::make_unique<MetaNode>(arguments.id, std::move(implementations));
    requireOwnPorts(*type, *node);
    return node;
}

const NodeInterface* NodeFactory::getNodeTypeInfo(const std::string& typeName)
{
    const auto type = m_plugins->findType(typeName);
    if (!type)
        return nullptr;
    // The key is the type object, not its name. The shared pointer keeps that object alive, so a
    // type registered anew under the same name has another address and gets an entry of its own.
    if (const auto known = m_typeInfos.find(type); known != m_typeInfos.end())
        return &known->second;
    NodeInterface info = *type;
    std::vector<NodeMessageDefinition>& parameters = info.parameters;
    // Appended behind the declared parameters, so the list as a whole is not sorted by key.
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
    return &m_typeInfos.emplace(type, std::move(info)).first->second;
}

const NodeMessageDefinition* NodeFactory::findMessageInfo(const std::string& typeName, const std::string& key) const
{
    static const NodeMessageDefinition threads = NodeMessageDefinition::fromInt("maxCpuThreads", 1);
    // An unknown type gives a null key, which is never stored, so the answer is null as for a type
    // not yet asked for.
    const auto known = m_typeInfos.find(m_plugins->findType(typeName));
    if (known == m_typeInfos.end())
        return nullptr;
    if (key == threads.key)
        return &threads;
    const auto& [declared, info] = *known;
    // `declared` is the type before the engine's additions: a "mode" that the type declares itself
    // is found, the added one is not.
    return key == "mode" ? declared->findParameter(key) : info.findParameter(key);
}

}

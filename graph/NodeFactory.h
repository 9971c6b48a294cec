#pragma once

#include "graph/MetaNode.h"
#include "graph/PluginManager.h"

#include <map>
#include <memory>
#include <string>

namespace Kova
{

/// Creates nodes by the name of their type.
class NodeFactory : public ErrorObject
{
public:
    explicit NodeFactory(const PluginManager& plugins) : ErrorObject("NodeFactory"), m_plugins(&plugins) {}

    /// Nodes that support threading work on this pool.
    void setWorkerPool(ThreadPool* pool) { m_workerPool = pool; }
    /// Whether nodes get their GPU implementations too.
    void setGpuEnabled(bool enabled) { m_gpuEnabled = enabled; }

    /// Makes a node of the type that `arguments.id` names: one MetaNode that holds its CPU and its OpenGL
    /// implementation. Throws where the type is unknown or the node can't be made.
    std::unique_ptr<MetaNode> createNode(const NodeArguments& arguments) const;
    /// The type with its own parameters, followed by those that the engine adds: "rendermode", "mode" for a root, and
    /// those of its capabilities, such as "disable". Null for an unknown type.
    const NodeInterface* getNodeTypeInfo(const std::string& typeName);
    /// The parameter with this key, if a graph description may set it; otherwise null. These are the parameters of
    /// `getNodeTypeInfo`, except that every type takes "maxCpuThreads" and that the added "mode" of a root is left out.
    /// Always null until `getNodeTypeInfo` has been called for the type, which a graph does when it adds a node.
    const NodeMessageDefinition* findMessageInfo(const std::string& typeName, const std::string& key) const;

private:
    ErrorValue fixNodePortNames(const NodeInterface& type, Node& node) const;
    // These two return the faults that they find themselves. What a type's maker throws passes through them.
    ErrorValue addCpuNode(MetaNode::Implementations& nodes, const NodeInterface& type,
                          const NodeArguments& arguments) const;
    ErrorValue addGpuNode(MetaNode::Implementations& nodes, const NodeInterface& type,
                          const NodeArguments& arguments) const;

    const PluginManager* m_plugins;
    ThreadPool* m_workerPool = nullptr;
    bool m_gpuEnabled = true;
    /// The answers of `getNodeTypeInfo`. Graphs keep pointers to them, so they stay when a plug-in is unloaded.
    std::map<std::shared_ptr<const NodeInterface>, NodeInterface> m_typeInfos;
};

}

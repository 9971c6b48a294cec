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

    /// The node with all implementations of its type. Throws where there is none.
    std::unique_ptr<MetaNode> createNode(const NodeArguments& arguments) const;
    /// The type, its parameters followed by those that the engine adds by its capabilities. Null for unknown types.
    const NodeInterface* getNodeTypeInfo(const std::string& typeName);
    /// A parameter that descriptions can give to the type; null for others. Every type takes "maxCpuThreads", while
    /// the input mode of a root is a matter of the moment. A type has none until its information has been asked for, as
    /// it is for its first node.
    const NodeMessageDefinition* findMessageInfo(const std::string& typeName, const std::string& key) const;

private:
    ErrorValue fixNodePortNames(const NodeInterface& type, Node& node) const;
    // What a type's maker throws is not among the results of these two.
    ErrorValue addCpuNode(MetaNode::Implementations& nodes, const NodeInterface& type,
                          const NodeArguments& arguments) const;
    ErrorValue addGpuNode(MetaNode::Implementations& nodes, const NodeInterface& type,
                          const NodeArguments& arguments) const;

    const PluginManager* m_plugins;
    ThreadPool* m_workerPool = nullptr;
    bool m_gpuEnabled = true;
    /// Processors point into these, also after the plug-in of a type has gone.
    std::map<std::shared_ptr<const NodeInterface>, NodeInterface> m_typeInfos;
};

}

#pragma once

#include "graph/CpuNode.h"
#include "graph/NodeMessageDefinition.h"

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace ostra
{
class Gpu;
}

namespace Kova
{

enum class Implementation
{
    Cpu,
    OpenGl,
    Cuda
};

/// What a new node is made with.
struct NodeArguments
{
    ElementIdHashedString id;
    const Tobrik::Alignment& alignment;
    const Memory::MemAllocator& allocator;
    ostra::Gpu* gpu = nullptr;
};

/// A node type as data. Types without a maker for an implementation lack it.
struct NodeInterface
{
    using Maker = std::function<std::unique_ptr<Node>(const NodeArguments&)>;
    using Version = std::array<int, 4>;

    std::string typeName;
    Version version{1, 0, 0, 0};
    std::vector<NodeMessageDefinition> parameters;
    Maker createCpuNode;
    Maker createGpuNode;
    bool canBeDisabled = false;
    bool supportsThreading = false;
    bool supportsProxyMode = false;
    std::vector<std::string> inPorts{"in"};
    std::vector<std::string> outPorts{"out"};
    std::vector<std::string> labels;
    std::vector<std::string> modes;

    /// Null where there is no parameter of that key.
    const NodeMessageDefinition* findParameter(const std::string& key) const;
};

/// The type whose CPU node is a CpuNode<Operation>. Further arguments construct the operation, for operations that
/// serve several types.
template <class Operation, class... Arguments>
NodeInterface imageNodeType(std::string typeName, NodeInterface::Version version, Capabilities capabilities = {},
                            Arguments... arguments)
{
    NodeInterface type;
    type.typeName = std::move(typeName);
    type.version = version;
    type.parameters = Operation::parameters().definitions();
    type.canBeDisabled = capabilities.canBeDisabled;
    type.supportsThreading = capabilities.supportsThreading;
    type.supportsProxyMode = capabilities.supportsProxyMode;
    type.createCpuNode = [capabilities, arguments...](const NodeArguments& node) {
        return std::make_unique<CpuNode<Operation>>(node.id, node.alignment, node.allocator, capabilities,
                                                    Operation(arguments...));
    };
    return type;
}

/// A set of node types. All are linked into the library; none is loaded from outside.
class NodePluginInterface
{
public:
    /// `name` is the label of types that have none of their own. The feature level tells which questions are answered
    /// (see NodeFactory).
    NodePluginInterface(std::string name, int featureLevel, std::vector<NodeInterface> types);

    const std::string& name() const { return m_name; }
    int getFeatureLevel() const { return m_featureLevel; }
    std::vector<std::string> getNodeTypes() const;
    /// Null where the plug-in lacks the type.
    const NodeInterface* find(const std::string& typeName) const;

    /// Named values of the plug-in as a whole; empty where never set.
    boost::any getPluginValue(const std::string& name) const;
    ErrorValue setPluginValue(const std::string& name, boost::any value);
    /// For a plug-in that acts on its values instead of keeping them. What the action throws is the result.
    using ValueAction = std::function<void(const std::string& name, const boost::any& value)>;
    void setValueAction(ValueAction action) { m_valueAction = std::move(action); }

private:
    std::string m_name;
    int m_featureLevel;
    std::map<std::string, NodeInterface> m_types;
    std::map<std::string, boost::any> m_values;
    ValueAction m_valueAction;
};

}

#pragma once

#include "graph/node/CpuNode.h"
#include "graph/node/NodeMessageDefinition.h"

#include <array>
#include <functional>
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
    int featureLevel = 12; ///< of the plug-in that has brought the type
    std::vector<NodeMessageDefinition> parameters;
    Maker createCpuNode;
    Maker createGpuNode;
    bool canBeDisabled = false;
    bool supportsThreading = false;
    bool supportsProxyMode = false;
    std::vector<std::string> inPorts{"in"};
    std::vector<std::string> outPorts{"out"};
    std::vector<std::string> labels;
    bool hasModes = false; ///< of root types only, like the modes
    std::vector<std::string> modes;

    bool hasCpuImplementation() const { return static_cast<bool>(createCpuNode); }
    bool hasGpuImplementation() const { return static_cast<bool>(createGpuNode); }
    /// Those that the type has a maker for.
    std::vector<Implementation> implementations() const;
    std::vector<std::string> implementationNames() const;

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
    type.inPorts = Operation::inPorts();
    type.canBeDisabled = capabilities.canBeDisabled;
    type.supportsThreading = capabilities.supportsThreading;
    type.supportsProxyMode = capabilities.supportsProxyMode;
    type.createCpuNode = [capabilities, arguments...](const NodeArguments& node) {
        return std::make_unique<CpuNode<Operation>>(node.id, node.alignment, node.allocator, capabilities,
                                                    Operation(arguments...));
    };
    return type;
}

}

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

/// A plug-in's feature level says which parts of its NodeInterfaces count. Each level has all that the lower ones have.
/// What a type states beyond the level of its plug-in is dropped without a message when the plug-in is registered, so a
/// new plug-in takes `full`.
namespace FeatureLevel
{
constexpr int basic = 3;             ///< name, version, ports, parameters and makers; a lower level is refused
constexpr int withLabels = 5;        ///< `labels`
constexpr int withDisabling = 6;     ///< `canBeDisabled`
constexpr int withAllowedValues = 7; ///< the `allowedValues` of the parameters
constexpr int withThreading = 9;     ///< `supportsThreading`
constexpr int withModes = 10;        ///< `hasModes` and `modes`
constexpr int withProxyMode = 11;    ///< `supportsProxyMode`
constexpr int full = 12;             ///< the highest; with the GPU off, a missing CPU maker has an error of its own
}

/// Where a node does its work. No node type has a CUDA implementation.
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
    ostra::Gpu* gpu = nullptr; ///< for OpenGL nodes
};

/// Describes a node type: what hosts are told about it, and the functions ("makers") that create its nodes. Most types
/// are filled in by `imageNodeType` below, or by `twinNodeType` where they also run on OpenGL.
struct NodeInterface
{
    using Maker = std::function<std::unique_ptr<Node>(const NodeArguments&)>;
    using Version = std::array<int, 4>; ///< major, minor, patch, build

    std::string typeName; ///< as graph descriptions name the type
    Version version{1, 0, 0, 0};
    int featureLevel = FeatureLevel::full; ///< set by the plug-in that holds the type
    std::vector<NodeMessageDefinition> parameters;
    Maker createCpuNode;            ///< empty where the type has no CPU implementation
    Maker createGpuNode;            ///< empty where it has none for OpenGL
    bool canBeDisabled = false;     ///< adds the parameter "disable"
    bool supportsThreading = false; ///< adds "maxCpuThreads" and "setThreadingModel"; its nodes get the worker pool
    bool supportsProxyMode = false; ///< adds "setProxyMode"
    std::vector<std::string> inPorts{"in"}; ///< a type without any is a root: a source of pictures
    std::vector<std::string> outPorts{"out"};
    std::vector<std::string> labels; ///< groups under which a host may list the type
    bool hasModes = false;           ///< whether a root offers a choice of input modes; dropped for other types
    std::vector<std::string> modes;  ///< the names of these

    bool hasCpuImplementation() const { return static_cast<bool>(createCpuNode); }
    bool hasGpuImplementation() const { return static_cast<bool>(createGpuNode); }
    /// The implementations that the type has a maker for, and their names ("CPU", "OpenGL").
    std::vector<Implementation> implementations() const;
    std::vector<std::string> implementationNames() const;

    /// Null where there is no parameter of that key.
    const NodeMessageDefinition* findParameter(const std::string& key) const;
};

/// Describes a type that runs on the CPU only, as a CpuNode<Operation>. Further arguments go to the constructor of the
/// operation, so that one class can serve several types.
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

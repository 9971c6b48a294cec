#pragma once

#include "graph/node/NodePluginInterface.h"

#include <string>
#include <vector>

namespace Kova::test
{

/// Makes a node of every type and sends it what the type declares, as a graph does. Answers what isn't taken.
inline std::vector<std::string> refusedDefaults(const NodePluginInterface& plugin)
{
    const Tobrik::Alignment alignment;
    const Memory::ManagedMemAllocator allocator;
    std::vector<std::string> refused;
    for (const std::string& typeName : plugin.getNodeTypes()) {
        const NodeInterface& type = *plugin.find(typeName);
        const auto node = type.createCpuNode({ElementIdHashedString(typeName, "node"), alignment, allocator});
        for (const NodeMessageDefinition& parameter : type.parameters)
            if (parameter.defaultText && parameter.flag != NodeMessageDefinition::hiddenFlag &&
                node->receiveMsg({parameter.name, valueFromText(parameter.type, *parameter.defaultText)}).returnType !=
                    MsgReturnType::MsgHandled)
                refused.push_back(typeName + "." + parameter.key);
    }
    return refused;
}

}

/*
 * Answers questions about a node type from its description alone: an implementation counts as
 * present exactly where its maker is set, and the names are derived from that list.
 */
#include "graph/node/NodeInterface.h"

namespace Kova
{

std::vector<Implementation> NodeInterface::implementations() const
{
    std::vector<Implementation> kinds;
    if (createCpuNode)
        kinds.push_back(Implementation::Cpu);
    if (createGpuNode)
        kinds.push_back(Implementation::OpenGl);
    return kinds;
}

std::vector<std::string> NodeInterface::implementationNames() const
{
    // Indexed by the value of Implementation, so both must keep the same order: OpenGl is 1 and
    // gives "OpenGL".
    static constexpr const char* allNames[] = {"CPU", "OpenGL", "CUDA"};
    std::vector<std::string> names;
    for (const Implementation kind : implementations())
        names.emplace_back(allNames[static_cast<int>(kind)]);
    return names;
}

// The result points into `parameters` and dangles once that vector reallocates.
const NodeMessageDefinition* NodeInterface::findParameter(const std::string& key) const
{
    for (const NodeMessageDefinition& parameter : parameters)
        if (parameter.key == key)
            return &parameter;
    return nullptr;
}

}

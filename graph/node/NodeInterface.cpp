#include "graph/node/NodeInterface.h"

namespace Kova
{

const NodeMessageDefinition* NodeInterface::findParameter(const std::string& key) const
{
    for (const NodeMessageDefinition& parameter : parameters)
        if (parameter.key == key)
            return &parameter;
    return nullptr;
}

}

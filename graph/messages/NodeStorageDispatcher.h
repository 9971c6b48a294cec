#pragma once

#include "foundation/ErrorObject.h"
#include "graph/messages/NodeComHub.h"
#include "graph/messages/NodeParameterStore.h"

namespace Kova
{

/// Saves what nodes post in the parameter store. Only parameters that have a value there get the new one: a node would
/// not know other names when they came back to it as messages.
class NodeStorageDispatcher : public NodeComStorage, private ErrorObject
{
public:
    explicit NodeStorageDispatcher(NodeParameterStore& store) : ErrorObject("NodeStorageDispatcher"), m_store(store) {}

    ErrorValue save(const ElementIdHashedString& node, const NodeMessage& value) override
    {
        if (m_store.replace(node, value))
            logDebug("save: Saving '%s' to node parameter store", value.name);
        return {};
    }

private:
    NodeParameterStore& m_store;
};

}

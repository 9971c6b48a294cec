#pragma once

#include "foundation/ElementIdHashedString.h"
#include "foundation/NodeMessage.h"

#include <vector>

namespace Kova
{

class NodeComHub;

/// The way back from the nodes of one graph processor to the rest: a node opens it, posts and closes it.
class NodeComChannel
{
public:
    explicit NodeComChannel(NodeComHub* hub = nullptr) : m_hub(hub) {}

    ErrorValue open(const ElementIdHashedString& node);
    ErrorValue post(NodeMessage message);
    /// Delivers what was posted.
    ErrorValue close();

private:
    NodeComHub* m_hub;
    ElementIdHashedString m_owner;
    bool m_isOpen = false;
    std::vector<NodeMessage> m_pending;
};

}

#pragma once

#include "foundation/ElementIdHashedString.h"
#include "foundation/NodeMessage.h"

#include <vector>

namespace Kova
{

class NodeComHub;

enum class PostKind
{
    Store = 1,  ///< goes to the subscribers, and is saved as a parameter of the node that posts it
    Forward = 2 ///< only goes to the subscribers
};

struct NodeComMessage
{
    NodeMessage message;
    PostKind kind;
};

/// Carries values from the nodes of one graph processor to the hub, and so to their subscribers. One node at a time
/// opens it, posts its values and closes it.
class NodeComChannel
{
public:
    explicit NodeComChannel(NodeComHub* hub = nullptr) : m_hub(hub) {}

    ErrorValue open(const ElementIdHashedString& node);
    ErrorValue post(NodeMessage message, PostKind kind = PostKind::Store);
    /// Hands what was posted to the hub.
    ErrorValue close();
    /// Closes the channel and drops what was posted.
    void abandon();

private:
    NodeComHub* m_hub;
    ElementIdHashedString m_owner;
    bool m_isOpen = false;
    std::vector<NodeComMessage> m_pending;
};

}

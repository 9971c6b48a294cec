#pragma once

#include "foundation/ElementIdHashedString.h"
#include "foundation/NodeMessage.h"

#include <vector>

namespace Kova
{

class NodeComHub;

enum class PostKind
{
    Store = 1,  ///< forwarded, and saved as the sender's parameter
    Forward = 2 ///< only forwarded
};

struct NodeComMessage
{
    NodeMessage message;
    PostKind kind;
};

/// The way back from the nodes of one graph processor to the rest: a node opens it, posts and closes it.
class NodeComChannel
{
public:
    explicit NodeComChannel(NodeComHub* hub = nullptr) : m_hub(hub) {}

    ErrorValue open(const ElementIdHashedString& node);
    ErrorValue post(NodeMessage message, PostKind kind = PostKind::Store);
    /// Delivers what was posted.
    ErrorValue close();

private:
    NodeComHub* m_hub;
    ElementIdHashedString m_owner;
    bool m_isOpen = false;
    std::vector<NodeComMessage> m_pending;
};

}

/*
 * Collects the posts of one node between open and close and then delivers them as one batch. The
 * calls must come in the order open, post, close, with abandon as the way out after a failure.
 */
#include "graph/messages/NodeComChannel.h"

#include "graph/messages/NodeComHub.h"

#include <utility>

namespace Kova
{

ErrorValue NodeComChannel::open(const ElementIdHashedString& node)
{
    if (!m_hub)
        return ErrorValue("internal error: no message hub");
    if (m_isOpen)
        return ErrorValue("Channel is still opened by node '%s'", m_owner.toString());
    m_owner = node;
    m_isOpen = true;
    return {};
}

ErrorValue NodeComChannel::post(NodeMessage message, PostKind kind)
{
    if (!m_hub)
        return ErrorValue("internal error: no message hub");
    if (!m_isOpen)
        return ErrorValue("Channel is not open");
    m_pending.push_back({std::move(message), kind});
    return {};
}

ErrorValue NodeComChannel::close()
{
    if (!m_hub)
        return ErrorValue("internal error: no message hub");
    m_isOpen = false;
    // The exchange empties the list before the delivery, so posts aren't sent again after an
    // error.
    return m_hub->deliver(m_owner, std::exchange(m_pending, {}));
}

void NodeComChannel::abandon()
{
    m_isOpen = false;
    m_pending.clear();
}

}

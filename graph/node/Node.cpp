/*
 * Holds what nodes share: `init` runs once before the first frame or action, the common parameters
 * are set from messages, and values go to subscribers as one group. Derived classes call these
 * versions, or pass on to them what they don't handle.
 */
#include "graph/node/Node.h"

namespace Kova
{

Node::Node(ElementIdHashedString id) : ErrorObject(id.toString()), m_id(std::move(id)) {}

void Node::process(NodePortOut& /*port*/, const FrameInfo& /*frame*/)
{
    initOnce();
}

ErrorValue Node::executeAction(const NodeMessage& /*action*/)
{
    return asResult([&] { initOnce(); });
}

void Node::initOnce()
{
    if (m_isInitialized)
        return;
    // Set before the call, so an `init` that throws isn't run again.
    m_isInitialized = true;
    init();
}

MessageResult Node::receiveMsg(const NodeMessage& message)
{
    return handleMessage(getId().toString(), message, [&] {
        MessageResult result;
        if (message.name == "setProxyMode") {
            const auto mode = boost::any_cast<std::pair<bool, double>>(message.value);
            result.stateChanged = mode != m_proxyMode;
            m_proxyMode = mode;
        } else if (message.name == "maxCpuThreads") {
            const int before = m_parallel.numThreads();
            // The cast takes exactly an int: a double 4.0 makes it throw before anything is set.
            m_parallel.setNumThreads(boost::any_cast<int>(message.value));
            result.stateChanged = m_parallel.numThreads() != before;
        } else if (message.name == "setThreadingModel") {
            const ThreadingModel model = threadingModelFromName(boost::any_cast<std::string>(message.value));
            result.stateChanged = model != m_parallel.threadingModel();
            m_parallel.setThreadingModel(model);
        } else {
            result.returnType = MsgReturnType::MsgUnknown;
            result.error.setError("%s: unknown message type '%s'", getId().toString(), message.name);
        }
        return result;
    });
}

void Node::publish(std::vector<NodeMessage> values, PostKind kind) const
{
    if (!m_channel)
        return;
    // A failed `open` throws outside of the `try`, so `abandon` is only called for a group that
    // was opened.
    m_channel->open(m_id).throwIfError();
    try {
        for (NodeMessage& value : values)
            m_channel->post(std::move(value), kind).throwIfError();
    } catch (...) {
        m_channel->abandon();
        throw;
    }
    m_channel->close().throwIfError();
}

}

#include "foundation/NodeMessage.h"

#include <boost/core/demangle.hpp>

namespace Kova
{

std::string typeNameOf(const boost::any& value)
{
    return boost::core::demangle(value.type().name());
}

namespace
{

/// What is being thrown, as the refusal of a message or an action.
ErrorValue refusal(const std::string& nodeId, const char* verb, const char* noun, const NodeMessage& message)
{
    const std::string type = typeNameOf(message.value);
    try {
        throw;
    } catch (const ErrorValue& error) {
        return ErrorValue("%s: cannot %s %s: %s", nodeId, verb, noun, error.message());
    } catch (const InvalidData&) {
        return ErrorValue("%s: invalid data %s in %s '%s'.", nodeId, type, noun, message.name);
    } catch (const boost::bad_any_cast& exception) {
        return ErrorValue("%s: invalid data type %s in %s '%s' (%s).", nodeId, type, noun, message.name,
                          exception.what());
    } catch (...) {
        return ErrorValue("%s: unknown data type %s in %s '%s'.", nodeId, type, noun, message.name);
    }
}

}

MessageResult handleMessage(const std::string& nodeId, const NodeMessage& message,
                            const std::function<MessageResult()>& work)
{
    try {
        return work();
    } catch (...) {
        return {MsgReturnType::MsgInvalid, refusal(nodeId, "process", "message", message)};
    }
}

ErrorValue handleAction(const std::string& nodeId, const NodeMessage& action, const std::function<void()>& work)
{
    try {
        work();
        return {};
    } catch (...) {
        return refusal(nodeId, "execute", "action", action);
    }
}

}

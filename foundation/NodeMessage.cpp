#include "foundation/NodeMessage.h"

#include <boost/core/demangle.hpp>

namespace Kova
{

std::string typeNameOf(const boost::any& value)
{
    return boost::core::demangle(value.type().name());
}

MessageResult handleMessage(const std::string& nodeId, const NodeMessage& message,
                            const std::function<MessageResult()>& work)
{
    MessageResult invalid;
    invalid.returnType = MsgReturnType::MsgInvalid;
    try {
        return work();
    } catch (const ErrorValue& error) {
        invalid.error.setError("%s: cannot process message: %s", nodeId, error.message());
    } catch (const InvalidData&) {
        invalid.error.setError("%s: invalid data %s in message '%s'.", nodeId, typeNameOf(message.value), message.name);
    } catch (const boost::bad_any_cast& exception) {
        invalid.error.setError("%s: invalid data type %s in message '%s' (%s).", nodeId, typeNameOf(message.value),
                               message.name, exception.what());
    } catch (...) {
        invalid.error.setError("%s: unknown data type %s in message '%s'.", nodeId, typeNameOf(message.value),
                               message.name);
    }
    return invalid;
}

}

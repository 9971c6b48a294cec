#pragma once

#include "foundation/ErrorValue.h"

#include <functional>
#include <string>

#include <boost/any.hpp>

namespace Kova
{

/// One parameter value on its way to a node. Integers are int, texts std::string.
struct NodeMessage
{
    std::string name;
    boost::any value;
};

enum class MsgReturnType
{
    MsgHandled, ///< accepted, whether or not anything changed
    MsgUnknown, ///< no message of this name
    MsgInvalid  ///< the value can't be used
};

/// What became of a message. The return type alone decides; the error carries only the text.
struct MessageResult
{
    MsgReturnType returnType = MsgReturnType::MsgHandled;
    ErrorValue error;
    bool stateChanged = false;     ///< out ports that are dirty now pass that on downstream
    bool structureChanged = false; ///< the node's inner edges may have changed
    bool policyChanged = false;    ///< an in port is used in another way
};

/// Thrown for a value that has the right type, but is none of those that a parameter takes.
struct InvalidData
{};

/// The name of the type that a value holds.
std::string typeNameOf(const boost::any& value);

/// Runs the handling of one message and turns what it throws into MsgInvalid.
MessageResult handleMessage(const std::string& nodeId, const NodeMessage& message,
                            const std::function<MessageResult()>& work);
/// The same for an action, whose result is a plain error.
ErrorValue handleAction(const std::string& nodeId, const NodeMessage& action, const std::function<void()>& work);

}

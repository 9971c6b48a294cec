#pragma once

#include "foundation/ErrorValue.h"

#include <optional>
#include <string>
#include <vector>

#include <boost/any.hpp>

namespace Kova
{

/// The type of a parameter's value, and how the graph description names it.
enum class ValueType
{
    Int,
    Double,
    Bool,
    String,
    LuMaLu,
    Lut16Int,
    Custom = 100 ///< can't be written as text
};

const char* valueTypeName(ValueType type);

/// The text as a value of the type: leading digits for numbers, "true" for truth. Empty for types without a text form.
boost::any valueFromText(ValueType type, const std::string& text);

struct ValueText
{
    ValueType type;
    std::string text;
};

/// The other way. Nothing for values that have no text.
std::optional<ValueText> textFromValue(const boost::any& value);

/// One parameter as a node type declares it.
struct NodeMessageDefinition
{
    /// Left out of the templates that the graph description writes.
    static constexpr int hiddenFlag = 2;

    std::string key;  ///< what hosts and descriptions call it
    std::string name; ///< the message that the node knows
    ValueType type = ValueType::Int;
    std::optional<std::string> defaultText;
    int flag = 1;
    std::string description;
    std::vector<std::string> allowedValues;

    /// Key and message have one name.
    static NodeMessageDefinition fromInt(const std::string& name, int defaultValue, int flag = 1);
    static NodeMessageDefinition fromDouble(const std::string& name, double defaultValue);

    /// The default, where the parameter has that type. Without a place for the value only the type is checked.
    ErrorValue getIntValue(int* value) const;
    ErrorValue getDoubleValue(double* value) const;
    ErrorValue getBoolValue(bool* value) const;
    ErrorValue getStringValue(std::string* value) const;
};

}

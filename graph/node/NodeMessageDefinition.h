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

/// Reads a value of the type: a number from the start of the text, a bool as true only for "true". Empty for types
/// without a text form.
boost::any valueFromText(ValueType type, const std::string& text);

struct ValueText
{
    ValueType type;
    std::string text;
};

/// The text of an int, double, bool or string. Nothing for any other value.
std::optional<ValueText> textFromValue(const boost::any& value);

/// One parameter as a node type declares it.
struct NodeMessageDefinition
{
    /// The one value of `flag` that has an effect: such a parameter is left out of the type's XML template, and new
    /// nodes aren't sent its default.
    static constexpr int hiddenFlag = 2;

    std::string key;  ///< what hosts and descriptions call it
    std::string name; ///< the name of the message that sets it in the node
    ValueType type = ValueType::Int;
    std::optional<std::string> defaultText;
    int flag = 1;
    std::string description;
    std::vector<std::string> allowedValues;

    /// These use `name` as both key and message name.
    static NodeMessageDefinition fromInt(const std::string& name, int defaultValue, int flag = 1);
    static NodeMessageDefinition fromDouble(const std::string& name, double defaultValue);

    /// These give the default value, or an error if the parameter has another type. With null only the type is checked.
    ErrorValue getIntValue(int* value) const;
    ErrorValue getDoubleValue(double* value) const;
    ErrorValue getBoolValue(bool* value) const;
    ErrorValue getStringValue(std::string* value) const;
};

}

/*
 * Converts parameter values between text and boost::any, and reads a parameter's default through
 * the same conversion. Defaults are kept as text; each typed getter first compares the declared
 * type, then parses the text. A value's exact C++ type decides how it is treated, since boost::any
 * converts nothing.
 */
#include "graph/node/NodeMessageDefinition.h"

namespace Kova
{
namespace
{

// On a type mismatch the error names the declared type and `value` stays untouched. Value must be
// exactly what valueFromText stores for `type`, or the cast throws.
template <class Value>
ErrorValue getDefault(const NodeMessageDefinition& definition, ValueType type, Value* value, const char* errorFormat)
{
    if (definition.type != type)
        return ErrorValue(errorFormat, valueTypeName(definition.type));
    // A parameter without a default is read like empty text, which gives false for a bool and an
    // empty string for a string.
    if (value)
        *value = boost::any_cast<Value>(valueFromText(type, definition.defaultText.value_or("")));
    return {};
}

}

const char* valueTypeName(ValueType type)
{
    // In the order of ValueType: Lut16Int is 5 and gives "lut16int". Custom is 100, far beyond the
    // table, and so is handled apart.
    static constexpr const char* names[] = {"int", "double", "bool", "string", "lumalu", "lut16int"};
    if (type == ValueType::Custom)
        return "custom";
    // The range is tested before the lookup, so a number cast to ValueType that has no enumerator,
    // such as 50, gives "unknown" instead of reading past the table.
    return type >= ValueType::Int && type <= ValueType::Lut16Int ? names[static_cast<int>(type)] : "unknown";
}

boost::any valueFromText(ValueType type, const std::string& text)
{
    switch (type) {
    case ValueType::Int:
        return leadingInteger(text);
    case ValueType::Double:
        return leadingDouble(text);
    case ValueType::Bool:
        // The comparison is exact: "True" and "1" both give false.
        return text == "true";
    case ValueType::String:
        return text;
    default:
        return {};
    }
}

std::optional<ValueText> textFromValue(const boost::any& value)
{
    // The pointer form of any_cast gives null for another type instead of throwing, so the tests
    // can follow one another. A float or a char pointer matches none of them and ends at nullopt.
    if (const int* number = boost::any_cast<int>(&value))
        return ValueText{ValueType::Int, formatString("%d", *number)};
    if (const double* number = boost::any_cast<double>(&value))
        return ValueText{ValueType::Double, shortestText(*number)};
    if (const bool* truth = boost::any_cast<bool>(&value))
        return ValueText{ValueType::Bool, *truth ? "true" : "false"};
    if (const std::string* text = boost::any_cast<std::string>(&value))
        return ValueText{ValueType::String, *text};
    return std::nullopt;
}

NodeMessageDefinition NodeMessageDefinition::fromInt(const std::string& name, int defaultValue, int flag)
{
    return {name, name, ValueType::Int, formatString("%d", defaultValue), flag, {}, {}};
}

NodeMessageDefinition NodeMessageDefinition::fromDouble(const std::string& name, double defaultValue)
{
    // %f keeps six decimals: 0.1234567 is stored as "0.123457", and 0.0000001 as "0.000000".
    return {name, name, ValueType::Double, formatString("%f", defaultValue), 1, {}, {}};
}

ErrorValue NodeMessageDefinition::getIntValue(int* value) const
{
    return getDefault(*this, ValueType::Int, value, "Message type declared as INT, but used as '%s'");
}

ErrorValue NodeMessageDefinition::getDoubleValue(double* value) const
{
    return getDefault(*this, ValueType::Double, value, "Message type declared as DOUBLE, but used as '%s'");
}

ErrorValue NodeMessageDefinition::getBoolValue(bool* value) const
{
    return getDefault(*this, ValueType::Bool, value, "Message type declared as BOOL, but used as '%s'");
}

ErrorValue NodeMessageDefinition::getStringValue(std::string* value) const
{
    return getDefault(*this, ValueType::String, value, "Message type declared as STRING, but used as '%s'");
}

}

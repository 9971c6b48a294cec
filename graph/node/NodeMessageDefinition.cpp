#include "graph/node/NodeMessageDefinition.h"

namespace Kova
{

const char* valueTypeName(ValueType type)
{
    static constexpr const char* names[] = {"int", "double", "bool", "string", "lumalu", "lut16int"};
    if (type == ValueType::Custom)
        return "custom";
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
        return text == "true";
    case ValueType::String:
        return text;
    default:
        return {};
    }
}

std::optional<ValueText> textFromValue(const boost::any& value)
{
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

}

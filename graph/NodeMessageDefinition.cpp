/*
 * Gives value types their names and turns the text of a parameter into a typed value.
 */
#include "graph/NodeMessageDefinition.h"

namespace Kova
{

const char* valueTypeName(ValueType type)
{
    static constexpr const char* names[] = {"int", "double", "bool", "string", "lumalu", "lut16int"};
    if (type == ValueType::Custom)
        return "custom";
    // The table follows the order of the enumerators from Int to Lut16Int.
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
        // Only the exact text "true" counts; "1" and "True" give false.
        return text == "true";
    case ValueType::String:
        return text;
    // An empty value tells the caller that there is nothing to store.
    default:
        return {};
    }
}

}

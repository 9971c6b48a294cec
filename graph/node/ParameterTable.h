#pragma once

#include "foundation/ErrorObject.h"
#include "foundation/NodeMessage.h"
#include "graph/node/NodeMessageDefinition.h"

#include <functional>
#include <initializer_list>
#include <type_traits>

namespace Kova
{

/// The texts that a parameter accepts, each with the number that it stores. An entry with `isListed` false is accepted,
/// but isn't among the allowed values that the type declares.
struct Choices
{
    struct Entry
    {
        const char* text;
        int number;
        bool isListed = true;
    };

    std::vector<Entry> entries;
    /// The error for an unknown text, which goes into its "%s". With null, InvalidData is thrown.
    const char* errorFormat = nullptr;

    int numberFor(const std::string& text) const
    {
        for (const Entry& entry : entries)
            if (text == entry.text)
                return entry.number;
        if (!errorFormat)
            throw InvalidData();
        throw ErrorValue(errorFormat, text);
    }
};

/// One parameter of a node type: how it is declared, and how a message changes its Owner, the object that holds the
/// value.
template <class Owner>
class Parameter
{
public:
    using Text = std::optional<std::string>;

    /// `access` is either a field (int, double, bool or text; a member pointer or a function that returns a reference),
    /// or a setter that takes the text or the `boost::any` of the message and answers whether anything changed.
    template <class Access>
    Parameter(std::string key, std::string message, Access access, Text defaultText = {})
    {
        m_definition.key = std::move(key);
        m_definition.name = std::move(message);
        m_definition.defaultText = std::move(defaultText);
        if constexpr (std::is_invocable_v<Access, Owner&>) {
            using Field = std::decay_t<std::invoke_result_t<Access, Owner&>>;
            m_definition.type = typeOf<Field>();
            m_receive = [access](Owner& owner, const boost::any& value) {
                return assign(std::invoke(access, owner), boost::any_cast<const Field&>(value));
            };
        } else if constexpr (std::is_invocable_r_v<bool, Access, Owner&, const boost::any&>) {
            m_definition.type = ValueType::Custom;
            m_receive = access;
        } else {
            m_definition.type = ValueType::String;
            m_receive = [access](Owner& owner, const boost::any& value) {
                return std::invoke(access, owner, boost::any_cast<const std::string&>(value));
            };
        }
    }

    /// The same with `name` as both key and message name.
    template <class Access>
    Parameter(const std::string& name, Access access, Text defaultText = {})
        : Parameter(name, name, std::move(access), std::move(defaultText))
    {}

    /// A text parameter that stores the number of its choice in an int or enum field.
    template <class Access>
    Parameter(std::string key, std::string message, Access access, Choices choices, Text defaultText = {})
    {
        m_definition.key = std::move(key);
        m_definition.name = std::move(message);
        m_definition.defaultText = std::move(defaultText);
        m_definition.type = ValueType::String;
        for (const Choices::Entry& entry : choices.entries)
            if (entry.isListed)
                m_definition.allowedValues.emplace_back(entry.text);
        m_receive = [access, choices](Owner& owner, const boost::any& value) {
            using Field = std::decay_t<std::invoke_result_t<Access, Owner&>>;
            const int number = choices.numberFor(boost::any_cast<const std::string&>(value));
            return assign(std::invoke(access, owner), static_cast<Field>(number));
        };
    }

    /// Declares a value that the node publishes. No message can set it.
    static Parameter published(std::string name, ValueType type, Text defaultText = {})
    {
        Parameter parameter;
        parameter.m_definition.key = name;
        parameter.m_definition.name = std::move(name);
        parameter.m_definition.defaultText = std::move(defaultText);
        return parameter.type(type).flag(NodeMessageDefinition::hiddenFlag);
    }
    /// A message that the node accepts, but that its type doesn't list among its parameters.
    template <class Access>
    static Parameter undeclared(const std::string& message, Access access)
    {
        Parameter parameter(message, std::move(access));
        parameter.m_isDeclared = false;
        return parameter;
    }

    Parameter& type(ValueType type) { return m_definition.type = type, *this; }
    Parameter& flag(int flag) { return m_definition.flag = flag, *this; }
    Parameter& description(std::string text) { return m_definition.description = std::move(text), *this; }
    Parameter& allowed(std::vector<std::string> values)
    {
        return m_definition.allowedValues = std::move(values), *this;
    }
    /// Sets this flag of the owner whenever the value changes, so that the owner knows what to rebuild.
    template <class Holder>
    Parameter& marks(bool Holder::*stale)
    {
        m_mark = [stale, before = m_mark](Owner& owner) {
            if (before)
                before(owner);
            owner.*stale = true;
        };
        return *this;
    }

    /// Calls `report` after each accepted message, whether the value changed or not, so that it can log through `node`.
    Parameter& logs(std::function<void(const Owner&, const ErrorObject& node)> report)
    {
        return m_report = std::move(report), *this;
    }
    /// The same for one debug line that shows a field.
    template <class Access>
    Parameter& logs(const char* format, Access field)
    {
        return logs(
            [=](const Owner& owner, const ErrorObject& node) { node.logDebug(format, std::invoke(field, owner)); });
    }

    const NodeMessageDefinition& definition() const { return m_definition; }
    bool isDeclared() const { return m_isDeclared; }
    bool isAccepted() const { return static_cast<bool>(m_receive); }
    bool receive(Owner& owner, const ErrorObject& node, const boost::any& value) const
    {
        const bool changed = m_receive(owner, value);
        if (changed && m_mark)
            m_mark(owner);
        if (m_report)
            m_report(owner, node);
        return changed;
    }

private:
    Parameter() = default;

    template <class Field>
    static constexpr ValueType typeOf()
    {
        if constexpr (std::is_same_v<Field, int>)
            return ValueType::Int;
        else if constexpr (std::is_same_v<Field, double>)
            return ValueType::Double;
        else if constexpr (std::is_same_v<Field, bool>)
            return ValueType::Bool;
        else if constexpr (std::is_same_v<Field, std::string>)
            return ValueType::String;
        else
            return ValueType::Custom;
    }
    template <class Field>
    static bool assign(Field& field, const Field& value)
    {
        if (field == value)
            return false;
        field = value;
        return true;
    }

    NodeMessageDefinition m_definition;
    std::function<bool(Owner&, const boost::any&)> m_receive;
    std::function<void(Owner&)> m_mark;
    std::function<void(const Owner&, const ErrorObject&)> m_report;
    bool m_isDeclared = true;
};

/// All parameters of a node type. What hosts are told about them and what a message does come from the same rows.
template <class Owner>
class ParameterTable
{
public:
    ParameterTable(std::initializer_list<Parameter<Owner>> rows) : m_rows(rows) {}

    /// Appends rows, such as those that several types share.
    ParameterTable&& with(const std::vector<Parameter<Owner>>& rows) &&
    {
        m_rows.insert(m_rows.end(), rows.begin(), rows.end());
        return std::move(*this);
    }

    /// Applies `marks` to all rows that the table has so far.
    template <class Holder>
    ParameterTable&& marking(bool Holder::*stale) &&
    {
        for (Parameter<Owner>& row : m_rows)
            row.marks(stale);
        return std::move(*this);
    }

    std::vector<NodeMessageDefinition> definitions() const
    {
        std::vector<NodeMessageDefinition> definitions;
        for (const Parameter<Owner>& row : m_rows)
            if (row.isDeclared())
                definitions.push_back(row.definition());
        return definitions;
    }

    MessageResult receiveMsg(Owner& owner, const ErrorObject& node, const NodeMessage& message) const
    {
        for (const Parameter<Owner>& row : m_rows)
            if (row.isAccepted() && row.definition().name == message.name)
                return handleMessage(node.objectName(), message, [&] {
                    MessageResult result;
                    result.stateChanged = row.receive(owner, node, message.value);
                    return result;
                });
        MessageResult unknown;
        unknown.returnType = MsgReturnType::MsgUnknown;
        return unknown;
    }

private:
    std::vector<Parameter<Owner>> m_rows;
};

}

#pragma once

#include "graph/node/NodeInterface.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

#include <boost/any.hpp>

namespace Kova
{

/// A plug-in: a set of node types that are registered together. All plug-ins are linked into the library; none is
/// loaded from a file.
class NodePluginInterface
{
public:
    /// The order of `getNodeTypes`.
    enum class TypeOrder
    {
        ByName,
        AsGiven
    };

    /// Types without a label get `name` as theirs. `featureLevel` is one of FeatureLevel. Throws where a type has no
    /// name, or two have the same.
    NodePluginInterface(std::string name, int featureLevel, std::vector<NodeInterface> types,
                        TypeOrder order = TypeOrder::ByName);

    const std::string& name() const { return m_name; }
    int getFeatureLevel() const { return m_featureLevel; }
    std::vector<std::string> getNodeTypes() const;
    /// Null where the plug-in lacks the type.
    const NodeInterface* find(const std::string& typeName) const;

    /// A plug-in may have settings of its own, which belong to no node. Empty for a name that was not declared.
    boost::any getPluginValue(const std::string& name) const;
    /// A name that was not declared, or a value of another type than the initial one, is ignored without an error.
    ErrorValue setPluginValue(const std::string& name, boost::any value);
    void declareValue(const std::string& name, boost::any initial) { m_values[name].swap(initial); }
    /// With an action, `setPluginValue` calls it instead of storing the value, and returns what it throws.
    using ValueAction = std::function<void(const std::string& name, const boost::any& value)>;
    void setValueAction(ValueAction action) { m_valueAction = std::move(action); }

private:
    std::string m_name;
    int m_featureLevel;
    std::vector<NodeInterface> m_types;
    std::map<std::string, boost::any> m_values;
    ValueAction m_valueAction;
};

}

#pragma once

#include "graph/node/NodeInterface.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

#include <boost/any.hpp>

namespace Kova
{

/// A set of node types. All are linked into the library; none is loaded from outside.
class NodePluginInterface
{
public:
    enum class TypeOrder
    {
        ByName,
        AsGiven
    };

    /// `name` is the label of types that have none of their own. The feature level tells which questions are answered
    /// (see PluginManager).
    NodePluginInterface(std::string name, int featureLevel, std::vector<NodeInterface> types,
                        TypeOrder order = TypeOrder::ByName);

    const std::string& name() const { return m_name; }
    int getFeatureLevel() const { return m_featureLevel; }
    std::vector<std::string> getNodeTypes() const;
    /// Null where the plug-in lacks the type.
    const NodeInterface* find(const std::string& typeName) const;

    /// Named values of the plug-in as a whole; empty for names that it has not declared.
    boost::any getPluginValue(const std::string& name) const;
    /// What isn't a declared value of the declared type is discarded, which is no error.
    ErrorValue setPluginValue(const std::string& name, boost::any value);
    void declareValue(const std::string& name, boost::any initial) { m_values[name].swap(initial); }
    /// For a plug-in that acts on its values instead of keeping them. What the action throws is the result.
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

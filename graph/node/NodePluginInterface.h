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
    /// `name` is the label of types that have none of their own. The feature level tells which questions are answered
    /// (see PluginManager).
    NodePluginInterface(std::string name, int featureLevel, std::vector<NodeInterface> types);

    const std::string& name() const { return m_name; }
    int getFeatureLevel() const { return m_featureLevel; }
    std::vector<std::string> getNodeTypes() const;
    /// Null where the plug-in lacks the type.
    const NodeInterface* find(const std::string& typeName) const;

    /// Named values of the plug-in as a whole; empty where never set.
    boost::any getPluginValue(const std::string& name) const;
    ErrorValue setPluginValue(const std::string& name, boost::any value);
    /// For a plug-in that acts on its values instead of keeping them. What the action throws is the result.
    using ValueAction = std::function<void(const std::string& name, const boost::any& value)>;
    void setValueAction(ValueAction action) { m_valueAction = std::move(action); }

private:
    std::string m_name;
    int m_featureLevel;
    std::map<std::string, NodeInterface> m_types;
    std::map<std::string, boost::any> m_values;
    ValueAction m_valueAction;
};

}

#pragma once

#include "foundation/ErrorObject.h"
#include "graph/node/NodePluginInterface.h"

#include <map>
#include <memory>
#include <string>

namespace Kova
{

/// Holds the registered plug-ins, and so knows all node types that graphs can use.
class PluginManager : public ErrorObject
{
public:
    PluginManager() : ErrorObject("PluginManager") {}

    /// Adds the types of the plug-in; where a name is taken, the earlier type stays. Fails for a feature level below
    /// FeatureLevel::basic.
    ErrorValue registerStaticPlugin(NodePluginInterface plugin);
    /// Forgets all plug-ins and their types. Nodes that were made from them go on working.
    ErrorValue unloadPlugins();

    /// The plug-in that holds the type; null for an unknown type.
    NodePluginInterface* find(const std::string& typeName) const;
    /// The type, without what lies beyond the feature level of its plug-in and with its parameters sorted by key. Null
    /// for an unknown type.
    std::shared_ptr<const NodeInterface> findType(const std::string& typeName) const;
    std::vector<std::string> getNodeTypes() const;
    /// A <node> element of a graph description, with the defaults of the type and with blanks for the id and the
    /// connections. Empty for an unknown type.
    std::string writeNodeXmlTemplate(const std::string& typeName) const;

private:
    struct Record
    {
        std::shared_ptr<NodePluginInterface> plugin;
        std::shared_ptr<const NodeInterface> type;
    };

    std::map<std::string, Record> m_types;
};

}

#pragma once

#include "foundation/ErrorObject.h"
#include "graph/node/NodePluginInterface.h"

#include <map>
#include <memory>
#include <string>

namespace Kova
{

/// All node types that graphs can use.
class PluginManager : public ErrorObject
{
public:
    PluginManager() : ErrorObject("PluginManager") {}

    /// Keeps the plug-in. A type that another one has brought already stays as it is.
    ErrorValue registerStaticPlugin(NodePluginInterface plugin);
    /// Nodes that exist go on working.
    ErrorValue unloadPlugins();

    /// The plug-in that has brought the type; null where none has.
    NodePluginInterface* find(const std::string& typeName) const;
    /// The type itself, as far as the feature level of its plug-in tells about it.
    std::shared_ptr<const NodeInterface> findType(const std::string& typeName) const;
    std::vector<std::string> getNodeTypes() const;
    /// The element that a graph description needs for a node of the type, to be filled in. Empty for unknown types.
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

#pragma once

#include "foundation/ErrorObject.h"
#include "graph/node/NodePluginInterface.h"

#include <map>
#include <string>

namespace Kova
{

/// All node types that graphs can use.
class PluginManager : public ErrorObject
{
public:
    PluginManager() : ErrorObject("PluginManager") {}

    /// A type that another plug-in has brought already stays as it is.
    ErrorValue registerStaticPlugin(const NodePluginInterface& plugin);
    /// Null where no plug-in has brought the type.
    const NodeInterface* find(const std::string& typeName) const;
    std::vector<std::string> getNodeTypes() const;
    /// The element that a graph description needs for a node of the type, to be filled in. Empty for unknown types.
    std::string writeNodeXmlTemplate(const std::string& typeName) const;

private:
    std::map<std::string, NodeInterface> m_types;
};

}

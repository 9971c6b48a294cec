#include "graph/node/NodePluginInterface.h"

namespace Kova
{

NodePluginInterface::NodePluginInterface(std::string name, int featureLevel, std::vector<NodeInterface> types)
    : m_name(std::move(name)), m_featureLevel(featureLevel)
{
    for (NodeInterface& type : types) {
        if (type.typeName.empty())
            throw ErrorValue("Plugin has no typename.");
        if (type.labels.empty() && !m_name.empty())
            type.labels.push_back(m_name);
        type.featureLevel = featureLevel;
        std::string typeName = type.typeName;
        if (!m_types.emplace(std::move(typeName), std::move(type)).second)
            throw ErrorValue("Plugin already registred.");
    }
}

std::vector<std::string> NodePluginInterface::getNodeTypes() const
{
    std::vector<std::string> names;
    for (const auto& [name, type] : m_types)
        names.push_back(name);
    return names;
}

const NodeInterface* NodePluginInterface::find(const std::string& typeName) const
{
    const auto found = m_types.find(typeName);
    return found == m_types.end() ? nullptr : &found->second;
}

boost::any NodePluginInterface::getPluginValue(const std::string& name) const
{
    const auto found = m_values.find(name);
    return found == m_values.end() ? boost::any() : found->second;
}

ErrorValue NodePluginInterface::setPluginValue(const std::string& name, boost::any value)
{
    return asResult([&] {
        if (m_valueAction)
            m_valueAction(name, value);
        else
            m_values[name].swap(value);
    });
}

}

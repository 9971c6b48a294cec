/*
 * Holds the node types of one plug-in and its own settings. The constructor checks and completes
 * the types, and no method changes the list afterwards, so pointers from `find` stay valid as long
 * as the plug-in itself. Settings have to be declared before they can be stored, unless an action
 * takes them over.
 */
#include "graph/node/NodePluginInterface.h"

#include <algorithm>

namespace Kova
{

NodePluginInterface::NodePluginInterface(std::string name, int featureLevel, std::vector<NodeInterface> types,
                                         TypeOrder order)
    : m_name(std::move(name)), m_featureLevel(featureLevel), m_types(std::move(types))
{
    for (NodeInterface& type : m_types) {
        if (type.typeName.empty())
            throw ErrorValue("Plugin has no typename.");
        // `find` returns the first type of that name, so for the second of two namesakes the
        // address differs.
        if (find(type.typeName) != &type)
            throw ErrorValue("Plugin already registred.");
        if (type.labels.empty() && !m_name.empty())
            type.labels.push_back(m_name);
        type.featureLevel = featureLevel;
    }
    // Sorting moves the elements, so it waits until the loop is done with its references and
    // addresses.
    if (order == TypeOrder::ByName)
        std::sort(m_types.begin(), m_types.end(), [](const auto& a, const auto& b) { return a.typeName < b.typeName; });
}

std::vector<std::string> NodePluginInterface::getNodeTypes() const
{
    std::vector<std::string> names;
    for (const NodeInterface& type : m_types)
        names.push_back(type.typeName);
    return names;
}

const NodeInterface* NodePluginInterface::find(const std::string& typeName) const
{
    for (const NodeInterface& type : m_types)
        if (type.typeName == typeName)
            return &type;
    return nullptr;
}

boost::any NodePluginInterface::getPluginValue(const std::string& name) const
{
    const auto found = m_values.find(name);
    return found == m_values.end() ? boost::any() : found->second;
}

ErrorValue NodePluginInterface::setPluginValue(const std::string& name, boost::any value)
{
    return asResult([&] {
        // The action gets every name and value, declared or not, without a type check.
        if (m_valueAction)
            m_valueAction(name, value);
        else if (const auto known = m_values.find(name);
                 known != m_values.end() && known->second.type() == value.type())
            known->second.swap(value);
    });
}

}

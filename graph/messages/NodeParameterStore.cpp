#include "graph/messages/NodeParameterStore.h"

#include <algorithm>

namespace Kova
{
namespace
{

template <class Values>
auto findValue(Values& values, const std::string& name)
{
    return std::find_if(values.begin(), values.end(), [&](const NodeMessage& value) { return value.name == name; });
}

void addName(std::vector<std::string>& names, const std::string& name)
{
    if (std::find(names.begin(), names.end(), name) == names.end())
        names.push_back(name);
}

}

void NodeParameterStore::set(const ElementIdHashedString& node, NodeMessage value)
{
    const std::lock_guard<std::mutex> lock(m_lock);
    Parameters& parameters = m_nodes[{node.first(), node.second()}];
    addName(parameters.changed, value.name);
    const auto known = findValue(parameters.values, value.name);
    if (known == parameters.values.end())
        parameters.values.push_back(std::move(value));
    else
        known->value.swap(value.value);
}

std::vector<NodeMessage> NodeParameterStore::getValues(const ElementIdHashedString& node) const
{
    const std::lock_guard<std::mutex> lock(m_lock);
    const auto found = m_nodes.find({node.first(), node.second()});
    return found == m_nodes.end() ? std::vector<NodeMessage>() : found->second.values;
}

std::vector<NodeMessage> NodeParameterStore::take(const ElementIdHashedString& node)
{
    const std::lock_guard<std::mutex> lock(m_lock);
    std::vector<NodeMessage> taken;
    const auto found = m_nodes.find({node.first(), node.second()});
    if (found == m_nodes.end())
        return taken;
    for (const std::string& name : std::exchange(found->second.changed, {}))
        taken.push_back(*findValue(found->second.values, name));
    return taken;
}

void NodeParameterStore::putBack(const ElementIdHashedString& node, const std::vector<NodeMessage>& values)
{
    const std::lock_guard<std::mutex> lock(m_lock);
    std::vector<std::string> changed;
    for (const NodeMessage& value : values)
        changed.push_back(value.name);
    std::vector<std::string>& current = m_nodes[{node.first(), node.second()}].changed;
    for (const std::string& name : current)
        addName(changed, name);
    current = std::move(changed);
}

}

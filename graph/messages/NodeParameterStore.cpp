#include "graph/messages/NodeParameterStore.h"

#include "graph/NodeFactory.h"

#include <algorithm>

namespace Kova
{
namespace
{

NodeParameterStore::Key keyOf(const ElementIdHashedString& node)
{
    return {node.first(), node.second()};
}

/// Null where the node has no value of that name.
template <class Nodes>
auto findValue(Nodes& nodes, const NodeParameterStore::Key& node, const std::string& name)
    -> decltype(&nodes.at(node).front().value)
{
    if (const auto found = nodes.find(node); found != nodes.end())
        for (auto& value : found->second)
            if (value.name == name)
                return &value.value;
    return nullptr;
}

void addName(std::vector<std::string>& names, const std::string& name)
{
    if (std::find(names.begin(), names.end(), name) == names.end())
        names.push_back(name);
}

}

void NodeParameterStore::set(const ElementIdHashedString& node, NodeMessage value)
{
    const Key key = keyOf(node);
    const std::lock_guard<std::mutex> lock(m_lock);
    if (boost::any* known = findValue(m_values, key, value.name))
        known->swap(value.value);
    else
        m_values[key].push_back({value.name, std::move(value.value)});
    markChanged(key, value.name);
}

bool NodeParameterStore::replace(const ElementIdHashedString& node, const NodeMessage& value)
{
    const Key key = keyOf(node);
    const std::lock_guard<std::mutex> lock(m_lock);
    boost::any* known = findValue(m_values, key, value.name);
    if (!known)
        return false;
    // Nodes post their numbers as texts, but would refuse to get them back that way.
    const auto* text = boost::any_cast<std::string>(&value.value);
    const auto number = text && known->type() == typeid(double) ? parseDouble(*text) : std::nullopt;
    *known = number ? boost::any(*number) : value.value;
    markChanged(key, value.name);
    return true;
}

boost::any NodeParameterStore::get(const ElementIdHashedString& node, const std::string& name) const
{
    const std::lock_guard<std::mutex> lock(m_lock);
    const boost::any* known = findValue(m_values, keyOf(node), name);
    return known ? *known : boost::any();
}

std::vector<NodeMessage> NodeParameterStore::getValues(const ElementIdHashedString& node) const
{
    const std::lock_guard<std::mutex> lock(m_lock);
    const auto found = m_values.find(keyOf(node));
    return found == m_values.end() ? std::vector<NodeMessage>() : found->second;
}

std::vector<NodeMessage> NodeParameterStore::getDeclaredValues(const ElementIdHashedString& node) const
{
    std::vector<NodeMessage> declared;
    for (NodeMessage& value : getValues(node))
        if (m_factory && m_factory->findMessageInfo(node.first(), value.name))
            declared.push_back(std::move(value));
    return declared;
}

void NodeParameterStore::addClient(NodeParameterStoreClient& client)
{
    const std::lock_guard<std::mutex> lock(m_lock);
    m_clients.push_back(&client);
}

void NodeParameterStore::removeClient(NodeParameterStoreClient& client)
{
    const std::lock_guard<std::mutex> lock(m_lock);
    m_clients.erase(std::remove(m_clients.begin(), m_clients.end(), &client), m_clients.end());
}

void NodeParameterStore::markChanged(const Key& node, const std::string& name)
{
    for (NodeParameterStoreClient* client : m_clients)
        client->markChanged(node, name);
}

NodeParameterStoreClient::NodeParameterStoreClient(NodeParameterStore& store) : m_store(store)
{
    m_store.addClient(*this);
}

NodeParameterStoreClient::~NodeParameterStoreClient()
{
    m_store.removeClient(*this);
}

std::vector<NodeMessage> NodeParameterStoreClient::take(const ElementIdHashedString& node)
{
    std::unique_lock<std::mutex> lock(m_lock);
    const auto changed = m_changed.extract(keyOf(node));
    lock.unlock();
    std::vector<NodeMessage> taken;
    if (changed)
        for (const std::string& name : changed.mapped())
            taken.push_back({name, m_store.get(node, name)});
    return taken;
}

void NodeParameterStoreClient::putBack(const ElementIdHashedString& node, const std::vector<NodeMessage>& values)
{
    const std::lock_guard<std::mutex> lock(m_lock);
    std::vector<std::string> changed;
    for (const NodeMessage& value : values)
        changed.push_back(value.name);
    std::vector<std::string>& current = m_changed[keyOf(node)];
    for (const std::string& name : current)
        addName(changed, name);
    current = std::move(changed);
}

void NodeParameterStoreClient::clear()
{
    const std::lock_guard<std::mutex> lock(m_lock);
    m_changed.clear();
}

void NodeParameterStoreClient::markChanged(const NodeParameterStore::Key& node, const std::string& name)
{
    const std::lock_guard<std::mutex> lock(m_lock);
    addName(m_changed[node], name);
}

}

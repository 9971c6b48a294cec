/*
 * Keeps parameter values by node and name, and marks changed names in every registered client.
 * `set` and `replace` write a value and mark it while they hold the store's lock, so serials
 * follow the order of the writes. A client keeps only names and serials: `peek` fetches the
 * current values from the store, and `forget` drops the marks that the reader has dealt with.
 */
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
    // `operator[]` would add an entry for an unknown node. The pointer leads into the stored
    // vector, so it may be used only under the store's lock.
    if (const auto found = nodes.find(node); found != nodes.end())
        for (auto& value : found->second)
            if (value.name == name)
                return &value.value;
    return nullptr;
}

}

void NodeParameterStore::set(const ElementIdHashedString& node, NodeMessage value)
{
    const Key key = keyOf(node);
    const std::lock_guard<std::mutex> lock(m_lock);
    // The old value ends up in the parameter `value` and is destroyed after the lock is released.
    // Below, the name is copied because `markChanged` still reads it.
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
    // With a double stored, the text "0.5" becomes the number 0.5; with a string stored, it stays
    // a text.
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
    // `getValues` locks by itself and `std::mutex` isn't recursive, so the lock must not be held
    // here.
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

// The caller holds `m_lock`, so no client can come or go during the loop.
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

NodeParameterStoreClient::Serial NodeParameterStoreClient::lastSerial() const
{
    const std::lock_guard<std::mutex> lock(m_lock);
    return m_lastSerial;
}

std::vector<NodeParameterStoreClient::Change> NodeParameterStoreClient::peek(const ElementIdHashedString& node) const
{
    std::vector<Change> changes;
    std::unique_lock<std::mutex> lock(m_lock);
    if (const auto changed = m_changed.find(keyOf(node)); changed != m_changed.end())
        for (const Mark& mark : changed->second)
            changes.push_back({{mark.name, {}}, mark.serial});
    // A writer waits for this lock while it holds the store's, so `get` under this lock could
    // deadlock. If a write comes in between, the newer value goes out with the older serial; its
    // mark has a higher serial by then and survives a `forget` up to the older one.
    lock.unlock();
    for (Change& change : changes)
        change.message.value = m_store.get(node, change.message.name);
    return changes;
}

void NodeParameterStoreClient::forget(const ElementIdHashedString& node, Serial upTo, Serial after)
{
    const std::lock_guard<std::mutex> lock(m_lock);
    const auto changed = m_changed.find(keyOf(node));
    if (changed == m_changed.end())
        return;
    std::vector<Mark>& marks = changed->second;
    // With marks 3, 5 and 8, `after` 3 and `upTo` 5 remove only 5.
    const auto isInRange = [&](const Mark& mark) { return mark.serial > after && mark.serial <= upTo; };
    marks.erase(std::remove_if(marks.begin(), marks.end(), isInRange), marks.end());
}

std::vector<NodeMessage> NodeParameterStoreClient::take(const ElementIdHashedString& node)
{
    std::vector<NodeMessage> taken;
    Serial last = 0;
    for (Change& change : peek(node)) {
        taken.push_back(std::move(change.message));
        // Serials needn't ascend in the list, hence the maximum. If nothing was changed, `last`
        // stays 0 and `forget` removes nothing, as serials start at 1.
        last = std::max(last, change.serial);
    }
    forget(node, last);
    return taken;
}

void NodeParameterStoreClient::clear()
{
    const std::lock_guard<std::mutex> lock(m_lock);
    // The serials count on, so one read earlier stays below those of later changes.
    m_changed.clear();
}

void NodeParameterStoreClient::markChanged(const NodeParameterStore::Key& node, const std::string& name)
{
    const std::lock_guard<std::mutex> lock(m_lock);
    std::vector<Mark>& marks = m_changed[node];
    // There is one mark per name: after changes of a, b and a again, the list holds a with 3, then
    // b with 2.
    const auto known = std::find_if(marks.begin(), marks.end(), [&](const Mark& mark) { return mark.name == name; });
    if (known == marks.end())
        marks.push_back({name, ++m_lastSerial});
    else
        known->serial = ++m_lastSerial;
}

}

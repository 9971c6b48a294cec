#pragma once

#include "foundation/ElementIdHashedString.h"
#include "foundation/NodeMessage.h"

#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

namespace Kova
{

class NodeFactory;
class NodeParameterStoreClient;

/// The values of all node parameters. Whoever changes one writes it here; before a frame, a graph processor asks
/// its client what has changed and sends that to the nodes. To the processor, "*" as a node's type or name stands for
/// every type or name; to the store it is a text like any other.
class NodeParameterStore
{
public:
    /// A node's type and name. Identifiers compare by their hash, which different nodes may share.
    using Key = std::pair<std::string, std::string>;

    /// The factory tells `getDeclaredValues` which parameters a type has. Without one, that finds none.
    explicit NodeParameterStore(const NodeFactory* factory = nullptr) : m_factory(factory) {}

    void set(const ElementIdHashedString& node, NodeMessage value);
    /// Sets only a parameter that has a value, and tells whether it has. What a node with a subscriber publishes comes
    /// back to it this way. Numbers travel as texts of six digits, so a grade has no more than these from then on.
    bool replace(const ElementIdHashedString& node, const NodeMessage& value);
    /// Empty where the parameter was never set.
    boost::any get(const ElementIdHashedString& node, const std::string& name) const;
    /// In the order in which the names were first set.
    std::vector<NodeMessage> getValues(const ElementIdHashedString& node) const;
    /// The same, but only the parameters that the node's type declares, which are those that a description can set.
    std::vector<NodeMessage> getDeclaredValues(const ElementIdHashedString& node) const;

private:
    friend class NodeParameterStoreClient;

    void addClient(NodeParameterStoreClient& client);
    void removeClient(NodeParameterStoreClient& client);
    void markChanged(const Key& node, const std::string& name);

    const NodeFactory* m_factory;
    mutable std::mutex m_lock; ///< whoever needs both locks this one first, then a client's
    std::map<Key, std::vector<NodeMessage>> m_values;
    std::vector<NodeParameterStoreClient*> m_clients;
};

/// Notes every change of a store for one reader, from its construction on. The store must outlive it.
class NodeParameterStoreClient
{
public:
    /// Changes are numbered in the order in which they are made, from 1.
    using Serial = std::uint64_t;
    struct Change
    {
        NodeMessage message; ///< with the value that the parameter has now
        Serial serial;       ///< of its latest change
    };

    explicit NodeParameterStoreClient(NodeParameterStore& store);
    ~NodeParameterStoreClient();

    Serial lastSerial() const;
    /// The parameters that were changed under exactly this identifier, in the order of their first change. They count
    /// as changed until they are forgotten, so a reader that fails halfway loses none.
    std::vector<Change> peek(const ElementIdHashedString& node) const;
    /// Only the parameters whose latest change came after `after` and not after `upTo`; the others stay changed.
    void forget(const ElementIdHashedString& node, Serial upTo, Serial after = 0);
    /// `peek` and `forget` in one.
    std::vector<NodeMessage> take(const ElementIdHashedString& node);
    /// Forgets all changes.
    void clear();

private:
    friend class NodeParameterStore;

    struct Mark
    {
        std::string name;
        Serial serial;
    };

    void markChanged(const NodeParameterStore::Key& node, const std::string& name);

    NodeParameterStore& m_store;
    mutable std::mutex m_lock;
    std::map<NodeParameterStore::Key, std::vector<Mark>> m_changed;
    Serial m_lastSerial = 0;
};

}

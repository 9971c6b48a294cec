#pragma once

#include "foundation/ElementIdHashedString.h"
#include "foundation/NodeMessage.h"

#include <map>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

namespace Kova
{

class NodeFactory;
class NodeParameterStoreClient;

/// The values of all node parameters. Whoever changes one writes it here; a graph processor takes what has changed
/// since the last frame from its client and sends it to the nodes. A node type or name "*" stands for all of them.
class NodeParameterStore
{
public:
    /// Type and name in full: identifiers of different nodes may have one hash.
    using Key = std::pair<std::string, std::string>;

    /// Without a factory no parameter counts as declared.
    explicit NodeParameterStore(const NodeFactory* factory = nullptr) : m_factory(factory) {}

    void set(const ElementIdHashedString& node, NodeMessage value);
    /// Sets only a parameter that has a value, and tells whether it has. What a node with a subscriber publishes comes
    /// back to it this way. Numbers travel as texts of six digits, so a grade has no more than these from then on.
    bool replace(const ElementIdHashedString& node, const NodeMessage& value);
    /// Empty where the parameter was never set.
    boost::any get(const ElementIdHashedString& node, const std::string& name) const;
    /// In the order in which the names were first set.
    std::vector<NodeMessage> getValues(const ElementIdHashedString& node) const;
    /// Those of them that a description can give to the node's type.
    std::vector<NodeMessage> getDeclaredValues(const ElementIdHashedString& node) const;

private:
    friend class NodeParameterStoreClient;

    void addClient(NodeParameterStoreClient& client);
    void removeClient(NodeParameterStoreClient& client);
    void markChanged(const Key& node, const std::string& name);

    const NodeFactory* m_factory;
    mutable std::mutex m_lock; ///< taken ahead of a client's
    std::map<Key, std::vector<NodeMessage>> m_values;
    std::vector<NodeParameterStoreClient*> m_clients;
};

/// Notes every change of a store for one reader, from its construction on. The store must outlive it.
class NodeParameterStoreClient
{
public:
    explicit NodeParameterStoreClient(NodeParameterStore& store);
    ~NodeParameterStoreClient();

    /// The values changed since the last take, as they are now.
    std::vector<NodeMessage> take(const ElementIdHashedString& node);
    /// Makes values that could not be delivered count as changed again, ahead of newer changes.
    void putBack(const ElementIdHashedString& node, const std::vector<NodeMessage>& values);
    /// Forgets all changes.
    void clear();

private:
    friend class NodeParameterStore;

    void markChanged(const NodeParameterStore::Key& node, const std::string& name);

    NodeParameterStore& m_store;
    std::mutex m_lock;
    std::map<NodeParameterStore::Key, std::vector<std::string>> m_changed;
};

}

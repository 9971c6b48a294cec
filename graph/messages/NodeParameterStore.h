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

/// The values of all node parameters. Whoever changes one writes it here; the graph processor takes what has changed
/// since the last frame and sends it to the nodes. A node type or name "*" stands for all of them.
class NodeParameterStore
{
public:
    void set(const ElementIdHashedString& node, NodeMessage value);
    /// In the order in which the names were first set.
    std::vector<NodeMessage> getValues(const ElementIdHashedString& node) const;

    /// The values changed since the last take, as they are now.
    std::vector<NodeMessage> take(const ElementIdHashedString& node);
    /// Makes values that could not be delivered count as changed again, ahead of newer changes.
    void putBack(const ElementIdHashedString& node, const std::vector<NodeMessage>& values);

private:
    struct Parameters
    {
        std::vector<NodeMessage> values;
        std::vector<std::string> changed;
    };
    /// Type and name in full: identifiers of different nodes may have one hash.
    using Key = std::pair<std::string, std::string>;

    mutable std::mutex m_lock;
    std::map<Key, Parameters> m_nodes;
};

}

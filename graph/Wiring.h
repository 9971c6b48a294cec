#pragma once

#include "graph/Graph.h"
#include "graph/MetaNode.h"

#include <memory>
#include <string>
#include <vector>

namespace Kova
{

class TransitionNode;

/// Makes and remembers the connections between the nodes of a processor. Where the two ends can differ in their kind of
/// data, such as an image and a texture, it puts a TransitionNode between them that converts. Callers see only the Link
/// that they asked for.
class Wiring
{
public:
    struct Link
    {
        MetaNode* parent;
        std::string outPort;
        MetaNode* node;
        std::string inPort;
    };

    /// Transitions are made with the Gpu, which may be null, and the allocator.
    Wiring(Graph& graph, ostra::Gpu* gpu, const Memory::MemAllocator& allocator, const ErrorObject& log);
    ~Wiring();

    /// Where it throws, nothing has changed.
    void connect(const Link& link);
    /// Nothing happens where the two ports exist, but aren't connected.
    void disconnect(const Link& link);
    /// Removes all connections to and from the node.
    void isolate(const MetaNode& node);
    /// Forgets all connections without disconnecting the ports. Only for when all nodes are about to be destroyed.
    void clear();

    /// Null where nothing feeds the port.
    const Link* find(const MetaNode& node, const std::string& inPort) const;
    /// Sends the messages that are meant for all nodes to the transitions, which the processor doesn't know.
    void forwardMessages(const std::vector<NodeMessage>& messages);

private:
    struct Entry
    {
        Link link;
        std::unique_ptr<TransitionNode> transition; ///< null where the ports are connected directly
    };

    std::vector<Entry>::const_iterator entryOf(const MetaNode& node, const std::string& inPort) const;
    std::unique_ptr<TransitionNode> insertTransition(const Link& link);

    Graph& m_graph;
    ostra::Gpu* const m_gpu;
    const Memory::MemAllocator& m_allocator;
    const ErrorObject& m_log;
    std::vector<Entry> m_entries;
};

}

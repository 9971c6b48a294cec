#pragma once

#include "graph/Graph.h"
#include "graph/MetaNode.h"

#include <memory>
#include <string>
#include <vector>

namespace Kova
{

class TransitionNode;

/// The connections between the nodes of a processor as they were asked for. Where the implementations at the two ends
/// may differ in their kind of data, the ports lead through a transition, which nobody else needs to know of.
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
    /// Takes away all that leads to and from the node.
    void isolate(const MetaNode& node);
    /// Leaves the ports as they are: for when all nodes go.
    void clear();

    /// Null where nothing feeds the port.
    const Link* find(const MetaNode& node, const std::string& inPort) const;
    /// Gives the transitions their share of the messages that are for all nodes.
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

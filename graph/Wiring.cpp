#include "graph/Wiring.h"

#include "graph/gpu/TransitionNode.h"

#include <algorithm>

namespace Kova
{
namespace
{

bool needsTransition(const Wiring::Link& link)
{
    for (const Implementation from : link.parent->getImplementationNumbers()) {
        const DataType& delivered = link.parent->getOutPort(link.outPort, from).getDataType();
        for (const Implementation to : link.node->getImplementationNumbers())
            if (link.node->getInPort(link.inPort, to).getDataType() != delivered)
                return true;
    }
    return false;
}

/// A transition must be able to serve every implementation at its ends; it begins with the current ones.
void setTypes(TransitionNode& transition, const Wiring::Link& link)
{
    for (const Implementation number : link.parent->getImplementationNumbers())
        transition.getInPortForType(link.parent->getOutPort(link.outPort, number).getDataType());
    for (const Implementation number : link.node->getImplementationNumbers())
        transition.getOutPortForType(link.node->getInPort(link.inPort, number).getDataType());
    transition.setInType(link.parent->getOutPort(link.outPort).getDataType()).throwIfError();
    transition.setOutType(link.node->getInPort(link.inPort).getDataType()).throwIfError();
}

}

Wiring::Wiring(Graph& graph, ostra::Gpu* gpu, const Memory::MemAllocator& allocator, const ErrorObject& log)
    : m_graph(graph), m_gpu(gpu), m_allocator(allocator), m_log(log)
{}

Wiring::~Wiring() = default;

void Wiring::connect(const Link& link)
{
    if (const auto known = entryOf(*link.node, link.inPort); known != m_entries.end() && known->transition)
        throw ErrorValue("internal error: Found leftover TransitionNode '%s'", known->transition->getId().toString());
    std::unique_ptr<TransitionNode> transition;
    // The graph has the words for ports without a name.
    if (!link.outPort.empty() && !link.inPort.empty() && needsTransition(link))
        transition = insertTransition(link);
    else
        m_graph.connect(*link.parent, link.outPort, *link.node, link.inPort);
    m_entries.push_back({link, std::move(transition)});
}

std::unique_ptr<TransitionNode> Wiring::insertTransition(const Link& link)
{
    m_log.logDebug("connectNode: Inserting transition node in between");
    const ElementIdHashedString& reader = link.node->getId();
    auto transition = std::make_unique<TransitionNode>(NodeArguments{
        {"Transition", reader.first() + "_" + reader.second() + "_" + link.inPort}, {}, m_allocator, m_gpu});
    withContext([&] { setTypes(*transition, link); }, "Error inserting transition");

    const ErrorValue refusal = asResult([&] {
        m_graph.connect(*link.parent, link.outPort, *transition, "in");
        m_graph.connect(*transition, "out", *link.node, link.inPort);
    });
    if (!refusal.isError())
        return transition;
    m_graph.disconnect(*link.parent, link.outPort, *transition, "in");
    m_graph.deleteNode(*transition);
    throw refusal;
}

void Wiring::disconnect(const Link& link)
{
    const auto entry = entryOf(*link.node, link.inPort);
    const bool isKnown =
        entry != m_entries.end() && entry->link.parent == link.parent && entry->link.outPort == link.outPort;
    if (isKnown && entry->transition) {
        m_log.logDebug("disconnectNode: Removing transition node in between");
        m_graph.disconnect(*link.parent, link.outPort, *entry->transition, "in");
        m_graph.disconnect(*entry->transition, "out", *link.node, link.inPort);
    } else {
        m_graph.disconnect(*link.parent, link.outPort, *link.node, link.inPort);
    }
    if (!isKnown)
        return;
    if (entry->transition)
        m_graph.deleteNode(*entry->transition);
    m_entries.erase(entry);
}

void Wiring::isolate(const MetaNode& node)
{
    std::vector<Link> links;
    for (const Entry& entry : m_entries)
        if (entry.link.parent == &node || entry.link.node == &node)
            links.push_back(entry.link);
    for (const Link& link : links)
        disconnect(link);
}

void Wiring::clear()
{
    m_entries.clear();
}

std::vector<Wiring::Entry>::const_iterator Wiring::entryOf(const MetaNode& node, const std::string& inPort) const
{
    return std::find_if(m_entries.begin(), m_entries.end(),
                        [&](const Entry& entry) { return entry.link.node == &node && entry.link.inPort == inPort; });
}

const Wiring::Link* Wiring::find(const MetaNode& node, const std::string& inPort) const
{
    const auto entry = entryOf(node, inPort);
    return entry == m_entries.end() ? nullptr : &entry->link;
}

void Wiring::forwardMessages(const std::vector<NodeMessage>& messages)
{
    for (const NodeMessage& message : messages)
        for (const Entry& entry : m_entries)
            if (entry.transition)
                m_graph.sendMsg(*entry.transition, message);
}

}

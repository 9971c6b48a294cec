/*
 * Drives a single CpuNode by hand. The node's "in" port is connected to a port that the runner
 * owns; run() puts the image there and calls process() directly. Parameters and metadata that a
 * run should see have to be set before it, and the node lives on from one run to the next.
 */
#pragma once

#include "graph/node/CpuNode.h"

#include <vector>

namespace Kova::test
{

/// Runs the node of one operation without a graph around it.
template <class Operation>
class OperationRunner
{
public:
    explicit OperationRunner(int threads = 1, Operation operation = {}, Capabilities capabilities = {})
        : m_source(ElementIdHashedString("Source", "source")), m_sourcePort(m_source, "out"),
          m_node(ElementIdHashedString("Tested", "node"), {}, Memory::ManagedMemAllocator(), capabilities,
                 std::move(operation))
    {
        // One fewer than asked for, which leaves a place for the calling thread: 7 gives a pool of
        // six, 1 an empty one.
        m_pool.setNumThreads(threads - 1);
        if (capabilities.supportsThreading)
            m_node.setThreadPool(&m_pool);
        send("maxCpuThreads", threads);
        m_node.getInPort("in").setConnection(&m_sourcePort);
    }

    MessageResult send(const std::string& name, boost::any value)
    {
        return m_node.receiveMsg({name, std::move(value)});
    }
    /// Others read the input too, so it must stay as it is.
    void shareInput() { m_node.getInPort("in").copyRequired = true; }
    MetaDataMap& metaData() { return m_sourcePort.getMetaData(); }
    CpuNode<Operation>& node() { return m_node; }

    // The result is the node's own output image, not a copy, so a later run may change it.
    Tobrik::img<typename Operation::Sample>& run(const Image& input)
    {
        m_sourcePort.image = input;
        // Unchecked cast: the "out" port has to carry images of the operation's Sample type.
        auto& port = static_cast<NodePortOutImage<typename Operation::Sample>&>(m_node.getOutPort("out"));
        m_node.process(port, {});
        return port.image;
    }

private:
    // Is there only because a port needs a node to belong to; the runner connects m_sourcePort
    // itself and never asks this node for it.
    class Source : public Node
    {
    public:
        using Node::Node;
        std::vector<InternalEdge> getInternalEdges() override { return {}; }
        std::vector<NodePortOut*> getOutPorts() override { return {}; }
        NodePortIn& getInPort(const std::string&) override { throw ErrorValue("no port"); }
        NodePortOut& getOutPort(const std::string&) override { throw ErrorValue("no port"); }
        void markOutputsDirty() override {}
        void reparentPorts(Node&) override {}
    };

    // The order matters: the node holds pointers to the pool and the source port, so it is
    // declared last and destroyed first.
    ThreadPool m_pool;
    Source m_source;
    NodePortOutImg m_sourcePort;
    CpuNode<Operation> m_node;
};

}

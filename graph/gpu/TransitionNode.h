#pragma once

#include "graph/gpu/GpuPorts.h"
#include "graph/node/NodeInterface.h"

#include <map>
#include <memory>

namespace Kova
{

/// Sits between two nodes whose ports may carry different kinds of data, and uploads, reads back or shares. It has an
/// in port "in" and an out port "out" for each kind that it was asked for; one of each is active.
class TransitionNode : public Node
{
public:
    explicit TransitionNode(const NodeArguments& arguments);

    NodeKind getNodeKind() const override { return NodeKind::Transition; }
    bool usesGpu() const override { return true; }
    std::vector<InternalEdge> getInternalEdges() override;
    std::vector<NodePortOut*> getOutPorts() override;
    NodePortIn& getInPort(const std::string& name) override;
    NodePortOut& getOutPort(const std::string& name) override;
    void markOutputsDirty() override;
    void reparentPorts(Node& /*owner*/) override {}
    void process(NodePortOut& port, const FrameInfo& frame) override;
    /// A transition gets only the messages that are sent to all nodes, so it accepts and ignores those it doesn't know.
    MessageResult receiveMsg(const NodeMessage& message) override;

    /// The port for a kind, made at first use but not active yet. They throw for kinds that have no transition.
    NodePortIn& getInPortForType(const DataType& type);
    NodePortOut& getOutPortForType(const DataType& type);
    /// These make the port for a kind the active one; the caller moves the connections.
    ErrorValue setInType(const DataType& type);
    ErrorValue setOutType(const DataType& type);

private:
    void updatePolicy();
    void convert(DataType::Kind from, DataType::Kind to);
    void upload(const Image& image);
    template <class Sample>
    void readBack(const ostra::Texture& texture, Tobrik::img<Sample>& image);
    void readBack(const CudaImage& source, Image& image);
    void createTexture(int planes, int rows, int cols);
    void registerForCuda(const ostra::Texture& texture);
    std::optional<CudaLayout> requestedLayout() const;
    template <class Port>
    Port& activeOutPort() const
    {
        return static_cast<Port&>(*m_out);
    }

    ostra::Gpu* const m_gpu;
    const Tobrik::Alignment m_alignment;
    const std::unique_ptr<Memory::MemAllocator> m_allocator;
    std::map<DataType::Kind, std::unique_ptr<NodePortIn>> m_inPorts;
    std::map<DataType::Kind, std::unique_ptr<NodePortOut>> m_outPorts;
    NodePortIn* m_in = nullptr;
    NodePortOut* m_out = nullptr;
    /// Uploads go into this texture. The out port's can't take them: it may be shared with another node's result.
    ostra::Texture m_texture;
    int m_registeredStorageId = 0;
};

}

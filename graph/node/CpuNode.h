#pragma once

#include "graph/node/ImageOperation.h"
#include "graph/node/NodeImgProc.h"

namespace Kova
{

struct Capabilities
{
    bool canBeDisabled = true;
    bool supportsThreading = true;
    bool supportsProxyMode = false;
};

/// The CPU node of a type: Operation is a BasicImageOperation with a `static const ParameterTable<Operation>&
/// parameters()`. All image nodes take messages and process frames as this one does.
template <class Operation>
class CpuNode : public NodeImgProcMonadic
{
public:
    using Sample = typename Operation::Sample;

    CpuNode(ElementIdHashedString id, const Tobrik::Alignment& alignment, const Memory::MemAllocator& allocator,
            Capabilities capabilities = {}, Operation operation = {})
        : NodeImgProcMonadic(std::move(id), alignment, allocator, capabilities.canBeDisabled),
          m_operation(std::move(operation))
    {
        inPort.setDataAccessPolicy(m_operation.accessPolicy());
        if (Operation::inPorts().size() == 2) {
            inPort.rename("in0");
            m_secondInput = &addInPort("in1");
            m_secondInput->setDataAccessPolicy(DataAccessPolicy::ReadOnly);
        }
        if constexpr (!isPlainImage)
            m_result = std::make_unique<NodePortOutImage<Sample>>(*this, "out");
    }

    MessageResult receiveMsg(const NodeMessage& message) override
    {
        MessageResult result = Operation::parameters().receiveMsg(m_operation, *this, message);
        if (result.returnType == MsgReturnType::MsgUnknown)
            return NodeImgProcMonadic::receiveMsg(message);
        if (result.stateChanged)
            markOutputsDirty();
        return result;
    }

    ErrorValue executeAction(const NodeMessage& action) override
    {
        return handleAction(getId().toString(), action, [&] {
            Node::executeAction(action).throwIfError();
            m_operation.executeAction(action);
        });
    }

    void process(NodePortOut& port, const FrameInfo& info) override
    {
        withContext(
            [&] {
                if (isDisabled())
                    return processIfDisabled();
                Node::process(port, info);
                processFrame(info);
            },
            "Processing failed in node %s", getId().toString());
    }

    // A disabled node hands on its 16-bit input, so a type with another kind of output changes its port.
    NodePortOut& getOutPort(const std::string& name) override
    {
        return m_result && !isDisabled() && name == m_result->name() ? *m_result : NodeImgProcMonadic::getOutPort(name);
    }
    std::vector<NodePortOut*> getOutPorts() override { return {&getOutPort(outPort.name())}; }
    void markOutputsDirty() override
    {
        NodeImgProcMonadic::markOutputsDirty();
        if (m_result)
            m_result->dirty = true;
    }
    void reparentPorts(Node& owner) override
    {
        NodeImgProcMonadic::reparentPorts(owner);
        if (m_result)
            m_result->setOwner(owner);
    }

    Operation& operation() { return m_operation; }

private:
    static constexpr bool isPlainImage = std::is_same_v<Sample, std::uint16_t>;

    DataAccessPolicy getDataAccessPolicy() const override { return m_operation.accessPolicy(); }

    NodePortOutImage<Sample>& resultPort()
    {
        if constexpr (isPlainImage)
            return outPort;
        else
            return *m_result;
    }

    void processFrame(const FrameInfo& info)
    {
        const Image whole = inPort.getImage();
        if (whole.planeCount() < m_operation.minimumPlanes())
            throw ErrorValue("Minimum %d color channels required (input image has only %d)",
                             m_operation.minimumPlanes(), whole.planeCount());
        const ImageShape shape = shapeOf(whole);
        Frame frame{*this, parallel(), alignment(), allocator(), info, inPort.getMetaData(), m_secondInput};
        m_operation.prepare(frame, shape);

        const Tobrik::AOI area = m_operation.area(shape);
        const bool isWhole = area == shape.whole();
        const Image input = isWhole ? whole : area.dx < 1 || area.dy < 1 ? Image() : Image(whole, area);
        NodePortOutImage<Sample>& port = resultPort();
        compute(input, port.image, frame);
        port.getMetaData() = std::move(frame.metaData);
        port.dirty = false;
    }

    bool canShareMemory(const Image& input, const ImageShape& shape) const
    {
        const DataAccessPolicy policy = m_operation.accessPolicy();
        if (policy == DataAccessPolicy::Propagate)
            return true;
        return policy == DataAccessPolicy::InPlace && !inPort.copyRequired && shape.planes == input.planeCount() &&
               shape.rows == input.rows() && shape.cols == input.cols();
    }

    void compute(const Image& input, Tobrik::img<Sample>& output, Frame& frame) const
    {
        const ImageShape shape = m_operation.outputShape(shapeOf(input));
        const bool isIdentity = m_operation.isIdentity();
        if constexpr (isPlainImage) {
            if (canShareMemory(input, shape)) {
                output.map(input);
                if (!isIdentity)
                    m_operation.compute(input, output, frame);
                return;
            }
        }
        output.adjust(shape.planes, shape.rows, shape.cols, alignment(), allocator());
        if (!isIdentity)
            m_operation.compute(input, output, frame);
        if constexpr (isPlainImage) {
            const bool hasSameSize = input.rows() == output.rows() && input.cols() == output.cols();
            const int planes = hasSameSize ? std::min(input.planeCount(), output.planeCount()) : 0;
            for (int plane = isIdentity ? 0 : m_operation.computedPlanes(); plane < planes; ++plane)
                matcopy(output.plane(plane), input.plane(plane));
        }
    }

    Operation m_operation;
    NodePortInImg* m_secondInput = nullptr;
    std::unique_ptr<NodePortOutImage<Sample>> m_result;
};

}

#pragma once

#include "graph/node/NodeImgProc.h"
#include "graph/node/ParameterTable.h"

namespace Kova
{

/// Which of the common parameters a node type declares: "disable"; "maxCpuThreads" and "setThreadingModel";
/// "setProxyMode".
struct Capabilities
{
    bool canBeDisabled = true;
    bool supportsThreading = true;
    bool supportsProxyMode = false;
};
/// For a type that always works on the calling thread.
constexpr Capabilities withoutThreading{true, false, false};

/// The part of CpuNode that depends only on the type of the output samples: ports, and the memory of the output.
template <class Sample>
class BasicCpuNode : public NodeImgProcMonadic
{
public:
    /// A disabled node hands on its 16-bit input. So a type with half output shows a 16-bit port while it is disabled.
    std::vector<NodePortOut*> getOutPorts() override;

protected:
    BasicCpuNode(ElementIdHashedString id, const Tobrik::Alignment& alignment, const Memory::MemAllocator& allocator,
                 bool canBeDisabled, bool hasSecondInput, std::unique_ptr<BasicImageOperation<Sample>> operation);

    NodePortInImg& inPort;
    NodePortOutImg& outPort;

private:
    static constexpr bool isPlainImage = std::is_same_v<Sample, std::uint16_t>;

    DataAccessPolicy getDataAccessPolicy() const override { return imageOperation().accessPolicy(); }
    ImageShape inputShape() override { return shapeOf(inPort.getImage()); }
    NodePortOut& shareInput() override;
    NodePortOut& computeOutput(Frame& frame, const ImageShape& shape) override;
    ErrorValue frameError(ErrorValue cause) const override;

    const BasicImageOperation<Sample>& imageOperation() const
    {
        return static_cast<const BasicImageOperation<Sample>&>(nodeOperation());
    }
    bool canShareMemory(const Image& input, const ImageShape& shape) const;
    void compute(const Image& input, Tobrik::img<Sample>& output, Frame& frame) const;

    NodePortOutImage<Sample>* m_resultPort = nullptr;
};
extern template class BasicCpuNode<std::uint16_t>;
extern template class BasicCpuNode<half>;

/// The CPU node of a type: Operation is a BasicImageOperation with a `static const ParameterTable<Operation>&
/// parameters()`.
template <class Operation>
class CpuNode : public BasicCpuNode<typename Operation::Sample>
{
public:
    using Sample = typename Operation::Sample;

    CpuNode(ElementIdHashedString id, const Tobrik::Alignment& alignment, const Memory::MemAllocator& allocator,
            Capabilities capabilities = {}, Operation operation = {})
        : BasicCpuNode<Sample>(std::move(id), alignment, allocator, capabilities.canBeDisabled,
                               Operation::inPorts().size() == 2, std::make_unique<Operation>(std::move(operation)))
    {}

    Operation& operation() { return static_cast<Operation&>(this->nodeOperation()); }

private:
    MessageResult receiveParameter(const NodeMessage& message) override
    {
        return Operation::parameters().receiveMsg(operation(), *this, message);
    }
};

}

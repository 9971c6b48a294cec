#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/NodeInterface.h"

namespace Kova
{

class NodePortInTexture;
class NodePortOutTexture;
class PassRenderer;

/// What all OpenGL nodes share: a texture comes in, and goes out after the passes of the operation.
class NodeGpuProc : public NodeImgProcMonadic
{
public:
    ~NodeGpuProc() override;

    bool usesGpu() const override { return true; }
    void setContextThread(GpuContext* thread) override { m_contextThread = thread; }
    GpuContext* contextThread() const { return m_contextThread; }
    ostra::Gpu* gpu() const { return m_gpu; }

protected:
    NodeGpuProc(const NodeArguments& arguments, bool canBeDisabled, std::unique_ptr<NodeOperation> operation);

private:
    virtual GpuPasses passes(Frame& frame, const ImageShape& input) = 0;

    DataAccessPolicy getDataAccessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    ImageShape inputShape() override;
    NodePortOut& shareInput() override;
    NodePortOut& computeOutput(Frame& frame, const ImageShape& input) override;
    ErrorValue frameError(ErrorValue cause) const override;

    ostra::Gpu* const m_gpu;
    GpuContext* m_contextThread = nullptr;
    NodePortInTexture& m_inPort;
    NodePortOutTexture& m_outPort;
    std::vector<PassRenderer> m_renderers; ///< one for each pass
};

/// The OpenGL node of a type. Beside what its CpuNode needs, Operation has `GpuPasses gpuPasses(Frame&, const
/// ImageShape& input)`, which is asked after `minimumPlanes` and `prepare`, with the same arguments.
///
/// Where the rules on the GPU differ, Operation is derived from the Twin that the CpuNode has, and overrides them. If
/// it has a parameter table of its own, the twin's gets the messages that this one lacks.
template <class Operation, class Twin = Operation>
class GpuNode : public NodeGpuProc
{
public:
    explicit GpuNode(const NodeArguments& arguments, Capabilities capabilities = {}, Operation operation = {})
        : NodeGpuProc(arguments, capabilities.canBeDisabled, std::make_unique<Operation>(std::move(operation)))
    {}

    Operation& operation() { return static_cast<Operation&>(nodeOperation()); }

private:
    MessageResult receiveParameter(const NodeMessage& message) override
    {
        MessageResult result = Operation::parameters().receiveMsg(operation(), *this, message);
        if constexpr (!std::is_same_v<decltype(Operation::parameters()), decltype(Twin::parameters())>)
            if (result.returnType == MsgReturnType::MsgUnknown)
                return Twin::parameters().receiveMsg(operation(), *this, message);
        return result;
    }
    GpuPasses passes(Frame& frame, const ImageShape& input) override { return operation().gpuPasses(frame, input); }
};

/// Like `imageNodeType`, for a type that also has a GpuNode.
template <class Operation, class GpuOperation = Operation, class... Arguments>
NodeInterface twinNodeType(std::string typeName, NodeInterface::Version version, Capabilities capabilities = {},
                           Arguments... arguments)
{
    NodeInterface type = imageNodeType<Operation>(std::move(typeName), version, capabilities, arguments...);
    type.createGpuNode = [capabilities, arguments...](const NodeArguments& node) {
        return std::make_unique<GpuNode<GpuOperation, Operation>>(node, capabilities, GpuOperation(arguments...));
    };
    return type;
}

}

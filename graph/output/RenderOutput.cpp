#include "graph/output/RenderOutput.h"

#include "graph/gpu/GpuPorts.h"
#include "graph/node/Node.h"

namespace Kova
{
namespace
{

template <class Sample>
Tobrik::img<Sample> copyOf(const NodePortOut& port)
{
    Tobrik::img<Sample> copy;
    copy.duplicate(static_cast<const NodePortOutImage<Sample>&>(port).image, {}, Memory::ManagedMemAllocator());
    return copy;
}

std::optional<RenderOutput::Value> valueOf(const NodePortOut& port)
{
    const auto held = [&](auto type) { return static_cast<const NodePortOutValue<decltype(type)>&>(port).value; };
    const DataType& type = port.getDataType();
    if (type == DataType::Image16)
        return copyOf<std::uint16_t>(port);
    if (type == DataType::HalfImage)
        return copyOf<half>(port);
    if (type == DataType::Texture)
        return static_cast<const NodePortOutTexture&>(port).handle;
    if (type == DataType::CudaImage)
        return static_cast<const NodePortOutCudaImage&>(port).handle;
    if (type == DataType::Boolean)
        return held(bool());
    if (type == DataType::Double)
        return held(double());
    if (type == DataType::Doubles)
        return held(std::vector<double>());
    if (type == DataType::DoublePairs)
        return held(std::vector<std::pair<double, double>>());
    if (type == DataType::Table)
        return held(VariantValueTableData());
    if (type == DataType::Cuda)
        throw ErrorValue("CUDA render output not yet implemented");
    return std::nullopt;
}

}

std::optional<RenderOutput> RenderOutput::create(NodePortOut& port)
{
    std::optional<Value> value = valueOf(port);
    if (!value)
        return std::nullopt;
    return RenderOutput{port.owner().getId(), port.name(), port.getDataType(), port.getMetaData(), std::move(*value)};
}

const RenderOutput* RenderOutputSet::find(const ElementIdHashedString& nodeId, const std::string& portName) const
{
    for (const RenderOutput& output : outputs)
        if (output.nodeId == nodeId && output.portName == portName)
            return &output;
    return nullptr;
}

}

#pragma once

#include "graph/gpu/CudaImage.h"
#include "graph/node/NodePort.h"
#include "ostra/Texture.h"

#include <optional>

namespace Kova
{

/// An out port that holds a handle on GPU memory. The graph never frees that: it stays until it is replaced.
template <class Handle, DataType::Kind kind>
class NodePortOutGpu : public NodePortOut
{
public:
    NodePortOutGpu(Node& owner, ostra::Gpu* gpu, std::string name)
        : NodePortOut(owner, std::move(name), kind), handle(gpu)
    {}
    bool freeData() override { return false; }

    Handle handle;
};
using NodePortOutCuda = NodePortOutGpu<ostra::CudaMemory, DataType::Cuda>;
using NodePortOutCudaImage = NodePortOutGpu<CudaImage, DataType::CudaImage>;

class NodePortOutTexture : public NodePortOutGpu<ostra::Texture, DataType::Texture>
{
public:
    using NodePortOutGpu::NodePortOutGpu;

    ostra::Texture& getTexture() { return handle; }
    /// The port refers to that texture from now on, without a copy, and is no longer dirty.
    void setTexture(const ostra::Texture& texture)
    {
        handle = texture;
        dirty = false;
    }
};

class NodePortInTexture : public NodePortIn
{
public:
    NodePortInTexture(Node& owner, std::string name) : NodePortIn(owner, std::move(name), DataType::Texture) {}
    /// The connected port's texture. Throws while not connected.
    ostra::Texture& getTexture() { return static_cast<NodePortOutTexture&>(source()).getTexture(); }
};

class NodePortInCuda : public NodePortIn
{
public:
    NodePortInCuda(Node& owner, std::string name) : NodePortIn(owner, std::move(name), DataType::Cuda) {}
};

class NodePortInCudaImage : public NodePortIn
{
public:
    NodePortInCudaImage(Node& owner, std::string name) : NodePortIn(owner, std::move(name), DataType::CudaImage) {}
    /// The connected port's image. Throws while not connected.
    CudaImage& getCudaImage() { return static_cast<NodePortOutCudaImage&>(source()).handle; }

    std::optional<CudaLayout> requestedLayout; ///< in which a TransitionNode that feeds this port is to deliver
};

}

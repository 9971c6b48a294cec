#pragma once

#include "graph/node/NodeImgProcRoot.h"
#include "graph/node/NodePluginInterface.h"
#include "graph/node/ParameterTable.h"

namespace Kova
{

/// Brings an image from the caller's memory into the graph, without a copy. Later nodes may write into that memory: the
/// caller leaves it alone until the frame is done, and fills it anew before the next one.
class ImageInputCpuNode : public NodeImgProcRoot
{
public:
    using NodeImgProcRoot::NodeImgProcRoot;

    static const ParameterTable<ImageInputCpuNode>& parameters();

    void process(NodePortOut& port, const FrameInfo& frame) override;

private:
    MessageResult receiveParameter(const NodeMessage& message) override;
    void mapSamples(NodePortOut& port, const FrameInfo& frame);

    std::uint16_t* m_samples = nullptr;
    int m_width = 0;
    int m_height = 0;
    int m_colorPlanes = 1; ///< 1 or 3; the planes follow each other in memory
};

class ImageInputPlugin : public NodePluginInterface
{
public:
    ImageInputPlugin();
};

}

#pragma once

#include "graph/node/NodeImgProc.h"
#include "graph/node/NodeMessageDefinition.h"
#include "io/sequence/RootNode.h"

namespace Kova
{

/// Base of the nodes that bring images into the graph: no in port, one out port.
class NodeImgProcRoot : public NodeImgProcKadic, public RootNode
{
public:
    NodeImgProcRoot(ElementIdHashedString id, const Tobrik::Alignment& alignment,
                    const Memory::MemAllocator& allocator);

    /// For the types that want to list it among their parameters.
    static NodeMessageDefinition sourceModeDefinition();

    NodeKind getNodeKind() const override { return NodeKind::Root; }
    NodePortIn& getInPort(const std::string& name) override;
    /// "mode" is the input mode.
    MessageResult receiveMsg(const NodeMessage& message) override;
    /// Begins a frame: its metadata tells which input it comes from, and nothing else.
    void process(NodePortOut& port, const FrameInfo& frame) override;

protected:
    NodePortOutImg& outPort;
};

}

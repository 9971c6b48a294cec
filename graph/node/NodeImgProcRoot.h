#pragma once

#include "graph/node/NodeImgProc.h"
#include "graph/node/NodeMessageDefinition.h"
#include "graph/node/RootNode.h"

namespace Kova
{

/// Base of the nodes that bring images into the graph: no in port, one out port.
class NodeImgProcRoot : public NodeImgProcKadic, public RootNode
{
public:
    NodeImgProcRoot(ElementIdHashedString id, const Tobrik::Alignment& alignment,
                    const Memory::MemAllocator& allocator);

    /// The declaration of the parameter "sourceMode", for types that have it. This class doesn't handle that message.
    static NodeMessageDefinition sourceModeDefinition();

    NodeKind getNodeKind() const override { return NodeKind::Root; }
    NodePortIn& getInPort(const std::string& name) override;
    /// Also takes "mode", which sets the InputMode.
    MessageResult receiveMsg(const NodeMessage& message) override;
    /// Clears the output's metadata and notes in it which input the frame comes from. Derived types call it before they
    /// fill the port.
    void process(NodePortOut& port, const FrameInfo& frame) override;

protected:
    NodePortOutImg& outPort;
};

}

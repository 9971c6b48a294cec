/*
 * Handles what nodes without input share: it takes the input mode by message, and before each
 * frame it labels out ports with the input that feeds them. A derived type's own processing has to
 * come after the one here, because this step empties the output's metadata before writing new
 * entries.
 */
#include "graph/node/NodeImgProcRoot.h"

#include "foundation/metadata/ImageMetaData.h"
#include "io/sequence/input/InputManager.h"

namespace Kova
{

NodeImgProcRoot::NodeImgProcRoot(ElementIdHashedString id, const Tobrik::Alignment& alignment,
                                 const Memory::MemAllocator& allocator)
    : NodeImgProcKadic(std::move(id), alignment, allocator), outPort(addOutPort<NodePortOutImg>("out"))
{}

NodeMessageDefinition NodeImgProcRoot::sourceModeDefinition()
{
    return {"sourceMode", "sourceMode", ValueType::String, "Node", 1, {}, {}};
}

NodePortIn& NodeImgProcRoot::getInPort(const std::string& /*name*/)
{
    throw ErrorValue("root nodes do not have input ports");
}

MessageResult NodeImgProcRoot::receiveMsg(const NodeMessage& message)
{
    if (message.name != "mode")
        return NodeImgProcKadic::receiveMsg(message);
    // The cast wants exactly a std::string; a message that holds a char pointer makes it throw
    // boost::bad_any_cast.
    return handleMessage(getId().toString(), message,
                         [&] { return parseInputMode(boost::any_cast<const std::string&>(message.value)); });
}

void NodeImgProcRoot::process(NodePortOut& port, const FrameInfo& frame)
{
    Node::process(port, frame);
    // Comes before the test for a manager, so that a frame without one doesn't keep the entry of
    // the frame before.
    outPort.getMetaData().clear();
    if (!inputManager())
        return;
    for (const std::string& input : inputManager()->getInputParameters(getId())) {
        NodePortOut& fed = getOutPort(inputManager()->getInputParameter(getId(), input));
        fed.getMetaData().set(imageMetaDataEntry,
                              std::make_shared<ImageMetaData>(getId().first(), getId().second(), fed.name(), input));
    }
}

}

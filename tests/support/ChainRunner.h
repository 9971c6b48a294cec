#pragma once

#include "graph/node/NodeImgProcRoot.h"
#include "ostra/ImageCopies.h"
#include "support/GraphRunner.h"

#include <epoxy/gl.h>

namespace Kova::test
{

/// An image of any number of planes, with metadata.
struct SourceFrame
{
    Image image;
    MetaDataMap metaData;
};

/// Hands out a copy of its frame whenever it is asked, so that nodes may work in place.
class SourceNode : public NodeImgProcRoot
{
public:
    using NodeImgProcRoot::NodeImgProcRoot;

    static NodeInterface type()
    {
        NodeInterface type;
        type.typeName = "Source";
        type.inPorts.clear();
        type.createCpuNode = [](const NodeArguments& node) {
            return std::make_unique<SourceNode>(node.id, node.alignment, node.allocator);
        };
        return type;
    }

    void process(NodePortOut& /*port*/, const FrameInfo& /*frame*/) override
    {
        outPort.image.duplicate(m_frame.image, alignment(), allocator());
        outPort.getMetaData() = m_frame.metaData;
        outPort.dirty = false;
    }

private:
    MessageResult receiveParameter(const NodeMessage& message) override
    {
        if (message.name != "frame")
            return {MsgReturnType::MsgUnknown, {}};
        m_frame = boost::any_cast<SourceFrame>(message.value);
        return {MsgReturnType::MsgHandled, {}, true};
    }

    SourceFrame m_frame;
};

/// Of a texture all planes, the fourth too.
template <class Sample = std::uint16_t>
Tobrik::img<Sample> pictureOf(const RenderOutput& output)
{
    if (output.dataType != DataType::Texture)
        return std::get<Tobrik::img<Sample>>(output.value);
    const auto& texture = std::get<ostra::Texture>(output.value);
    Tobrik::img<Sample> image(texture.planes(), texture.height(), texture.width(), {}, Memory::StandardMemAllocator());
    ostra::textureToImage(texture, image).throwIfError();
    return image;
}

/// A described graph: the node "source", and behind it nodes of the given types, named "0", "1" and so on. The last is
/// the render target.
class ChainRunner : public GraphRunner
{
public:
    /// Without a Gpu all nodes run on the CPU; with one, those that can start on the GPU.
    ChainRunner(std::vector<std::string> chain, ostra::Gpu* gpu, std::vector<NodeInterface> types = {},
                bool isStrict = true)
        : GraphRunner(withSource(std::move(types)), gpu, isStrict), m_chain(std::move(chain))
    {
        std::string text = "<ipgraph version='1.0'><node id='source' type='Source'/>";
        std::string parent = "source";
        for (std::size_t i = 0; i < m_chain.size(); parent = std::to_string(i++))
            text += formatString("<node id='%d' type='%s'><connection parent='%s'/></node>", i, m_chain[i], parent);
        engine.setXmlData(text + "</ipgraph>").throwIfError();
        engine.setRenderTarget({parent}).throwIfError();
    }

    using GraphRunner::set;
    void set(std::size_t node, const NodeMessage& parameter)
    {
        set(m_chain.at(node), std::to_string(node), parameter.name, parameter.value);
    }
    void setFrame(const Image& image, const MetaDataMap& metaData = {})
    {
        set("Source", "source", "frame", SourceFrame{image, metaData});
    }

    const RenderOutput& output() const { return last.outputs.at(0); }
    bool hasDrawn() const { return output().dataType == DataType::Texture; }
    template <class Sample = std::uint16_t>
    Tobrik::img<Sample> picture() const
    {
        return pictureOf<Sample>(output());
    }

private:
    static std::vector<NodeInterface> withSource(std::vector<NodeInterface> types)
    {
        types.push_back(SourceNode::type());
        return types;
    }

    std::vector<std::string> m_chain;
};

/// Counts, for as long as it lives, the calls that go through one of the loader's function pointers. The function must
/// have been called before, or the loader takes the pointer back at the first call.
template <auto& pointer, class Function = std::decay_t<decltype(pointer)>>
class CallCounter;

template <auto& pointer, class... Arguments>
class CallCounter<pointer, void (*)(Arguments...)>
{
public:
    CallCounter()
    {
        calls = 0;
        s_original = std::exchange(pointer, [](Arguments... arguments) {
            ++calls;
            s_original(arguments...);
        });
    }
    ~CallCounter() { pointer = s_original; }

    static inline int calls = 0;

private:
    static inline void (*s_original)(Arguments...) = nullptr;
};

/// What a frame makes on the GPU that it could have kept from the last one.
struct GpuExpenses
{
    CallCounter<epoxy_glGenTextures> textures;
    CallCounter<epoxy_glLinkProgram> programs;
    CallCounter<epoxy_glTexImage2D> uploads; ///< also the first filling of a new texture; not those of transitions

    std::vector<int> counts() const { return {textures.calls, programs.calls, uploads.calls}; }
};

}

/*
 * Hands 16-bit samples in the caller's memory to the graph as an image of one or three planes.
 * Messages set address, size and plane count through the parameter table; process() checks them
 * together and lays matrices over the memory without copying. The plugin at the end offers the
 * node under a type name, with the same table as its list of parameters.
 */
#include "graph/ImageInput.h"

namespace Kova
{

const ParameterTable<ImageInputCpuNode>& ImageInputCpuNode::parameters()
{
    using Self = ImageInputCpuNode;
    static const ParameterTable<Self> table{
        {"InputImage", "setInputImage",
         [](Self& s, const boost::any& value) {
             // The same address again means new samples.
             auto* samples = boost::any_cast<std::uint16_t*>(value);
             // Null leaves the earlier address in place and is reported as false.
             s.m_samples = samples ? samples : s.m_samples;
             return samples != nullptr;
         }},
        {"Width", "setWidth", [](Self& s) -> int& { return s.m_width; }},
        {"Height", "setHeight", [](Self& s) -> int& { return s.m_height; }},
        {"ColorPlanes", "setColorPlanes", [](Self& s) -> int& { return s.m_colorPlanes; }},
    };
    return table;
}

MessageResult ImageInputCpuNode::receiveParameter(const NodeMessage& message)
{
    return parameters().receiveMsg(*this, *this, message);
}

void ImageInputCpuNode::process(NodePortOut& port, const FrameInfo& frame)
{
    const ErrorValue result = asResult([&] { mapSamples(port, frame); });
    if (result.isError())
        throw ErrorValue(result).addContext("Processing failed in node %s: %s", getId().toString(), result.message());
}

void ImageInputCpuNode::mapSamples(NodePortOut& port, const FrameInfo& frame)
{
    if (m_width < 1 || m_height < 1 || !m_samples)
        throw ErrorValue("ImageInputCpuNode not parameterised correctly! At least one parameter is zero.");
    if (m_colorPlanes != 1 && m_colorPlanes != 3)
        throw ErrorValue("ImageInputCpuNode not parameterised correctly! Incorrect Number of color planes.");
    NodeImgProcRoot::process(port, frame);

    // Both factors are widened first, as the product of two large int values could overflow.
    const std::size_t samples = static_cast<std::size_t>(m_width) * static_cast<std::size_t>(m_height);
    std::array<Tobrik::matrix<std::uint16_t>, 3> planes;
    // With 4 x 2 pixels and 3 planes, `samples` is 8: the planes start at samples 0, 8 and 16 and
    // take 16 bytes each.
    for (int plane = 0; plane < m_colorPlanes; ++plane)
        planes[static_cast<std::size_t>(plane)].map(
            m_height, m_width,
            {m_samples + static_cast<std::size_t>(plane) * samples, samples * sizeof(std::uint16_t)});
    outPort.image.map(planes.data(), m_colorPlanes);
    // Comes last, so that a failure above leaves the port stale.
    outPort.dirty = false;
}

ImageInputPlugin::ImageInputPlugin()
    : NodePluginInterface("Image file data", FeatureLevel::withDisabling, [] {
          NodeInterface type;
          type.typeName = "ImageInput";
          type.version = {1, 0, 0, 1};
          type.parameters = ImageInputCpuNode::parameters().definitions();
          // The samples come by message, not from another node.
          type.inPorts.clear();
          type.createCpuNode = [](const NodeArguments& node) {
              return std::make_unique<ImageInputCpuNode>(node.id, node.alignment, node.allocator);
          };
          return std::vector<NodeInterface>{type};
      }())
{
    declareValue("sampleFlag", false);
}

}

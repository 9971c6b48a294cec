/*
 * Converts the data of one node for the next between CPU images, OpenGL textures and CUDA images.
 * setInType and setOutType choose the active ports, and process then passes their kinds to
 * convert, which picks one way for the pair. Equal kinds hand the input on, while the others go
 * through upload, readBack or the CUDA copies. Ports are made on demand and kept in maps, so the
 * raw pointers to the active ones stay valid when the type changes. Both types must be set before
 * process can succeed.
 */
#include "graph/gpu/TransitionNode.h"

#include "foundation/HighPerfTimer.h"
#include "ostra/ImageCopies.h"

namespace Kova
{
namespace
{

/// The time of one copy, for the log.
struct Throughput
{
    double milliseconds;
    double megabytesPerSecond;
};

template <class Copy>
Throughput timed(std::size_t bytes, const Copy& copy)
{
    HighPerfTimer timer;
    timer.start();
    copy();
    const double milliseconds = timer.lapMilliseconds();
    // 1048576 bytes count as one megabyte: 8388608 bytes in 4 ms are 8 MB, or 2000 MB per second.
    return {milliseconds, static_cast<double>(bytes) / 1048576.0 / milliseconds * 1000.0};
}

void logCopy(const Node& node, const char* format, const ostra::Texture& texture, const Throughput& speed)
{
    node.logDebug(format, texture.name(), texture.width(), texture.height(), texture.planes(), speed.milliseconds,
                  speed.megabytesPerSecond);
}

// HalfImage has no in port, so half images can be a result of a transition but not its source.
std::unique_ptr<NodePortIn> makeInPort(Node& owner, const DataType& type)
{
    switch (type.kind()) {
    case DataType::Image16:
        return std::make_unique<NodePortInImg>(owner, "in");
    case DataType::Texture:
        return std::make_unique<NodePortInTexture>(owner, "in");
    case DataType::Cuda:
        return std::make_unique<NodePortInCuda>(owner, "in");
    case DataType::CudaImage:
        return std::make_unique<NodePortInCudaImage>(owner, "in");
    default:
        throw ErrorValue("No transition from %s", type.toString());
    }
}

std::unique_ptr<NodePortOut> makeOutPort(Node& owner, ostra::Gpu* gpu, const DataType& type)
{
    switch (type.kind()) {
    case DataType::Image16:
        return std::make_unique<NodePortOutImg>(owner, "out");
    case DataType::HalfImage:
        return std::make_unique<NodePortOutHalf>(owner, "out");
    case DataType::Texture:
        return std::make_unique<NodePortOutTexture>(owner, gpu, "out");
    case DataType::Cuda:
        return std::make_unique<NodePortOutCuda>(owner, gpu, "out");
    case DataType::CudaImage:
        return std::make_unique<NodePortOutCudaImage>(owner, gpu, "out");
    default:
        throw ErrorValue("No transition from %s", type.toString());
    }
}

// Packs a pair of kinds into one number that can serve as a case label. Pairs stay distinct as
// long as each kind is below 16: kinds 2 and 3 give 35, and 3 and 2 give 50.
constexpr int way(DataType::Kind from, DataType::Kind to)
{
    return from * 16 + to;
}

}

TransitionNode::TransitionNode(const NodeArguments& arguments)
    : Node(arguments.id), m_gpu(arguments.gpu), m_alignment(arguments.alignment.checked()),
      m_allocator(arguments.allocator.clone()), m_texture(m_gpu)
{}

std::vector<Node::InternalEdge> TransitionNode::getInternalEdges()
{
    // Without both active ports there is no path through the node, so no edge is reported.
    if (!m_in || !m_out)
        return {};
    return {{m_in, m_out}};
}

std::vector<NodePortOut*> TransitionNode::getOutPorts()
{
    if (!m_out)
        return {};
    return {m_out};
}

NodePortIn& TransitionNode::getInPort(const std::string& name)
{
    // The in ports for all kinds share one name, so the name can't select a kind; the active port
    // is the one that answers.
    if (!m_in || name != m_in->name())
        throw ErrorValue("In port with ID '%s' not found", name);
    return *m_in;
}

NodePortOut& TransitionNode::getOutPort(const std::string& name)
{
    if (!m_out || name != m_out->name())
        throw ErrorValue("Out port with ID '%s' not found in node %s", name, getId().toString());
    return *m_out;
}

void TransitionNode::markOutputsDirty()
{
    // Inactive ports are marked as well, so that none of them passes for up to date when it
    // becomes active again.
    for (const auto& [kind, port] : m_outPorts)
        port->dirty = true;
}

MessageResult TransitionNode::receiveMsg(const NodeMessage& message)
{
    const MessageResult result = Node::receiveMsg(message);
    return result.returnType == MsgReturnType::MsgUnknown ? MessageResult() : result;
}

NodePortIn& TransitionNode::getInPortForType(const DataType& type)
{
    if (!m_inPorts.count(type.kind()))
        m_inPorts.emplace(type.kind(), makeInPort(*this, type));
    return *m_inPorts.at(type.kind());
}

NodePortOut& TransitionNode::getOutPortForType(const DataType& type)
{
    if (!m_outPorts.count(type.kind()))
        m_outPorts.emplace(type.kind(), makeOutPort(*this, m_gpu, type));
    return *m_outPorts.at(type.kind());
}

ErrorValue TransitionNode::setInType(const DataType& type)
{
    return asResult([&] {
        // If no port can be made for the type, the exception comes before the assignment and the
        // former port stays active.
        m_in = &getInPortForType(type);
        updatePolicy();
    });
}

ErrorValue TransitionNode::setOutType(const DataType& type)
{
    return asResult([&] {
        // The new port is found before the exchange, so a failure leaves the old port and its data
        // alone. Setting the same type again frees that port's own data, which is one reason why
        // it must be marked dirty below. GPU ports keep their handle, as their freeData does
        // nothing.
        if (NodePortOut* before = std::exchange(m_out, &getOutPortForType(type)))
            before->freeData();
        m_out->dirty = true;
        updatePolicy();
    });
}

/// Behind a copy, nodes may work in place whoever else reads the source.
void TransitionNode::updatePolicy()
{
    if (!m_in)
        return;
    // Equal kinds share the data, so the access policy has to pass through to the source. Until an
    // out port is set, the input counts as read-only.
    const bool shares = m_out && m_out->getDataType() == m_in->getDataType();
    m_in->setDataAccessPolicy(shares ? DataAccessPolicy::Propagate : DataAccessPolicy::ReadOnly);
}

void TransitionNode::process(NodePortOut& port, const FrameInfo& frame)
{
    withContext(
        [&] {
            Node::process(port, frame);
            // A port that isn't set is passed as Invalid, which convert answers with an exception,
            // so the lines below can use both pointers. The dirty flag is cleared last, so a
            // failed conversion leaves the port dirty.
            convert(m_in ? m_in->getDataType().kind() : DataType::Invalid,
                    m_out ? m_out->getDataType().kind() : DataType::Invalid);
            m_out->getMetaData() = m_in->getMetaData();
            m_out->dirty = false;
        },
        "Processing failed in node %s.", getId().toString());
}

void TransitionNode::convert(DataType::Kind from, DataType::Kind to)
{
    if (from != DataType::Image16 && from != DataType::Texture && from != DataType::CudaImage)
        throw ErrorValue("Invalid incoming data type %d from parent node", static_cast<int>(from));
    // These are lambdas because each cast is valid for one kind of in port; a case may call just
    // the one that matches its source.
    const auto image = [&]() -> Image& { return static_cast<NodePortInImg*>(m_in)->getImage(); };
    const auto texture = [&]() -> ostra::Texture& { return static_cast<NodePortInTexture*>(m_in)->getTexture(); };
    const auto cudaImage = [&]() -> CudaImage& { return static_cast<NodePortInCudaImage*>(m_in)->getCudaImage(); };

    switch (way(from, to)) {
    case way(DataType::Image16, DataType::Image16):
        return activeOutPort<NodePortOutImg>().image.map(image());
    case way(DataType::Texture, DataType::Texture):
        return activeOutPort<NodePortOutTexture>().setTexture(texture());
    case way(DataType::CudaImage, DataType::CudaImage):
        activeOutPort<NodePortOutCudaImage>().handle = cudaImage();
        return;
    case way(DataType::Image16, DataType::Texture):
        return upload(image());
    case way(DataType::Texture, DataType::Image16):
        return readBack(texture(), activeOutPort<NodePortOutImg>().image);
    case way(DataType::Texture, DataType::HalfImage):
        // Whoever holds the last half image keeps its samples.
        m_out->freeData();
        return readBack(texture(), activeOutPort<NodePortOutHalf>().image);
    case way(DataType::Image16, DataType::CudaImage):
        return activeOutPort<NodePortOutCudaImage>().handle.copyFromImage(
            image(), requestedLayout().value_or(CudaLayout::Planar));
    // Without a requested layout, a texture is delivered interleaved, whereas a CPU image is
    // delivered planar. Registration has to come before the copy.
    case way(DataType::Texture, DataType::CudaImage): {
        const CudaLayout layout = requestedLayout().value_or(CudaLayout::Interleaved);
        withContext([&] { registerForCuda(texture()); }, "Transition from OpenGL texture to CUDA image failed");
        return activeOutPort<NodePortOutCudaImage>().handle.copyFromTexture(texture(), layout);
    }
    case way(DataType::CudaImage, DataType::Image16):
        return readBack(cudaImage(), activeOutPort<NodePortOutImg>().image);
    case way(DataType::CudaImage, DataType::Texture): {
        const CudaImage& source = cudaImage();
        withContext(
            [&] {
                // The texture must have its final shape before it is registered, because new
                // storage would need to be registered again.
                createTexture(source.channels(), source.height(), source.width());
                registerForCuda(m_texture);
            },
            "Transition from CUDA image to OpenGL texture failed");
        return source.copyToTexture(m_texture);
    }
    default:
        throw ErrorValue("Invalid transition from %s to %s", DataType(from).toString(), DataType(to).toString());
    }
}

/// Keeps the texture that has this shape. Colour images get four planes.
void TransitionNode::createTexture(int planes, int rows, int cols)
{
    // For example, 3 planes become 4, while 1 and 2 stay as they are.
    const int texturePlanes = planes >= 3 ? 4 : planes;
    if (m_texture.isCreated() && m_texture.planes() == texturePlanes && m_texture.height() == rows &&
        m_texture.width() == cols)
        return;
    // Starting from a new handle leaves the former texture unchanged for the out port, which may
    // still refer to it.
    m_texture = ostra::Texture(m_gpu);
    m_texture.create(cols, rows, texturePlanes).throwIfError();
}

void TransitionNode::upload(const Image& image)
{
    createTexture(image.planeCount(), image.rows(), image.cols());
    const Throughput speed = timed(m_texture.byteSize(), [&] {
        ostra::imageToTexture(image, m_texture).addContext("Error in transition from CPU to GPU").throwIfError();
    });
    logCopy(*this, "process: BENCH CPU -> GPU (id:%d %dx%dx%d): %7.3f [ms], throughput = %7.3f [MB/sec]", m_texture,
            speed);
    // The out port gets the texture after the copy has succeeded; an error throws before this and
    // leaves the port's handle as it was.
    activeOutPort<NodePortOutTexture>().setTexture(m_texture);
}

template <class Sample>
void TransitionNode::readBack(const ostra::Texture& texture, Tobrik::img<Sample>& image)
{
    // The measured time includes any allocation by adjust. At most 3 planes are read back, so a
    // texture with 4 planes gives an image with 3.
    const Throughput speed = timed(texture.byteSize(), [&] {
        // An image that is a view of another node's result gets memory of its own here.
        image.adjust(std::min(texture.planes(), 3), texture.height(), texture.width(), m_alignment, *m_allocator);
        ostra::textureToImage(texture, image).addContext("Error in transition from GPU to CPU").throwIfError();
    });
    logCopy(*this, "textureToImage: BENCH GPU -> CPU (id:%d %dx%dx%d): %7.3f [ms], throughput = %7.3f [MB/sec]",
            texture, speed);
}

void TransitionNode::readBack(const CudaImage& source, Image& image)
{
    const Throughput speed = timed(source.storage().rowBytes * source.storage().rows, [&] {
        // copyToImage compares the shapes and throws if they differ, so the image has to be
        // adjusted first.
        image.adjust(source.channels(), source.height(), source.width(), m_alignment, *m_allocator);
        source.copyToImage(image);
    });
    logDebug("process: BENCH CUDA Image -> CPU Image (%ldx%ldx%ld): %7.3f [ms], throughput = %7.3f [MB/sec]",
             image.cols(), image.rows(), image.planeCount(), speed.milliseconds, speed.megabytesPerSecond);
}

void TransitionNode::registerForCuda(const ostra::Texture& texture)
{
    // Registration belongs to the storage, not to the handle. Just the last storage id is
    // remembered, so the step is due again whenever another storage comes in.
    if (std::exchange(m_registeredStorageId, texture.storageId()) != texture.storageId())
        throw ostra::CudaMemory::missingStep("graph/gpu/TransitionNode.cpp", __LINE__);
}

std::optional<CudaLayout> TransitionNode::requestedLayout() const
{
    const std::vector<NodePortIn*>& readers = m_out->connections();
    // Several readers could ask for different layouts, and one result can't serve them all. The
    // cast below also requires the reader to be a CUDA image port, so call this for CudaImage
    // output alone.
    if (readers.size() != 1)
        throw ErrorValue("Outport has %zd connections instead of a single one", readers.size());
    return static_cast<const NodePortInCudaImage*>(readers.front())->requestedLayout;
}

}

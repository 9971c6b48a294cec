/*
 * Runs the passes of an OpenGL node: the input texture goes through one renderer after another,
 * and the last result is set on the out port. When the operation describes no pass, the input
 * texture itself is handed on.
 */
#include "Portabel/GpuNodes/GpuNode.h"

#include "Portabel/GpuNodes/PassRenderer.h"
#include "graph/gpu/GpuPorts.h"

namespace Kova
{
namespace
{

ImageShape shapeOf(const ostra::Texture& texture)
{
    return {texture.planes(), texture.height(), texture.width()};
}

}

NodeGpuProc::NodeGpuProc(const NodeArguments& arguments, bool canBeDisabled, std::unique_ptr<NodeOperation> operation)
    : NodeImgProcMonadic(arguments.id, arguments.alignment, arguments.allocator, canBeDisabled, std::move(operation)),
      m_gpu(arguments.gpu), m_inPort(addInPort<NodePortInTexture>("in")),
      m_outPort(addOutPort<NodePortOutTexture>(m_gpu, "out"))
{
    m_inPort.setDataAccessPolicy(DataAccessPolicy::ReadOnly);
}

NodeGpuProc::~NodeGpuProc() = default;

ImageShape NodeGpuProc::inputShape()
{
    return shapeOf(m_inPort.getTexture());
}

NodePortOut& NodeGpuProc::shareInput()
{
    m_outPort.setTexture(m_inPort.getTexture());
    return m_outPort;
}

NodePortOut& NodeGpuProc::computeOutput(Frame& frame, const ImageShape& input)
{
    const GpuPasses all = passes(frame, input);
    if (all.empty())
        return shareInput();
    const Tobrik::AOI area = nodeOperation().area(input);
    const ImageShape areaShape = input.within(area);
    // Asked for just where a pass names no size of its own.
    const auto outputSize = [&] {
        const ImageShape shape = nodeOperation().outputShape(areaShape);
        return GpuPass::Size{shape.cols, shape.rows};
    };

    // Renderers are kept from frame to frame, and a frame with fewer passes leaves the rest idle.
    // The list must grow before the loop, because growing it may move renderers while `source`
    // refers to a result of one.
    while (m_renderers.size() < all.size())
        m_renderers.emplace_back(m_gpu, *this);
    const ostra::Texture* source = &m_inPort.getTexture();
    // The AOI applies to the first pass alone; later ones read the whole result before them.
    for (std::size_t i = 0; i < all.size(); ++i) {
        const GpuPass::Description& pass = all[i].description();
        ErrorValue result = asResult([&] {
            source = &m_renderers[i].draw(pass, *source, i == 0 ? area : shapeOf(*source).whole(),
                                          pass.size ? *pass.size : outputSize());
        });
        if (!pass.errorContext.empty())
            result.addContext("%s", pass.errorContext);
        result.throwIfError();
    }
    // Reached only when no pass has thrown, so a failed frame sets no texture here.
    m_outPort.setTexture(*source);
    return m_outPort;
}

ErrorValue NodeGpuProc::frameError(ErrorValue cause) const
{
    logError("Process failed: %s", cause.message());
    return cause.addContext("Processing failed in node %s.", getId().toString());
}

}

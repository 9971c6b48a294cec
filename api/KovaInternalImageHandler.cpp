/*
 * Connects the decoder to the rendering engine. Parameterizing builds or reuses a processing graph
 * for the settings and selects its render target; decoding then loads a frame's samples, runs the
 * graph and copies the picture into the host's image. Thread count and render modes are kept in
 * the engine settings that go into the next graph, and changing the render mode, the GPU mode or
 * the use of combined nodes discards the current one. Errors of the engine are turned into public
 * ones on the way out.
 */
#include "api/KovaInternalImageHandler.h"

#include "api/BuiltInPlugins.h"
#include "api/PublicError.h"
#include "api/chain/LayoutExport.h"
#include "api/frame/CopyImageData.h"
#include "api/frame/UnpackRawImage.h"
#include "foundation/BasicLogger.h"
#include "foundation/memory/MemoryManager.h"
#include "graph/gpu/GpuPorts.h"
#include "ostra/ImageCopies.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace KovaRawPrivate
{

using namespace KovaRaw;
using Kova::ElementIdHashedString;

namespace
{

constexpr const char* engineError = "Error initializing rendering engine: %s";

/// Throws what a host gets to see of an error of the engine.
void require(const Kova::ErrorValue& result, int defaultCode, const char* format)
{
    // A code from the engine takes precedence; 0 means that it gave none, and the caller's default
    // is used.
    if (result.isError())
        throw publicError(result.code() ? result.code() : defaultCode, format, result.message());
}

/// A view of the port's image, or a copy of its texture.
template <class T>
Tobrik::img<T> pictureOf(Kova::NodePortOut& port)
{
    // An image port of another pixel type fails this cast too. It then fails the cast to a texture
    // port as well and ends in the error for an invalid port.
    if (const auto* image = dynamic_cast<Kova::NodePortOutImage<T>*>(&port))
        return image->image;
    auto* drawn = dynamic_cast<Kova::NodePortOutTexture*>(&port);
    if (!drawn)
        throw Kova::ErrorValue(ErrorCodes::RenderTarget, "The out port is invalid.");
    const ostra::Texture& texture = drawn->getTexture();
    Tobrik::img<T> picture(3, texture.height(), texture.width(), {}, Kova::Memory::ManagedMemAllocator());
    if (const Kova::ErrorValue result = ostra::textureToImage(texture, picture); result.isError())
        throw Kova::ErrorValue(result.code() ? result.code() : ErrorCodes::GpuReadBack, engineError, result.message());
    return picture;
}

// The position of the name in the list is the number of the model, so the third name gives 2. A
// missing variable or an unknown name gives no value, and the caller keeps its present model.
std::optional<int> threadingModelFromEnvironment()
{
    const char* name = std::getenv("KOVARAW_SDK_THREADING_MODEL");
    const std::vector<std::string>& names = threadingModelNames();
    const auto model = name ? std::find(names.begin(), names.end(), name) : names.end();
    return model == names.end() ? std::nullopt : std::optional<int>(model - names.begin());
}

}

// Logging and the GPU are switched off before any plug-in registers. A refused plug-in makes the
// constructor throw, so no handler exists with an incomplete set of node types.
KovaInternalImageHandler::KovaInternalImageHandler()
{
    Kova::BasicLogger::instance().disableAll();
    m_renderManager.setGpuEnabled(false);
    if (const Kova::ErrorValue result = Kova::registerBuiltInPlugins(m_renderManager.pluginManager()); result.isError())
        throw publicError(ErrorCodes::PluginRegistration, "%s", result.message());
}

ErrorValue KovaInternalImageHandler::setAllocator(const KovaRawMemoryAllocator& allocator)
{
    return m_allocator.set(allocator);
}

// The callback receives the id before the type, while the store's key has the type first. It
// captures this handler, so the returned object must not outlive it.
ProcessingGraphParameterizer KovaInternalImageHandler::parameterizer(const ProcessingGraphSettings& settings)
{
    return {settings, m_graph, [this](const std::string& id, const std::string& type, Kova::NodeMessage value) {
                m_renderManager.parameterStore().set({type, id}, std::move(value));
            }};
}

// A count of 8 gives 7 workers besides the calling thread, and a count of 1 gives none. The
// environment is read again only when the count changes.
void KovaInternalImageHandler::setNumThreads(int count)
{
    if (count == m_engine.maxCpuThreads)
        return;
    // The calling thread works along.
    m_renderManager.workerPool().setNumThreads(count - 1).throwIfError();
    // Stored after the pool has accepted the new size; if that throws, the old count remains and
    // the same request is tried again next time.
    m_engine.maxCpuThreads = count;
    m_engine.threadingModel = threadingModelFromEnvironment().value_or(m_engine.threadingModel);
    m_parallel.setThreadPool(&m_renderManager.workerPool());
    m_parallel.setThreadingModel(Kova::ThreadingModel(m_engine.threadingModel));
    m_parallel.setNumThreads(count);
    parameterizer(m_graphSettings).setThreads(count);
}

// Switching modes drops the graph, so the settings have to be applied again before the next
// decode. The check for the GPU comes before any change, and a refused mode leaves the handler as
// it was.
void KovaInternalImageHandler::applyRenderMode(int mode)
{
    if (mode == m_renderMode)
        return;
    const bool rendersOnGpu = mode == KovaRawDecoder::KOVARAW_RENDER_GPU;
    // Rendering on the GPU needs a processor in the render manager and also CUDA or OpenCL. The
    // message tells which of the two conditions failed.
    if (rendersOnGpu && !(m_renderManager.hasProcessor() && (m_engine.cudaAvailable || m_engine.openClAvailable)))
        throw ErrorValue(ErrorCodes::GpuNotAvailable, "%s",
                         m_renderManager.hasProcessor()
                             ? "CUDA or OpenCL is required but not supported on this system. Only processing on CPU is "
                               "possible."
                             : "Rendering engine has not been initialized. Called "
                               "KovaRawImageDecoder::setOpenGLContext()?");
    require(m_renderManager.initGpu(m_allocator), ErrorCodes::RenderEngineStart, engineError);
    m_renderManager.setProcessorFlagB();
    discardGraph();
    // Recorded last, so a failed start of the engine is not mistaken for a finished switch when
    // the same mode is requested again.
    m_renderMode = mode;
    m_engine.rendersOnGpu = rendersOnGpu;
}

// The mode is stored before the graph is rebuilt, because the new graph settings are made from the
// engine settings. Without a graph, the mode simply waits for the next parameterization.
ErrorValue KovaInternalImageHandler::setGpuMode(GpuMode mode)
{
    m_engine.gpuMode = mode;
    if (!hasGraph())
        return {};
    discardGraph();
    return parameterize(m_graphSettings.settings());
}

// Unlike setGpuMode, this does not rebuild the graph; the next call of parameterize does.
void KovaInternalImageHandler::setUseCombinedNodes(bool use)
{
    m_useCombinedNodes = use;
    discardGraph();
}

// Modes 0 and 1 export the description, and a 2 in the lower 16 bits exports the layout. Any other
// mode returns 0 without writing the output, so a caller should set the pointer to null
// beforehand. Since the function is noexcept, exceptions must end inside it as the failure code.
int KovaInternalImageHandler::exportGraphXml(int mode, void*& output) const noexcept
{
    constexpr int failure = 666;
    // This bit adds the graph settings to a layout export: 0x10002 exports the layout with them, 2
    // without.
    constexpr int masterControlBit = 1 << 16;
    if (!hasGraph())
        return failure;
    try {
        std::string text;
        if (mode == 0 || mode == 1)
            text = exportDescription(m_graph.document, mode == 0);
        else if ((mode & 0xFFFF) == 2)
            text = exportLayout(*m_renderManager.getXmlData(), mode & masterControlBit ? &m_graphSettings : nullptr);
        else
            return 0;
        // The copy comes from strdup and belongs to the caller, who releases it with free.
        void* const copy = strdup(text.c_str());
        if (!copy)
            return failure;
        output = copy;
        return 0;
    } catch (...) {
        return failure;
    }
}

// Builds a new graph only if there is none or the settings demand it; otherwise the existing graph
// just gets new parameters. After an error the graph is discarded, since it may have received only
// some of its parameters.
ErrorValue KovaInternalImageHandler::parameterize(const KovaRawDecoderSettings& settings)
{
    const ErrorValue result = asPublicResult(ErrorCodes::Parameterization, [&] {
        // The decoder has no way to take a host's context.
        if (m_engine.rendersOnGpu)
            throw ErrorValue(ErrorCodes::Parameterization, "Error parametrising image decoder, no GPU context set!");
        const ProcessingGraphSettings wanted(settings, m_engine);
        if (!hasGraph() || wanted.needsNewGraph(m_graphSettings)) {
            const auto templates = [this](const std::string& type) {
                return m_renderManager.pluginManager().writeNodeXmlTemplate(type);
            };
            m_graph = createProcessingGraph(wanted, templates, m_useCombinedNodes);
            m_renderManager.setXmlData(m_graph.document).throwIfError();
        }
        parameterizer(wanted).parameterize();
        if (m_renderManager.setRenderTarget({renderTarget().second()}).isError())
            throw ErrorValue(ErrorCodes::Parameterization, "Error parameterising the internal image handler");
        // Replaced only after every step has succeeded, so the next comparison is made against
        // settings that the graph really has.
        m_graphSettings = wanted;
    });
    if (result.isError())
        discardGraph();
    return result;
}

// Lets the environment redirect the output to another node for inspection. Both variables must be
// set, and the type must be that of the named node in the current graph; otherwise the result is
// empty and the usual target applies.
std::optional<ElementIdHashedString> KovaInternalImageHandler::specialRenderTarget() const
{
    const char* type = std::getenv("KOVARAW_SPECIAL_RENDERTARGET_TYPE");
    const char* name = std::getenv("KOVARAW_SPECIAL_RENDERTARGET_NAME");
    if (type && name && *type && m_graph.typeOf(name) == type)
        return ElementIdHashedString(type, name);
    return std::nullopt;
}

ElementIdHashedString KovaInternalImageHandler::renderTarget() const
{
    const std::string& last = m_graph.renderTargetNode;
    return specialRenderTarget().value_or(ElementIdHashedString(m_graph.typeOf(last), last));
}

// The samples must be loaded before the image data is set, because resizing the buffer can move it
// and the engine is given its address. Errors thrown inside the first handler are not caught by
// the second one, so their code and message reach the caller.
template <class T>
ErrorValue KovaInternalImageHandler::decode(const RawFrame& frame, RgbImageDataTpl<T>& image)
{
    loadSamples(frame);
    setImageData(frame.width, frame.height);
    Tobrik::img<T> picture;
    try {
        picture = run<T>();
    } catch (const Kova::ErrorValue& error) {
        require(error, ErrorCodes::Processing, "KovaInternalImageHandler::process Error processing image: %s");
    } catch (...) {
        throw ErrorValue(ErrorCodes::Processing, "KovaInternalImageHandler::process Error processing image.");
    }
    return copyImageData(m_parallel, picture, image);
}

void KovaInternalImageHandler::loadSamples(const RawFrame& frame)
{
    // Both sides are widened before the multiplication, so the product is not computed in int,
    // where a large frame could overflow.
    const std::size_t samples = std::size_t(frame.width) * std::size_t(frame.height);
    // The pool would keep the images of every size that ever came.
    if (samples != m_mosaic.size())
        Kova::Memory::MemoryManager::instance().collectGarbage();
    m_mosaic.resize(samples);
    // Packed samples are unpacked into one element per pixel. Otherwise the frame already has the
    // layout of the buffer and must provide width * height elements of that size.
    if (frame.isPacked)
        require(unpackRawImage(m_parallel, frame.samples, m_mosaic.data(), frame.width, frame.height),
                ErrorCodes::Unpacking, engineError);
    else
        std::memcpy(m_mosaic.data(), frame.samples, m_mosaic.size() * sizeof m_mosaic[0]);
}

// Passes the address of the buffer, which therefore has to keep its size and place until the run
// has ended. The mosaic has one value per pixel, hence the single colour plane.
void KovaInternalImageHandler::setImageData(int width, int height)
{
    const Kova::ErrorValue result = Kova::asResult([&] {
        const ElementIdHashedString input("ImageInput", "ImageInput");
        Kova::NodeParameterStore& parameters = m_renderManager.parameterStore();
        parameters.set(input, {"setWidth", width});
        parameters.set(input, {"setHeight", height});
        parameters.set(input, {"setColorPlanes", 1});
        parameters.set(input, {"setInputImage", m_mosaic.data()});
    });
    if (result.isError())
        throw ErrorValue(ErrorCodes::InputImage, "Error setting image data to processing engine.");
}

// Runs the graph and fetches the picture from the "out" port of a node that depends on the pixel
// type. Half floats are read from the ACES node, other types from the usual render target; a
// special target from the environment replaces either.
template <class T>
Tobrik::img<T> KovaInternalImageHandler::run()
{
    const Kova::ErrorValue result = m_renderManager.singleRun("");
    // The code is passed on even if it is 0; decode then puts its own default in place.
    if (result.isError())
        throw Kova::ErrorValue(result.code(), engineError, result.message());
    constexpr bool isSceneLinear = std::is_same_v<T, half>;
    Kova::Node* node = m_renderManager.findNode(
        isSceneLinear ? specialRenderTarget().value_or(ElementIdHashedString("ACES", "ACES")) : renderTarget());
    if (!node)
        throw Kova::ErrorValue(ErrorCodes::RenderTarget, isSceneLinear
                                                             ? "Cannot find render target Node for scene linear output"
                                                             : "Cannot find render target Node");
    return pictureOf<T>(node->getOutPort("out"));
}

// The template's body is visible only here, so each pixel type that other sources use needs its
// own instantiation.
template ErrorValue KovaInternalImageHandler::decode(const RawFrame&, RgbImageDataTpl<unsigned short>&);
template ErrorValue KovaInternalImageHandler::decode(const RawFrame&, RgbImageDataTpl<half>&);

}

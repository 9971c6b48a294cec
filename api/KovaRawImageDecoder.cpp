/*
 * Turns frames in memory into pictures with a decode graph that stays in the engine from read to
 * read. A read first settles which settings count: those of the last setup, those that a copy
 * inherited or, if there are neither, those in the frame's own header. It then parses the header,
 * checks that these settings can decode the frame, finds the samples and hands them to the
 * handler. The error of a failed setup is remembered, and reads return it until another setup
 * replaces it.
 */
#include "KovaRaw/KovaRawImageDecoder.h"

#include "api/KovaInternalImageHandler.h"
#include "api/PublicError.h"
#include "api/frame/MetadataReader.h"
#include "api/settings/PictureSizes.h"

#include <optional>

namespace KovaRaw
{

using KovaRawPrivate::asPublicResult;
using KovaRawPrivate::notInThisBuild;
using KovaRawPrivate::publicError;

struct KovaRawImageDecoder::Engine
{
    KovaRawPrivate::KovaInternalImageHandler handler;
    /// Of the last setup. Reads answer with it.
    ErrorValue setupError;
    /// In a copy, until its graph is first needed: the settings that the source's graph runs with.
    std::optional<KovaRawDecoderSettings> inherited;

    /// Null without a graph.
    const KovaRawDecoderSettings* settingsInForce() const
    {
        // The graph's settings come first. The inherited ones count only as long as there is no
        // graph.
        return handler.hasGraph() ? &handler.graphSettings().settings() : inherited ? &*inherited : nullptr;
    }
    // A failed setup counts too, so that the next read reports its error instead of turning to the
    // settings in the frame's header.
    bool wasSetUp() const { return settingsInForce() || setupError.isError(); }

    ErrorValue configure(const KovaRawDecoderSettings& settings, RenderMode mode, int threads)
    {
        // The mode goes first because this call starts the engine, and it throws for a refused
        // mode before the other two steps have changed anything.
        handler.applyRenderMode(mode);
        handler.setNumThreads(threads);
        return handler.parameterize(settings);
    }
    ErrorValue apply(const KovaRawDecoderSettings& settings, RenderMode mode, int threads)
    {
        return asPublicResult(ErrorCodes::Setup, [&] {
            const ErrorValue result = configure(settings, mode, threads);
            // Reached unless configure() throws. The host's own setup then replaces the inherited
            // one, even if it returned an error.
            inherited.reset();
            return result;
        });
    }
    /// The settings have worked before, so only memory can be lacking. The next call tries again.
    ErrorValue buildInheritedGraph(int threads)
    {
        if (!inherited)
            return {};
        // The mode is fixed here, so a render mode that the host has meanwhile set on the copy
        // takes effect only with its next setup().
        const ErrorValue result =
            asPublicResult(ErrorCodes::Setup, [&] { return configure(*inherited, KOVARAW_RENDER_CPU, threads); });
        if (!result.isError())
            inherited.reset();
        return result;
    }
};

namespace
{

/// The two kinds of reads differ in a point of their message.
ErrorValue readHeader(RawImageMetadata& metadata, const void* data, std::uint64_t size, const char* point)
{
    // The parser is not called with fewer bytes than a V3 header has.
    if (size < sizeof(KovaRawMeta::KovaFileHeaderV3))
        return publicError(ErrorCodes::InputTooSmall,
                           "Input file is too small, please check your input data!%s (file size is %d bytes which is "
                           "even smaller than the KOVARAW V3 header)",
                           point, size);
    return KovaRawPrivate::readMetadataFromBuffer(metadata, data, size);
}

}

KovaRawImageDecoder::KovaRawImageDecoder() : m_engine(std::make_unique<Engine>()) {}

KovaRawImageDecoder::KovaRawImageDecoder(const KovaRawDecoderSettings& settings) : KovaRawImageDecoder()
{
    KovaRawImageDecoder::setup(settings);
}

KovaRawImageDecoder::KovaRawImageDecoder(const KovaRawImageDecoder& other)
    : KovaRawDecoder(other), m_engine(std::make_unique<Engine>())
{
    m_engine->setupError = other.m_engine->setupError;
    // The new engine has no graph yet, so this only stores the mode.
    m_engine->handler.setGpuMode(other.m_engine->handler.engineSettings().gpuMode);
    if (const KovaRawDecoderSettings* settings = other.m_engine->settingsInForce())
        m_engine->inherited = *settings;
}

KovaRawImageDecoder& KovaRawImageDecoder::operator=(const KovaRawImageDecoder& other)
{
    if (this != &other) {
        // The copy is finished before this object changes. The engine is moved last, since moving
        // the pointer can't fail, and the old engine is destroyed in that step.
        KovaRawImageDecoder copy(other);
        KovaRawDecoder::operator=(copy);
        m_engine = std::move(copy.m_engine);
    }
    return *this;
}

KovaRawImageDecoder::~KovaRawImageDecoder() = default;

ErrorValue KovaRawImageDecoder::setup(const KovaRawDecoderSettings& settings)
{
    KovaRawPrivate::KovaInternalImageHandler& handler = m_engine->handler;
    // The graph is reused only if both the settings and the render mode are equal. The thread
    // count needs no comparison, because setNumCpus() passes it to the handler at once.
    const bool isInForce = handler.hasGraph() && settings == handler.graphSettings().settings() &&
                           getRenderMode() == handler.currentRenderMode();
    ErrorValue result = asPublicResult(ErrorCodes::Setup, [&] { return KovaRawDecoder::setup(settings); });
    if (!isInForce && !result.isError())
        result = m_engine->apply(m_settings, getRenderMode(), getNumCpus());
    // Success clears the error of an earlier setup, also when the graph was reused.
    m_engine->setupError = result;
    return result;
}

// The inherited graph is built first, since it may be the graph that the second check looks for.
// With neither a graph nor an error the stored settings are set up, which is how a plain read from
// a path gets its graph when the host has called no setup().
ErrorValue KovaRawImageDecoder::ensureSetup()
{
    if (const ErrorValue error = m_engine->buildInheritedGraph(getNumCpus()); error.isError())
        return error;
    if (m_engine->setupError.isError() || m_engine->handler.hasGraph())
        return m_engine->setupError;
    // The host has not asked for this setup and won't repeat it, so after a failure the next read does.
    const ErrorValue result = setup(m_settings);
    m_engine->setupError.clearError();
    return result;
}

void KovaRawImageDecoder::setNumCpus(int count)
{
    KovaRawDecoder::setNumCpus(count);
    // The base class ignores counts below 1, so the handler gets the stored number and not the
    // argument.
    asPublicResult(ErrorCodes::Setup, [&] { m_engine->handler.setNumThreads(getNumCpus()); });
}

ErrorValue KovaRawImageDecoder::setAllocator(const KovaRawMemoryAllocator& allocator)
{
    return m_engine->handler.setAllocator(allocator);
}

template <class T>
ErrorValue KovaRawImageDecoder::readImage(RawImageMetadata* hostMetadata, RgbImageDataTpl<T>& image, const void* data,
                                          std::uint64_t size)
{
    KovaRawPrivate::KovaInternalImageHandler& handler = m_engine->handler;
    // Decided once, because the setup() further down creates a graph. After a first frame has
    // succeeded, its settings stay in force, and later frames are decoded with them and not with
    // those in their own headers.
    const bool takesFrameSettings = !m_engine->wasSetUp();
    std::optional<KovaRawDecoderSettings> before;

    const ErrorValue result = asPublicResult(ErrorCodes::Processing, [&]() -> ErrorValue {
        // Saved inside the lambda because the copy can throw, and only if the header is about to
        // change m_settings. That is so for a first frame, and for a host that asks for metadata,
        // although an existing graph keeps running with its own settings.
        if (takesFrameSettings || hostMetadata)
            before = m_settings;
        // A setup error is returned before the frame is looked at, so the host's metadata is
        // untouched then.
        if (!takesFrameSettings)
            if (const ErrorValue error = ensureSetup(); error.isError())
                return error;
        RawImageMetadata ownMetadata;
        RawImageMetadata& metadata = hostMetadata ? *hostMetadata : ownMetadata;
        if (const ErrorValue error = readHeader(metadata, data, size, hostMetadata ? "" : "."); error.isError())
            return error;
        if (before)
            if (const ErrorValue error = m_settings.setFromFileHeader(metadata); error.isError())
                return error;
        if (takesFrameSettings)
            if (const ErrorValue error = m_settings.validate(); error.isError())
                return error;

        // The check needs the settings that will do the decoding. With a graph these are not
        // m_settings, which the header may just have altered.
        KovaRawPrivate::requireDecodable(takesFrameSettings ? m_settings : handler.graphSettings().settings(),
                                         metadata.kovaFileHeader().imageDataInfo, std::is_same_v<T, half>);
        const KovaRawPrivate::RawFrame frame = KovaRawPrivate::findSamples(metadata, data, size);
        // The graph for a first frame is built only after the frame has passed the checks above.
        if (takesFrameSettings)
            if (const ErrorValue error = setup(m_settings); error.isError())
                throw error;
        return handler.decode(frame, image);
    });

    if (result.isError() && before) {
        // An assignment would need memory, and the read may have failed for lack of it.
        m_settings.m_fields.swap(before->m_fields);
        // There was no graph before this read, so nothing of the host's is lost. If it stayed,
        // wasSetUp() would be true and the next frame would be decoded with the settings of the
        // failed one.
        if (takesFrameSettings) {
            // The next frame brings its own settings.
            m_engine->setupError.clearError();
            handler.discardGraph();
        }
    }
    return result;
}

ErrorValue KovaRawImageDecoder::read(RgbImageDataTpl<unsigned short>& image, const void* data, std::uint64_t size)
{
    return readImage(nullptr, image, data, size);
}

ErrorValue KovaRawImageDecoder::read(RgbImageDataTpl<half>& image, const void* data, std::uint64_t size)
{
    return readImage(nullptr, image, data, size);
}

ErrorValue KovaRawImageDecoder::read(RawImageMetadata& metadata, RgbImageDataTpl<unsigned short>& image,
                                     const void* data, std::uint64_t size)
{
    return readImage(&metadata, image, data, size);
}

ErrorValue KovaRawImageDecoder::read(RawImageMetadata& metadata, RgbImageDataTpl<half>& image, const void* data,
                                     std::uint64_t size)
{
    return readImage(&metadata, image, data, size);
}

ErrorValue KovaRawImageDecoder::read(RawImageMetadata& metadata, const void* data, std::uint64_t size)
{
    return readHeader(metadata, data, size, "");
}

ErrorValue KovaRawImageDecoder::getFinalDimensions(int width, int height, int& outputWidth, int& outputHeight) const
{
    // Some refusals have no code.
    return asPublicResult(0, [&] {
        // The setup in force goes before m_settings, which a read with metadata may have changed
        // since.
        const KovaRawDecoderSettings* inForce = m_engine->settingsInForce();
        const KovaRawPrivate::PictureSize size =
            KovaRawPrivate::finalDimensions(inForce ? *inForce : m_settings, {width, height});
        // Written after finalDimensions() has returned, so a refusal leaves the host's variables
        // as they were.
        outputWidth = size.width;
        outputHeight = size.height;
    });
}

ErrorValue KovaRawImageDecoder::setOpenCLDevice(int, int)
{
    return notInThisBuild();
}

ErrorValue KovaRawImageDecoder::setCudaDevice(int)
{
    return notInThisBuild();
}

ErrorValue KovaRawImageDecoder::setOpenGLContext(const KovaRawOpenGLContext_Windows&)
{
    return notInThisBuild();
}

ErrorValue KovaRawImageDecoder::read(int&, const void*, std::uint64_t)
{
    return notInThisBuild();
}

ErrorValue KovaRawImageDecoder::read(RawImageMetadata&, int&, const void*, std::uint64_t)
{
    return notInThisBuild();
}

void KovaRawImageDecoderExtended::setGpuMode(GpuMode mode)
{
    // This call has no result, so the error is kept for the next read to return.
    if (const ErrorValue result = m_engine->handler.setGpuMode(mode); result.isError())
        m_engine->setupError = result;
}

int KovaRawImageDecoderExtended::init(int mode, void*& output)
{
    // The export describes the handler's graph, which a copy may not have built yet. If that
    // fails, the inherited settings stay for another try.
    m_engine->buildInheritedGraph(getNumCpus());
    return m_engine->handler.exportGraphXml(mode, output);
}

}

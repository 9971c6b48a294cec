#pragma once

#include "KovaRaw/KovaRawDecoder.h"
#include "KovaRaw/RawImageMetadata.h"
#include "KovaRaw/RgbImageData.h"

#include <cstdint>
#include <memory>

namespace KovaRaw
{

/// Stands for the OpenGL context of a host, which this build refuses.
struct KovaRawOpenGLContext_Windows
{};

/// Decodes frames that lie in memory: call setup() with the settings, then read() for each frame. A decoder that was
/// never set up takes the settings from its first frame.
class KOVARAW_API KovaRawImageDecoder : public KovaRawDecoder
{
public:
    KovaRawImageDecoder();
    /// Whether the settings go together shows with the first read() or with getSetup().
    explicit KovaRawImageDecoder(const KovaRawDecoderSettings& settings);
    /// A copy decodes as the source does, with an engine of its own. The allocator callbacks are not copied.
    KovaRawImageDecoder(const KovaRawImageDecoder& other);
    KovaRawImageDecoder& operator=(const KovaRawImageDecoder& other);
    ~KovaRawImageDecoder() override;

    ErrorValue setup(const KovaRawDecoderSettings& settings) override;
    void setNumCpus(int count) override;
    /// Where picture memory comes from. Takes effect only before the first setup().
    ErrorValue setAllocator(const KovaRawMemoryAllocator& allocator) override;

    /// `data` holds a whole frame, header included. Scene-linear colour spaces are read as half, all others as unsigned
    /// short. The image is either empty or has the size that getFinalDimensions gives.
    ErrorValue read(RgbImageDataTpl<unsigned short>& image, const void* data, std::uint64_t size);
    ErrorValue read(RgbImageDataTpl<half>& image, const void* data, std::uint64_t size);
    /// These also give the frame's header, and keep its settings: getSetup() has them then. The picture is made with
    /// the settings of the last setup().
    ErrorValue read(RawImageMetadata& metadata, RgbImageDataTpl<unsigned short>& image, const void* data,
                    std::uint64_t size);
    ErrorValue read(RawImageMetadata& metadata, RgbImageDataTpl<half>& image, const void* data, std::uint64_t size);
    /// Only the header.
    ErrorValue read(RawImageMetadata& metadata, const void* data, std::uint64_t size);

    /// The size of the picture that read() makes of a frame recorded in this size.
    ErrorValue getFinalDimensions(int width, int height, int& outputWidth, int& outputHeight) const;

    /// Decoding on a GPU, into textures. This build refuses all of it.
    ErrorValue setOpenCLDevice(int platform, int device);
    ErrorValue setCudaDevice(int device);
    ErrorValue setOpenGLContext(const KovaRawOpenGLContext_Windows& context);
    ErrorValue read(int& texture, const void* data, std::uint64_t size);
    ErrorValue read(RawImageMetadata& metadata, int& texture, const void* data, std::uint64_t size);

protected:
    /// Sets up with the stored settings where no setup() has succeeded yet.
    ErrorValue ensureSetup();

private:
    friend class KovaRawImageDecoderExtended;
    struct Engine;

    template <class T>
    ErrorValue readImage(RawImageMetadata* metadata, RgbImageDataTpl<T>& image, const void* data, std::uint64_t size);

    std::unique_ptr<Engine> m_engine;
};

/// Chooses between the interfaces of a GPU; without effect on the CPU.
enum GpuMode : int
{
    KOVARAW_GPU_OPENCL = 0,
    KOVARAW_GPU_CUDA = 1
};

class KOVARAW_API KovaRawImageDecoderExtended : public KovaRawImageDecoder
{
public:
    using KovaRawImageDecoder::KovaRawImageDecoder;

    /// A graph that exists is built anew, with the settings in force.
    void setGpuMode(GpuMode mode);
    /// The decode graph as XML text, for a graph editor. `output` gets a text from malloc: give it to free.
    ///   mode 0: the graph with default parameters, and its nodes on a grid;
    ///   mode 1: that graph alone;
    ///   mode 2: the graph with the parameters in force, and a layout that follows its connections;
    ///   mode 2 + 65536: the same, after the controls of colour temperature and exposure with the nodes that they
    ///   reach.
    /// Answers 0, or 666 where no setup() has succeeded or memory runs out. Then, and for other modes, `output` stays
    /// as it is.
    int init(int mode, void*& output);
};

}

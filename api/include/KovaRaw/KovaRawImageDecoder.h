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
    /// Calls setup(). If that fails, read() answers with its error.
    explicit KovaRawImageDecoder(const KovaRawDecoderSettings& settings);
    /// A copy decodes as the source does, with threads and memory of its own. After copying or assignment it has no
    /// allocator callbacks.
    KovaRawImageDecoder(const KovaRawImageDecoder& other);
    KovaRawImageDecoder& operator=(const KovaRawImageDecoder& other);
    ~KovaRawImageDecoder() override;

    ErrorValue setup(const KovaRawDecoderSettings& settings) override;
    void setNumCpus(int count) override;
    /// Where the memory for the images between the steps of a decode comes from. Takes effect only before the first
    /// setup().
    ErrorValue setAllocator(const KovaRawMemoryAllocator& allocator) override;

    /// `data` holds a whole frame, header included. Scene-linear colour spaces are read as half, all others as unsigned
    /// short. An empty image is allocated, planar. Any other must have the size that getFinalDimensions gives, and be
    /// planar or interleaved as RGB, BGR, RGBA or BGRA.
    ErrorValue read(RgbImageDataTpl<unsigned short>& image, const void* data, std::uint64_t size);
    ErrorValue read(RgbImageDataTpl<half>& image, const void* data, std::uint64_t size);
    /// These also give the frame's header, and take its values into the settings that getSetup() gives. The picture is
    /// still made with the settings of the last setup().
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
    /// Sets up with the stored settings if the decoder was never set up; otherwise answers as the last setup() did.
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

/// A decoder that also shows its decode graph: the chain of processing steps, or nodes, that the settings call for.
class KOVARAW_API KovaRawImageDecoderExtended : public KovaRawImageDecoder
{
public:
    using KovaRawImageDecoder::KovaRawImageDecoder;

    /// Stores the mode. A decoder that has been set up rebuilds its graph; its pictures stay the same.
    void setGpuMode(GpuMode mode);
    /// Despite its name, exports the decode graph as XML for a graph editor. `output` gets a text from malloc, which
    /// the caller frees.
    ///   mode 0: the graph with default parameters, and its nodes on a grid;
    ///   mode 1: that graph alone;
    ///   mode 2: the graph with the parameters in force, and a layout that follows its connections;
    ///   mode 2 + 65536: as mode 2, preceded by the editor's master controls (exposure, white balance, colour
    ///   matrices), each with the nodes that it sets.
    /// Answers 0, or 666 where no setup() has succeeded or memory runs out. After 666, and for any other mode,
    /// `output` is unchanged.
    int init(int mode, void*& output);
};

}

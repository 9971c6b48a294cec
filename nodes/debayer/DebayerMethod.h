#pragma once

#include "foundation/ErrorObject.h"
#include "nodes/debayer/DebayerTask.h"

#include <string>
#include <vector>

namespace Kova
{

/// A row of the table of methods.
struct DebayerMethod
{
    /// What "ImageBitDepth" means to a method.
    enum class Range
    {
        Scaled,   ///< samples are brought from 12, 14 or 16 bits to 16
        Declared, ///< samples and results keep the depth
        Ignored   ///< whatever comes counts as 16 bits
    };
    enum class Result
    {
        Picture,
        PictureAndDirections, ///< on request with a fourth plane, which is black so far
        HalfSize,
        TwoThirds
    };
    /// What the GPU has for a method. The library is built without CUDA, so all but OpenGL ends in an error.
    struct Gpu
    {
        enum Kind
        {
            OpenGlOrCuda,
            Cuda, ///< in the render mode "CUDA"
            CudaInAnyMode,
            Refused ///< in any mode, with the error text alone
        };

        Kind kind;
        const char* error;
    };
    static constexpr Gpu cpuOnly{Gpu::Refused, "selected debayer method is implemented for CPU only"};

    /// Throws where there is no such method.
    static const DebayerMethod& named(const std::string& name);
    /// What hosts are offered. Two of the names are no methods.
    static std::vector<std::string> offeredNames();

    /// Throws where the CPU can't run the method with these settings on a mosaic of this size.
    void checkFrame(const DebayerSettings& settings, int rows, int cols, const ErrorObject& node) const;
    /// Throws where the GPU can't run the method in this render mode.
    void checkGpu(const std::string& renderMode) const;

    const char* name;
    int number = -1;                                       ///< negative: only offered
    StripeJob (*start)(const DebayerTask& task) = nullptr; ///< null: there is no CPU form
    Gpu gpu = cpuOnly;
    Range range = Range::Scaled;
    Result result = Result::Picture;
    void (*check)(const DebayerSettings& settings, const ErrorObject& node) = nullptr;
    QenSettings DebayerSettings::*qen = nullptr;
    bool needsThreads = true; ///< otherwise a thread count below 1 means the calling thread
};

}

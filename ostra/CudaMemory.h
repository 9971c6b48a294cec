#pragma once

#include "ostra/Gpu.h"
#include "ostra/ManagedStorage.h"

#include <cstddef>

namespace ostra
{

/// A pitched allocation on the device. Without CUDA none can be made, so it stays empty.
struct CudaStorage : ostraManagedStorage
{
    std::size_t rowBytes = 0;
    std::size_t rows = 0;
};

/// A handle on device memory in a build without CUDA.
class CudaMemory : public GpuProperty
{
public:
    explicit CudaMemory(Gpu* gpu) : GpuProperty(gpu) {}
    CudaMemory(const CudaMemory&) = default;
    CudaMemory& operator=(const CudaMemory&) = default;
    virtual ~CudaMemory() = default;

    /// The answer to every allocation.
    static Kova::ErrorValue unsupported() { return Kova::ErrorValue("Compiled without CUDA support"); }
    /// The answer of any other step that needs the device; the file is named from the root of the sources.
    static Kova::ErrorValue missingStep(const char* file, int line)
    {
        return Kova::ErrorValue("Compiled without CUDA: %s:%d", file, line);
    }

    /// Releases the allocation, which for an empty one succeeds.
    Kova::ErrorValue storageOp() { return {}; }

    const CudaStorage& storage() const { return *m_storage; }

private:
    ostraStorageProperty<CudaStorage> m_storage;
};

}

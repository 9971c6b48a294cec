#pragma once

#include "ostra/Gpu.h"
#include "ostra/ManagedStorage.h"

#include <cstddef>

namespace ostra
{

/// A pitched allocation on the device. Without CUDA none can be made here, and one from elsewhere can't be freed.
struct CudaStorage : ostraManagedStorage
{
    /// Says on standard error where the release fails.
    ~CudaStorage() override;
    /// The record is empty afterwards, also after a failure.
    Kova::ErrorValue release();

    std::size_t rowBytes = 0;
    std::size_t rows = 0;
    void* devicePointer = nullptr;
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
    Kova::ErrorValue storageOp() { return m_storage->release(); }

    CudaStorage& storage() const { return *m_storage; }
    void print(const std::string& label) const { m_storage.print(label); }

private:
    ostraStorageProperty<CudaStorage> m_storage;
};

}

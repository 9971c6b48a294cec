#pragma once

#include "ostra/Gpu.h"
#include "ostra/ManagedStorage.h"

namespace ostra
{

struct PointGridStorage : ostraManagedStorage
{};

/// The companion of a texture that has no OpenGL object behind it: a handle and its record, no more.
class PointGrid final : public GpuProperty
{
public:
    explicit PointGrid(Gpu* gpu) : GpuProperty(gpu) {}

    void print(const std::string& label) const { m_storage.print(label); }

private:
    ostraStorageProperty<PointGridStorage> m_storage;
};

}

#pragma once

#include "foundation/ErrorObject.h"
#include "io/sequence/output/SaveThread.h"

#include <memory>

namespace ostra
{
class Gpu;
}

namespace Kova
{

/// Owns the thread that saves rendered frames; in a decoder there is none.
class FileOutputManager : public ErrorObject
{
public:
    FileOutputManager() : ErrorObject("OutputManager") {}

    void setSaveThread(std::unique_ptr<SaveThread> thread) { m_saveThread = std::move(thread); }
    /// Null where there is none.
    SaveThread* saveThread() const { return m_saveThread.get(); }
    /// For outputs that are textures; null without a GPU.
    void setGpu(ostra::Gpu* gpu) { m_gpu = gpu; }
    ostra::Gpu* gpu() const { return m_gpu; }

private:
    ostra::Gpu* m_gpu = nullptr;
    std::unique_ptr<SaveThread> m_saveThread;
};

}

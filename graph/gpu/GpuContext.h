#pragma once

#include "foundation/ErrorObject.h"
#include "foundation/ErrorValue.h"
#include "ostra/Thread.h"

namespace Kova
{

/// A processor as the host's context manager knows it. Where the Gpu asks for a context of the library's own, this
/// holds one for as long as it lives; otherwise the manager hears nothing of it.
class GpuContext : public ostra::ostraCtxThread
{
public:
    /// The Gpu may be null.
    GpuContext(ostra::Gpu* gpu, const ErrorObject& log);
    GpuContext(const GpuContext&) = delete;
    GpuContext& operator=(const GpuContext&) = delete;
    ~GpuContext() override;

    void iterate() override {}

    /// Makes the context current: before a frame, and before anything that may delete OpenGL objects.
    ErrorValue use();
    /// Waits until all is drawn.
    void finish() const;

private:
    const ErrorObject& m_log;
};

}

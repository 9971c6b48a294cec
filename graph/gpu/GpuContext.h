#pragma once

#include "foundation/ErrorObject.h"
#include "foundation/ErrorValue.h"
#include "ostra/Thread.h"

namespace Kova
{

/// The OpenGL context of a graph processor. Where the Gpu has the flag UseOpenGlContext, this requests a context from
/// the host's context manager and releases it at its end. Otherwise the processor works in whichever context is
/// current.
class GpuContext : public ostra::ostraCtxThread
{
public:
    /// The Gpu may be null.
    GpuContext(ostra::Gpu* gpu, const ErrorObject& log);
    GpuContext(const GpuContext&) = delete;
    GpuContext& operator=(const GpuContext&) = delete;
    ~GpuContext() override;

    /// Never called: the base class only serves to name this object to the context manager.
    void iterate() override {}

    /// Makes the context current: before a frame, and before anything that may delete OpenGL objects.
    ErrorValue use();
    /// Waits until all is drawn.
    void finish() const;

private:
    const ErrorObject& m_log;
};

}

/*
 * Ties an OpenGL context to the lifetime of an object, and does nothing with the context manager
 * where usesOpenGlContext is false.
 */
#include "graph/gpu/GpuContext.h"

#include "ostra/Gl.h"
#include "ostra/Gpu.h"

namespace Kova
{

GpuContext::GpuContext(ostra::Gpu* gpu, const ErrorObject& log) : ostraCtxThread(gpu), m_log(log)
{
    if (!usesOpenGlContext())
        return;
    m_log.logDebug("ctor: (MetaGraph) Requesting OpenGL context");
    // A failed request is logged but doesn't stop the construction; callers learn of context
    // errors from use.
    if (const ErrorValue error = asResult([&] { return gpu->contextManager().requestContext(*this); }); error.isError())
        m_log.logDebug("%s", error.message());
}

GpuContext::~GpuContext()
{
    if (!usesOpenGlContext())
        return;
    // The log is held by reference and used here, so it must outlive this object.
    m_log.logDebug("dtor: (MetaGraph) Releasing OpenGL context");
    if (const ErrorValue error = asResult([&] { return gpu()->contextManager().releaseContext(*this); });
        error.isError())
        m_log.logError("%s", error.message());
}

ErrorValue GpuContext::use()
{
    if (!usesOpenGlContext())
        return {};
    return asResult([&] { return gpu()->contextManager().useContext(*this); });
}

void GpuContext::finish() const
{
    if (gpu())
        ostra::finish();
}

}

/*
 * Repeats a step until a stop is requested; where the Gpu uses OpenGL, the loop runs between
 * taking and releasing a context.
 */
#include "ostra/Thread.h"

#include "ostra/GlCall.h"
#include "ostra/Gpu.h"

namespace ostra
{

void ostraThread::run()
{
    while (!m_stopRequested)
        iterate();
}

bool ostraCtxThread::usesOpenGlContext() const
{
    return m_gpu && m_gpu->usesOpenGlContext();
}

void ostraCtxThread::prepare()
{
    if (usesOpenGlContext())
        m_gpu->contextManager().requestContext(*this);
}

void ostraCtxThread::run()
{
    if (!usesOpenGlContext())
        return ostraThread::run();
    ContextManager& manager = m_gpu->contextManager();
    manager.useContext(*this);
    // The guard releases the context even if a step throws.
    const AtScopeEnd release([&] { manager.releaseContext(*this); });
    ostraThread::run();
}

}

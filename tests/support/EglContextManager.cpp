/*
 * Makes OpenGL contexts that need no window or surface, and hands one to each thread object that
 * asks. They all belong to the one display that display() opens at its first call. The manager
 * notes each call, then finds the context by the thread object's address, so a request must come
 * before use and release. What EglContext throws while being made or made current comes back as an
 * ErrorValue.
 */
#include "support/EglContextManager.h"

#include <stdexcept>

#define EGL_NO_X11
#include <EGL/egl.h>
#include <EGL/eglext.h>

namespace Kova::test
{
namespace
{

void require(bool succeeded, const char* step)
{
    if (!succeeded)
        throw std::runtime_error(formatString("No off-screen OpenGL: %s failed (EGL error 0x%x)", step, eglGetError()));
}

/// It stays open until the process ends: loading the driver is the slow part.
EGLDisplay display()
{
    // If a step throws, the static stays unset and the next call tries again.
    static const EGLDisplay opened = [] {
        EGLDisplay surfaceless = eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
        require(eglInitialize(surfaceless, nullptr, nullptr), "eglInitialize");
        return surfaceless;
    }();
    // Each thread chooses its API for itself.
    eglBindAPI(EGL_OPENGL_API);
    return opened;
}

}

// display() also binds desktop OpenGL to the calling thread; without that, EGL would create an
// OpenGL ES context.
EglContext::EglContext() : m_context(eglCreateContext(display(), EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, nullptr))
{
    require(m_context != EGL_NO_CONTEXT, "eglCreateContext");
}

EglContext::~EglContext()
{
    // EGL puts off destroying a context that is still current, so it is detached first.
    if (isCurrent())
        makeNoneCurrent();
    eglDestroyContext(display(), m_context);
}

void EglContext::makeCurrent() const
{
    require(eglMakeCurrent(display(), EGL_NO_SURFACE, EGL_NO_SURFACE, m_context), "eglMakeCurrent");
}

bool EglContext::isCurrent() const
{
    return eglGetCurrentContext() == m_context;
}

void EglContext::makeNoneCurrent()
{
    eglMakeCurrent(display(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
}

ErrorValue EglContextManager::requestContext(ostra::ostraThread& thread)
{
    calls.push_back("request");
    // A second request from the same thread object succeeds and keeps the context it has.
    return asResult([&] { m_contexts.try_emplace(&thread); });
}

ErrorValue EglContextManager::useContext(ostra::ostraThread& thread)
{
    calls.push_back("use");
    const auto found = m_contexts.find(&thread);
    if (found == m_contexts.end())
        return ErrorValue("This thread object has no context.");
    return asResult([&] { found->second.makeCurrent(); });
}

ErrorValue EglContextManager::releaseContext(ostra::ostraThread& thread)
{
    calls.push_back("release");
    return m_contexts.erase(&thread) ? ErrorValue() : ErrorValue("This thread object has no context.");
}

}

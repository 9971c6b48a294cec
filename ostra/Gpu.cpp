/*
 * Settles which context manager a resource or a Gpu works with, and what a Gpu takes over when it
 * is assigned.
 */
#include "ostra/Gpu.h"

namespace ostra
{

GpuProperty& GpuProperty::operator=(const GpuProperty& other)
{
    if (!m_gpu)
        m_gpu = other.m_gpu;
    else if (other.m_gpu && other.m_gpu != m_gpu)
        *m_gpu = *other.m_gpu;
    return *this;
}

ContextManager& GpuProperty::contextManager() const
{
    // A default Gpu has neither kind of manager, so this call throws.
    return m_gpu ? m_gpu->contextManager() : Gpu().contextManager();
}

Gpu& Gpu::operator=(const Gpu& other)
{
    // The texture and memory managers aren't copied, since they point back to their own Gpu.
    m_contextManager = other.m_contextManager;
    m_ownedContextManager = other.m_ownedContextManager;
    m_flags = other.m_flags;
    return *this;
}

ContextManager& Gpu::contextManager() const
{
    if (ContextManager* manager = m_contextManager ? m_contextManager : m_ownedContextManager.get())
        return *manager;
    throw Kova::ErrorValue("internal error: OpenGL context manager is null");
}

}

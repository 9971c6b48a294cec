#pragma once

#include "ostra/ContextManager.h"

#include <cstdint>
#include <memory>

namespace ostra
{

class Gpu;

/// The Gpu that a resource belongs to and must not outlive. Without one a handle can be passed around, but no texture
/// can be created through it.
class GpuProperty
{
public:
    explicit GpuProperty(Gpu* gpu) : m_gpu(gpu) {}
    GpuProperty(const GpuProperty&) = default;
    /// Stays with its own Gpu, which takes over the settings of the other's.
    GpuProperty& operator=(const GpuProperty& other);

    Gpu* gpu() const { return m_gpu; }

protected:
    ~GpuProperty() = default;

    /// Throws where there is none.
    ContextManager& contextManager() const;

private:
    Gpu* m_gpu;
};

/// Handles own their textures and memory, so a manager has nothing to set up.
class ostraManager : public GpuProperty
{
public:
    using GpuProperty::GpuProperty;

    Kova::ErrorValue create() { return {}; }
};
using ostraTextureManager = ostraManager;
using ostraMemoryManager = ostraManager;

/// The context holder: one for each decoder, shared by all its GPU nodes.
class Gpu
{
public:
    enum Flag : std::uint32_t
    {
        FirstComputeCapability = 1,
        SecondComputeCapability = 2,
        /// The library asks the context manager for a context of its own; otherwise it works in the current one.
        UseOpenGlContext = 4
    };

    Gpu() = default;
    /// The manager is borrowed.
    explicit Gpu(ContextManager* contextManager, std::uint32_t flags = 0)
        : m_contextManager(contextManager), m_flags(flags)
    {}
    Gpu(const Gpu& other) { *this = other; }
    Gpu& operator=(const Gpu& other);

    /// A manager for where none is borrowed. It lives as long as this Gpu and its copies.
    void setOwnedContextManager(std::shared_ptr<ContextManager> manager) { m_ownedContextManager = std::move(manager); }
    /// Throws where there is none.
    ContextManager& contextManager() const;
    std::uint32_t flags() const { return m_flags; }
    bool usesOpenGlContext() const { return (m_flags & UseOpenGlContext) != 0; }

    ostraTextureManager& textureManager() { return m_textureManager; }
    ostraMemoryManager& memoryManager() { return m_memoryManager; }

private:
    ContextManager* m_contextManager = nullptr;
    std::shared_ptr<ContextManager> m_ownedContextManager;
    ostraTextureManager m_textureManager{this};
    ostraMemoryManager m_memoryManager{this};
    std::uint32_t m_flags = 0;
};

}

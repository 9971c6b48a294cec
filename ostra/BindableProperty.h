#pragma once

#include "ostra/Gl.h"
#include "ostra/ManagedStorage.h"

namespace ostra
{

struct BindableStorage;

/// Binding with nesting: only the outermost pair reaches OpenGL. All copies of a resource count together.
class BindableProperty
{
public:
    /// Only textures heed the unit. After a failure the resource is bound as it was before.
    ErrorValue bind(int unit = 0) const;
    /// The resource is unbound even where this reports an OpenGL error.
    ErrorValue unbind() const;

protected:
    BindableProperty();
    BindableProperty(const BindableProperty&) = default;
    BindableProperty& operator=(const BindableProperty&) = default;
    ~BindableProperty() = default;

private:
    virtual ErrorValue bindResource(int unit) const = 0;
    virtual ErrorValue unbindResource(int unit) const = 0;

    ostraStorageProperty<BindableStorage> m_binding;
};

/// Binds a resource, which must outlive it, for a scope; throws where that fails.
class scoped_bind
{
public:
    explicit scoped_bind(const BindableProperty& resource, int unit = 0) : m_resource(resource)
    {
        resource.bind(unit).throwIfError();
    }
    explicit scoped_bind(const BindableProperty&&, int = 0) = delete;
    scoped_bind(const scoped_bind&) = delete;
    scoped_bind& operator=(const scoped_bind&) = delete;
    ~scoped_bind() { m_resource.unbind(); }

private:
    const BindableProperty& m_resource;
};

}

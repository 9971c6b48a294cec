#pragma once

#include "ostra/Texture.h"

namespace ostra
{

struct PixelBufferStorage;

/// The memory through which a texture is read back or written.
class PixelBuffer final : public GpuProperty, public BindableProperty
{
public:
    explicit PixelBuffer(Gpu* gpu);

    /// Makes a new buffer of the texture's size. It keeps no reference to the texture.
    ErrorValue assign(const Texture& texture, MapMode mode);
    void print(const std::string& label) const;

private:
    friend class Texture;

    /// These need the buffer to be bound. Renewing lets go of the content, so that the driver need not wait for it.
    void renew() const;
    void* map() const;
    void unmap() const;

    ErrorValue bindResource(int unit) const override;
    ErrorValue unbindResource(int unit) const override;

    ostraStorageProperty<PixelBufferStorage> m_storage;
};

}

#pragma once

#include "ostra/Texture.h"

#include <vector>

namespace ostra
{

struct FrameBufferStorage;

/// While it is bound, drawing goes into its textures, in pixel coordinates that start at the top left.
class FrameBuffer final : public GpuProperty, public BindableProperty
{
public:
    explicit FrameBuffer(Gpu* gpu);

    /// Replaces what was attached before. The frame buffer does not keep the textures alive.
    ErrorValue attach(const std::vector<Texture>& textures);
    ErrorValue attach(const Texture& texture) { return attach(std::vector<Texture>{texture}); }

    unsigned name() const;
    void print(const std::string& label) const;

private:
    ErrorValue bindResource(int unit) const override;
    ErrorValue unbindResource(int unit) const override;

    ostraStorageProperty<FrameBufferStorage> m_storage;
};

}

#pragma once

#include "ostra/BindableProperty.h"
#include "ostra/Gpu.h"
#include "ostra/TextureFormat.h"

#include <cstddef>
#include <string>

namespace ostra
{

class FrameBuffer;
class PixelBuffer;
struct TextureStorage;

enum class MapMode
{
    Read,
    Write
};

/// "READ" or "WRITE".
const char* mapModeName(MapMode mode);

/// How a texture is read between and beyond its texels.
struct Sampling
{
    gl::Enum minFilter = gl::nearest;
    gl::Enum magFilter = gl::nearest;
    gl::Enum wrapS = gl::clampToEdge;
    gl::Enum wrapT = gl::clampToEdge;
};

/// A handle on a 2D, rectangle or 3D texture; copies denote the same one. It is created once: for another size or
/// format, assign a new handle. An uncreated handle makes no OpenGL call.
class Texture : public GpuProperty, public BindableProperty
{
public:
    explicit Texture(Gpu* gpu);
    Texture(const Texture&) = default;
    Texture& operator=(const Texture&) = default;
    virtual ~Texture() = default;

    /// A 3D texture is a cube with the width as its edge.
    ErrorValue create(int width, int height, const ostraTextureInternalFormat& internalFormat,
                      const ostraTextureExternalFormat& externalFormat, gl::Enum target = gl::textureRectangle,
                      const Sampling& sampling = {});
    /// With 16-bit integers.
    ErrorValue create(int width, int height, int planes, gl::Enum target = gl::textureRectangle,
                      const Sampling& sampling = {});
    /// With the formats and the target of the other; it filters linearly when it is reduced.
    ErrorValue createLike(int width, int height, const Texture& other);

    /// Adopts a rectangle texture, which is deleted with the last handle like any other.
    ErrorValue mapExisting(unsigned name, int width, int height, int planes,
                           const ostraTextureInternalFormat& internalFormat,
                           const ostraTextureExternalFormat& externalFormat);
    ErrorValue mapExisting(unsigned name, int width, int height, int planes);

    bool isCreated() const;
    unsigned name() const;
    int width() const;
    int height() const;
    int planes() const;
    gl::Enum target() const;
    const ostraTextureInternalFormat& internalFormat() const;
    const ostraTextureExternalFormat& externalFormat() const;
    /// Equal exactly for handles on the same texture.
    int storageId() const;
    /// Of all texels in the external format.
    std::size_t byteSize() const;
    /// The sampler's name in generated shader texts.
    std::string uniformName() const;
    std::string description() const;
    void print(const std::string& label) const;

    /// These are made at the first use and live with the texture; they throw where that fails.
    FrameBuffer& frameBuffer() const;
    PixelBuffer& packBuffer() const;
    PixelBuffer& unpackBuffer() const;

    /// Draws a quad of this texture's size and texture coordinates, with the texture bound on the unit; without a unit
    /// it binds nothing.
    ErrorValue render(int unit = -1) const;
    ErrorValue stretch(float width, float height) const;
    /// These throw their errors.
    Texture scaledCopy(int width, int height) const;
    Texture clone() const { return scaledCopy(width(), height()); }

    /// The data are `byteSize` bytes in the external format, without gaps between the rows.
    ErrorValue upload(const void* data);
    /// Gives memory of the same layout, valid until `unmap`. What was written reaches the texture at `unmap`.
    ErrorValue map(MapMode mode, void*& memory) const;
    ErrorValue unmap(MapMode mode) const;

private:
    ErrorValue bindResource(int unit) const override;
    ErrorValue unbindResource(int unit) const override;

    void allocate(const Sampling& sampling);
    PixelBuffer& pixelBuffer(MapMode mode) const;

    ostraStorageProperty<TextureStorage> m_storage;
};

}

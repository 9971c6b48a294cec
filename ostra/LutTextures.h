#pragma once

#include "ostra/GlslText.h"
#include "ostra/Texture.h"

#include <cstdint>

namespace ostra
{

/// A table of 65536 entries as a rectangle texture of 256 x 256; `upload` takes them in their order.
class ostra1DLUT : public Texture
{
public:
    using Texture::Texture;

    /// For 16-bit integers.
    ErrorValue create();
    /// The entries are uploaded as floats where the format holds floats, else as 16-bit integers.
    ErrorValue create(gl::Enum internalFormat);

    /// x is the index divided by 256.
    std::string glslLookup(const std::string& x, const std::string& target) const;
};

/// A cube of integers as a 3D texture with one float for each vertex.
class ostra3DLUT : public Texture
{
public:
    using Texture::Texture;

    /// Has nothing to do: the first upload makes the texture.
    ErrorValue create() { return {}; }
    /// Vertex (i, j, k) stands at (i * N + j) * N + k. Another N than before gives a new texture, and with it a new
    /// uniform name.
    ErrorValue upload(const std::int32_t* values, int verticesPerAxis);

    int verticesPerAxis() const { return isCreated() ? width() : 4; }
    std::string glslMacros(const std::string& index, const std::string& result, CubeInterpolation interpolation) const;
};

}

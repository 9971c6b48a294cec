/*
 * Creates the textures behind the 1D and 3D lookup tables and passes their uniform names to the
 * functions that write the GLSL reading them.
 */
#include "ostra/LutTextures.h"

#include <vector>

namespace ostra
{

ErrorValue ostra1DLUT::create()
{
    return create(gl::r16);
}

ErrorValue ostra1DLUT::create(gl::Enum internalFormat)
{
    const ostraTextureInternalFormat internal(internalFormat);
    // Floats must take 2 or 4 bytes per texel; the size of an integer format isn't checked.
    const bool isBad = internal.isFloat() && internal.bytesPerTexel() != 2 && internal.bytesPerTexel() != 4;
    const ostraTextureExternalFormat external(gl::red, internal.isFloat() ? gl::singleFloat : gl::unsignedShort);
    ErrorValue result = isBad ? ErrorValue("Bad format") : Texture::create(256, 256, internal, external);
    return result.addContext("Error creating 1d lut.");
}

std::string ostra1DLUT::glslLookup(const std::string& x, const std::string& target) const
{
    return ostra::glslLookup(uniformName(), x, target);
}

ErrorValue ostra3DLUT::upload(const std::int32_t* values, int verticesPerAxis)
{
    if (verticesPerAxis < 2)
        return ErrorValue("Invalid 3D LUT: insufficent number of vertices (%d)", verticesPerAxis);
    return Kova::asResult([&] {
        // A texture keeps its size, so another vertex count starts over with a fresh handle, for
        // which the next step creates the texture.
        if (isCreated() && width() != verticesPerAxis)
            *this = ostra3DLUT(gpu());
        if (!isCreated())
            Texture::create(verticesPerAxis, 0, ostraTextureInternalFormat(gl::luminance32F),
                            {gl::red, gl::singleFloat}, gl::texture3D)
                .throwIfError();
        // The caller must supply N * N * N values: for 33 vertices per axis, 143748 bytes / 4 =
        // 35937.
        const std::vector<float> floats(values, values + byteSize() / sizeof(float));
        return Texture::upload(floats.data());
    });
}

std::string ostra3DLUT::glslMacros(const std::string& index, const std::string& result,
                                   CubeInterpolation interpolation) const
{
    return ostra::glslMacros(uniformName(), verticesPerAxis(), index, result, interpolation);
}

}

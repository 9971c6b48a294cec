#pragma once

#include "ostra/Gl.h"

namespace ostra
{

/// How the GPU holds the texels.
class ostraTextureInternalFormat
{
public:
    ostraTextureInternalFormat() = default;
    explicit ostraTextureInternalFormat(gl::Enum format) { set(format); }

    /// Integers for 8 and 16 bits, floats for 32. After a failure the format is the old one.
    ErrorValue choose(int planes, int bitsPerColor);
    ErrorValue set(gl::Enum format);

    gl::Enum format() const { return m_format; }
    /// 0 for a format that this layer doesn't know.
    int planes() const { return m_planes; }
    bool isFloat() const;
    int bytesPerTexel() const;
    const char* name() const;

    bool operator==(const ostraTextureInternalFormat& other) const { return m_format == other.m_format; }
    bool operator!=(const ostraTextureInternalFormat& other) const { return !(*this == other); }

private:
    gl::Enum m_format = 0;
    int m_planes = 0;
};

/// How the texels lie in memory on their way to and from the GPU.
class ostraTextureExternalFormat
{
public:
    ostraTextureExternalFormat() = default;
    ostraTextureExternalFormat(gl::Enum format, gl::Enum type) : m_format(format), m_type(type) {}

    /// Sets the format and the type as far as each can be chosen.
    ErrorValue choose(int planes, int bitsPerColor);
    ErrorValue set(gl::Enum format, gl::Enum type);

    gl::Enum format() const { return m_format; }
    gl::Enum type() const { return m_type; }
    int components() const;
    int bytesPerPixel() const;
    const char* formatName() const;
    const char* typeName() const;

    bool operator==(const ostraTextureExternalFormat& other) const
    {
        return m_format == other.m_format && m_type == other.m_type;
    }
    bool operator!=(const ostraTextureExternalFormat& other) const { return !(*this == other); }

private:
    gl::Enum m_format = 0;
    gl::Enum m_type = 0;
};

}

/*
 * Maps plane counts and bit depths to OpenGL formats, and formats back to their names and sizes.
 * Both directions work from constant tables: `Choice` picks the formats for a request, and `rowOf`
 * finds the row that describes a given value. The two format classes keep only the chosen values
 * and look up the rest on demand, so a value unknown to the tables is accepted and described by a
 * fallback row.
 */
#include "ostra/TextureFormat.h"

#include <algorithm>

#include <epoxy/gl.h>

namespace ostra
{
namespace
{

struct InternalFormat
{
    GLenum value;
    int planes;
    int bytesPerTexel;
    bool isFloat;
    const char* name;
};

/// A pixel format with its components, or a pixel type with its bytes.
struct ExternalProperty
{
    GLenum value;
    int size;
    const char* name;
};

/// The last row stands for all that are not listed.
template <class Row, std::size_t count>
const Row& rowOf(const Row (&table)[count], GLenum value)
{
    // The search stops before the last row, and a miss returns exactly that position, so the
    // result can be dereferenced even for unknown values. New rows must go above the last one. The
    // reference stays valid because the tables are static.
    return *std::find_if(table, table + count - 1, [&](const Row& row) { return row.value == value; });
}

const InternalFormat& internalFormat(GLenum format)
{
    // An unknown format counts as 0 planes but 1 byte per texel.
    static constexpr InternalFormat table[] = {{GL_RED, 1, 1, false, "1-Channel 8-Bit int"},
                                               {GL_R16, 1, 2, false, "1-Channel 16-Bit int"},
                                               {GL_INTENSITY8, 1, 1, false, "Intensity 8-Bit int"},
                                               {GL_INTENSITY16, 1, 2, false, "Intensity 16-Bit int"},
                                               {GL_RGB8, 3, 3, false, "RGB 8-Bit int"},
                                               {GL_RGB16, 3, 6, false, "RGB 16-Bit int"},
                                               {GL_RGBA8, 4, 4, false, "RGBA 8-Bit int"},
                                               {GL_RGBA16, 4, 8, false, "RGBA 16-Bit int"},
                                               {GL_INTENSITY32F_ARB, 1, 4, true, "Intensity 32-Bit float"},
                                               {GL_LUMINANCE32F_ARB, 1, 4, true, "Luminance 32-Bit float"},
                                               {GL_LUMINANCE16F_ARB, 1, 2, true, "Luminance 16-Bit float"},
                                               {GL_RGB16F_ARB, 3, 6, true, "RGB 16-Bit float"},
                                               {GL_RGB32F_ARB, 3, 12, true, "RGB 32-Bit float"},
                                               {GL_RGBA16F_ARB, 4, 8, true, "RGBA 16-Bit float"},
                                               {GL_RGBA32F_ARB, 4, 16, true, "RGBA 32-Bit float"},
                                               {0, 0, 1, false, "Unknown"}};
    return rowOf(table, format);
}

const ExternalProperty& pixelFormat(GLenum format)
{
    // The fallback has size 1, as in the type table, so the product in `bytesPerPixel` doesn't
    // become 0.
    static constexpr ExternalProperty table[] = {
        {GL_RED, 1, "R"},   {GL_GREEN, 1, "G"},   {GL_BLUE, 1, "B"},    {GL_LUMINANCE, 1, "Luminance"},
        {GL_RGB, 3, "RGB"}, {GL_RGBA, 4, "RGBA"}, {GL_BGRA, 4, "BGRA"}, {0, 1, "Unknown"}};
    return rowOf(table, format);
}

const ExternalProperty& pixelType(GLenum type)
{
    static constexpr ExternalProperty table[] = {{GL_UNSIGNED_BYTE, 1, "unsigned byte"},
                                                 {GL_UNSIGNED_SHORT, 2, "unsigned short"},
                                                 {GL_UNSIGNED_INT, 4, "unsigned int"},
                                                 {GL_FLOAT, 4, "float"},
                                                 {GL_DOUBLE, 1, "double"}, // no pixel type: it only has a name
                                                 {GL_HALF_FLOAT, 2, "half float"},
                                                 {0, 1, "Unknown"}};
    return rowOf(table, type);
}

/// The formats for a plane count and a depth; 0 for what can't be chosen.
struct Choice
{
    // The clamp keeps the byte count between 1 and 4, so the table indices below stay in range.
    // Depths are rounded up to whole bytes: 12 bits give (12 + 7) / 8 = 2, and 40 bits are clamped
    // to 32 and give 4.
    Choice(int planeCount, int bitsPerColor)
        : planes(planeCount), bytesPerColor((std::clamp(bitsPerColor, 1, 32) + 7) / 8)
    {
        static constexpr struct
        {
            int planes;
            GLenum format;
            // Indexed by bytes per color minus 1. Three bytes have no format, hence the 0 in third
            // place.
            GLenum internalByBytes[4];
        } layouts[] = {{1, GL_RED, {GL_RED, GL_R16, 0, GL_LUMINANCE32F_ARB}},
                       {3, GL_RGB, {GL_RGB8, GL_RGB16, 0, GL_RGB32F_ARB}},
                       {4, GL_RGBA, {GL_RGBA8, GL_RGBA16, 0, GL_RGBA32F_ARB}}};
        static constexpr GLenum typeByBytes[] = {GL_UNSIGNED_BYTE, GL_UNSIGNED_SHORT, 0, GL_FLOAT};

        // The type depends on the depth alone and the format on the planes alone, so one can be
        // found without the other. Two planes with 16 bits give GL_UNSIGNED_SHORT, while `format`
        // and `internal` stay 0.
        type = typeByBytes[bytesPerColor - 1];
        for (const auto& layout : layouts)
            if (layout.planes == planes) {
                format = layout.format;
                internal = layout.internalByBytes[bytesPerColor - 1];
            }
    }

    // Looks at the plane count only; `bytesError` covers the depth. The callers decide which of
    // the two is reported when both are wrong.
    ErrorValue planesError() const
    {
        return format ? ErrorValue()
                      : ErrorValue("Unhandled color plane count (color planes: %d, bytes per color: %d)", planes,
                                   bytesPerColor);
    }
    ErrorValue bytesError() const
    {
        return type ? ErrorValue()
                    : ErrorValue("Unhandled bytes per color (color planes: %d, bytes per color: %d)", planes,
                                 bytesPerColor);
    }

    int planes;
    int bytesPerColor;
    GLenum internal = 0;
    GLenum format = 0;
    GLenum type = 0;
};

}

// A wrong plane count is reported before a wrong depth. Four planes with 16 bits give GL_RGBA16;
// with 24 bits `internal` is 0, so the old format stays and the depth is reported.
ErrorValue ostraTextureInternalFormat::choose(int planes, int bitsPerColor)
{
    const Choice choice(planes, bitsPerColor);
    m_planes = planes;
    if (choice.internal)
        m_format = choice.internal;
    return (choice.format ? choice.bytesError() : choice.planesError())
        .addContext("Error choosing internal pixel format.");
}

// Doesn't fail: an unlisted format is stored as it is, with 0 planes.
ErrorValue ostraTextureInternalFormat::set(gl::Enum format)
{
    m_format = format;
    m_planes = internalFormat(format).planes;
    return {};
}

bool ostraTextureInternalFormat::isFloat() const
{
    return internalFormat(m_format).isFloat;
}

int ostraTextureInternalFormat::bytesPerTexel() const
{
    return internalFormat(m_format).bytesPerTexel;
}

const char* ostraTextureInternalFormat::name() const
{
    return internalFormat(m_format).name;
}

// Here a wrong depth is reported before a wrong plane count. Four planes with 24 bits set the
// format to GL_RGBA, keep the old type and return the error, so a failed call can still change the
// object.
ErrorValue ostraTextureExternalFormat::choose(int planes, int bitsPerColor)
{
    const Choice choice(planes, bitsPerColor);
    if (choice.format)
        m_format = choice.format;
    if (choice.type)
        m_type = choice.type;
    return (choice.type ? choice.planesError() : choice.bytesError())
        .addContext("Error choosing external pixel format.");
}

ErrorValue ostraTextureExternalFormat::set(gl::Enum format, gl::Enum type)
{
    *this = {format, type};
    return {};
}

int ostraTextureExternalFormat::components() const
{
    return pixelFormat(m_format).size;
}

// GL_RGBA with GL_UNSIGNED_SHORT gives 4 * 2 = 8 bytes.
int ostraTextureExternalFormat::bytesPerPixel() const
{
    return components() * pixelType(m_type).size;
}

const char* ostraTextureExternalFormat::formatName() const
{
    return pixelFormat(m_format).name;
}

const char* ostraTextureExternalFormat::typeName() const
{
    return pixelType(m_type).name;
}

}

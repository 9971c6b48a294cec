#pragma once

#include "foundation/ErrorValue.h"

/// The OpenGL constants that users of this layer name. The loader's header is too large for other headers to include.
namespace ostra::gl
{

using Enum = unsigned int;

constexpr Enum texture2D = 0x0DE1, textureRectangle = 0x84F5, texture3D = 0x806F;
constexpr Enum nearest = 0x2600, linear = 0x2601;
constexpr Enum clampToEdge = 0x812F, repeat = 0x2901;

// Pixel formats and pixel types.
constexpr Enum red = 0x1903, rgb = 0x1907, rgba = 0x1908, luminance = 0x1909, bgra = 0x80E1;
constexpr Enum unsignedByte = 0x1401, unsignedShort = 0x1403, unsignedInt = 0x1405;
constexpr Enum halfFloat = 0x140B, singleFloat = 0x1406;

// Internal formats.
constexpr Enum r16 = 0x822A, luminance16F = 0x881E, luminance32F = 0x8818;
constexpr Enum rgb8 = 0x8051, rgb16 = 0x8054, rgb16F = 0x881B, rgb32F = 0x8815;
constexpr Enum rgba8 = 0x8058, rgba16 = 0x805B, rgba16F = 0x881A, rgba32F = 0x8814;

}

namespace ostra
{

using Kova::ErrorValue;

/// Whether the calling thread has an OpenGL context. The first call loads the OpenGL library.
bool hasCurrentContext();

/// While one lives, its thread counts as having no context, so handles that end delete nothing. This is for handles
/// whose own context can't be made current: in another one, their names stand for somebody else's objects.
class ForeignContextScope
{
public:
    ForeignContextScope();
    ForeignContextScope(const ForeignContextScope&) = delete;
    ForeignContextScope& operator=(const ForeignContextScope&) = delete;
    ~ForeignContextScope();
};

/// Takes the pending OpenGL errors and returns the last of them.
ErrorValue glErrorStatus();
/// The same, thrown.
void checkGlError();

/// Waits until all commands are carried out; nothing without a context.
void finish();

/// Keeps the matrix of the current matrix mode.
class scoped_matrix
{
public:
    scoped_matrix();
    scoped_matrix(const scoped_matrix&) = delete;
    scoped_matrix& operator=(const scoped_matrix&) = delete;
    ~scoped_matrix();
};

}

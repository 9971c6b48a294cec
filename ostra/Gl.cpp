/*
 * Holds the header's constants to the loader's own at compile time, and answers whether a context
 * can be used and which errors are pending. hasCurrentContext combines a count kept for each
 * thread with what the loader reports. checkGlError throws what glErrorStatus has collected.
 */
#include "ostra/Gl.h"

#include <epoxy/gl.h>

namespace ostra
{

static_assert(std::is_same_v<gl::Enum, GLenum>);
static_assert(gl::texture2D == GL_TEXTURE_2D && gl::textureRectangle == GL_TEXTURE_RECTANGLE_ARB &&
              gl::texture3D == GL_TEXTURE_3D);
static_assert(gl::nearest == GL_NEAREST && gl::linear == GL_LINEAR);
static_assert(gl::clampToEdge == GL_CLAMP_TO_EDGE && gl::repeat == GL_REPEAT);
static_assert(gl::red == GL_RED && gl::rgb == GL_RGB && gl::rgba == GL_RGBA && gl::luminance == GL_LUMINANCE &&
              gl::bgra == GL_BGRA);
static_assert(gl::unsignedByte == GL_UNSIGNED_BYTE && gl::unsignedShort == GL_UNSIGNED_SHORT &&
              gl::unsignedInt == GL_UNSIGNED_INT && gl::halfFloat == GL_HALF_FLOAT && gl::singleFloat == GL_FLOAT);
static_assert(gl::r16 == GL_R16 && gl::luminance16F == GL_LUMINANCE16F_ARB && gl::luminance32F == GL_LUMINANCE32F_ARB);
static_assert(gl::rgb8 == GL_RGB8 && gl::rgb16 == GL_RGB16 && gl::rgb16F == GL_RGB16F && gl::rgb32F == GL_RGB32F);
static_assert(gl::rgba8 == GL_RGBA8 && gl::rgba16 == GL_RGBA16 && gl::rgba16F == GL_RGBA16F &&
              gl::rgba32F == GL_RGBA32F);

namespace
{

// A count and not a flag, so that scopes can nest: when two are open and one ends, the thread
// still counts as having no context.
thread_local int foreignContextScopes = 0;

ErrorValue describe(GLenum error)
{
    static constexpr std::pair<GLenum, const char*> texts[] = {
        {GL_INVALID_ENUM, "GL_ERROR: Invalid enum"},
        {GL_INVALID_VALUE, "GL_ERROR: Invalid value"},
        {GL_INVALID_OPERATION, "GL_ERROR: Invalid operation"},
        {GL_STACK_OVERFLOW, "GL_ERROR: Stack overflow"},
        {GL_STACK_UNDERFLOW, "GL_ERROR: Stack underflow"},
        {GL_OUT_OF_MEMORY, "GL_ERROR: Out of memory"},
        {GL_INVALID_FRAMEBUFFER_OPERATION, "GL_ERROR: Invalid framebuffer operation"},
        {GL_TABLE_TOO_LARGE, "GL_ERROR: Table too large"}};
    for (const auto& [code, text] : texts)
        if (code == error)
            return ErrorValue(text);
    return ErrorValue("GL_ERROR: Unknown error %d", error);
}

}

bool hasCurrentContext()
{
    // The count is asked first, so the loader isn't called while a foreign scope lives. It gives
    // version 0 where no context is current.
    return foreignContextScopes == 0 && epoxy_gl_version() != 0;
}

ForeignContextScope::ForeignContextScope()
{
    ++foreignContextScopes;
}

ForeignContextScope::~ForeignContextScope()
{
    --foreignContextScopes;
}

ErrorValue glErrorStatus()
{
    // Without a context some drivers report an error for ever.
    constexpr int maxErrors = 64;
    ErrorValue last;
    // Several errors can be pending and each glGetError takes one, so the loop runs until none is
    // left. If it yields GL_INVALID_ENUM and then GL_INVALID_VALUE, the second is returned.
    for (int i = 0; i < maxErrors; ++i) {
        const GLenum error = glGetError();
        if (error == GL_NO_ERROR)
            break;
        last = describe(error);
    }
    return last;
}

void checkGlError()
{
    glErrorStatus().throwIfError();
}

void finish()
{
    if (hasCurrentContext())
        glFinish();
}

scoped_matrix::scoped_matrix()
{
    glPushMatrix();
}

scoped_matrix::~scoped_matrix()
{
    glPopMatrix();
}

}

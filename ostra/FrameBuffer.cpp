/*
 * Collects textures as colour attachments of one OpenGL frame buffer object, and switches drawing
 * over to it and back. attach builds the object and records its size and number of attachments.
 * Binding fails while that number is 0; otherwise startDrawing saves the state that endDrawing
 * restores. These two must run in pairs, since they push and pop the attribute stack and both
 * matrix stacks. Exceptions thrown on the way are turned into returned errors by glResult.
 */
#include "ostra/FrameBuffer.h"

#include "ostra/GlCall.h"

#include <algorithm>
#include <array>
#include <numeric>

#include <epoxy/gl.h>

namespace ostra
{

struct FrameBufferStorage : ostraManagedStorage
{
    ~FrameBufferStorage() override { release(); }

    void release()
    {
        // Without a usable context the name is only forgotten, as no delete call could reach its
        // object.
        if (name != 0 && hasCurrentContext())
            glDeleteFramebuffers(1, &name);
        name = 0;
        attachments = width = height = 0;
    }

    GLuint name = 0;
    int attachments = 0; ///< 0 until the frame buffer is complete
    int width = 0;
    int height = 0;
};

namespace
{

constexpr int maxAttachments = 16;

void checkTextures(const std::vector<Texture>& textures)
{
    GLint limit = 0;
    glGetIntegerv(GL_MAX_COLOR_ATTACHMENTS, &limit);
    // startDrawing lists the buffers in an array of maxAttachments, so a driver that allows 32 is
    // still held to 16.
    limit = std::min(limit, maxAttachments);
    checkGlError();
    if (textures.empty())
        throw ErrorValue("Could not assign empty texture list.");
    if (textures.size() > static_cast<std::size_t>(limit))
        throw ErrorValue("Could not attach %zu textures to framebuffer. The hardware supports only %u attachments.",
                         textures.size(), limit);
    for (std::size_t i = 0; i < textures.size(); ++i)
        if (!textures[i].isCreated())
            throw ErrorValue("Could not assign texture %u. The texture is invalid.", i);
}

void checkStatus()
{
    static constexpr std::pair<GLenum, const char*> texts[] = {
        {GL_FRAMEBUFFER_INCOMPLETE_ATTACHMENT_EXT, "Framebuffer incomplete attachment."},
        {GL_FRAMEBUFFER_INCOMPLETE_MISSING_ATTACHMENT_EXT, "Framebuffer incomplete missing attachment."},
        {GL_FRAMEBUFFER_INCOMPLETE_DIMENSIONS_EXT, "Wrong dimensions. All dimensions must match."},
        {GL_FRAMEBUFFER_INCOMPLETE_FORMATS_EXT, "Wrong formats. All formats must match."},
        {GL_FRAMEBUFFER_INCOMPLETE_DRAW_BUFFER_EXT, "Framebuffer incomplete draw buffer."},
        {GL_FRAMEBUFFER_INCOMPLETE_READ_BUFFER_EXT, "Framebuffer incomplete read buffer."},
        {GL_FRAMEBUFFER_UNSUPPORTED_EXT, "Framebuffer unsupported for this type of texture."}};
    const GLenum status = glCheckFramebufferStatus(GL_FRAMEBUFFER);
    if (status == GL_FRAMEBUFFER_COMPLETE)
        return;
    for (const auto& [code, text] : texts)
        if (code == status)
            throw ErrorValue(text);
    throw ErrorValue("Error creating framebuffer. Unknown error %d.", status);
}

void build(FrameBufferStorage& storage, const std::vector<Texture>& textures)
{
    // Declared before the checks, so that the binding is also dropped when one of them throws.
    const AtScopeEnd unbind([] { glBindFramebuffer(GL_FRAMEBUFFER, 0); });
    checkTextures(textures);
    glGenFramebuffers(1, &storage.name);
    if (storage.name == 0)
        throw ErrorValue("Could not generate framebuffer.");
    glBindFramebuffer(GL_FRAMEBUFFER, storage.name);
    GLenum attachment = GL_COLOR_ATTACHMENT0;
    for (const Texture& texture : textures) {
        glFramebufferTexture2D(GL_FRAMEBUFFER, attachment++, texture.target(), texture.name(), 0);
        // Checked after each texture, so building stops at the first one that doesn't fit.
        checkStatus();
        storage.width = std::max(storage.width, texture.width());
        storage.height = std::max(storage.height, texture.height());
    }
    checkGlError();
    // Set last, because any number but 0 tells bindResource that the object is complete.
    storage.attachments = static_cast<int>(textures.size());
}

void pushIdentity(GLenum matrixMode)
{
    glMatrixMode(matrixMode);
    glPushMatrix();
    glLoadIdentity();
}

void startDrawing(const FrameBufferStorage& storage)
{
    // Saved before the bind and restored by endDrawing after the unbind, because the choice of
    // draw buffers belongs to whichever frame buffer is bound at the time.
    glPushAttrib(GL_SCISSOR_BIT | GL_COLOR_BUFFER_BIT | GL_VIEWPORT_BIT | GL_STENCIL_BUFFER_BIT);
    glBindFramebuffer(GL_FRAMEBUFFER, storage.name);
    glViewport(0, 0, storage.width, storage.height);
    pushIdentity(GL_PROJECTION);
    // The bottom is the height and the top is 0, so y runs downwards: with a height of 480, y = 0
    // is the upper edge.
    glOrtho(0, storage.width, storage.height, 0, -1.0, 1.0);
    pushIdentity(GL_MODELVIEW);
    glDisable(GL_SCISSOR_TEST);
    std::array<GLenum, maxAttachments> buffers;
    std::iota(buffers.begin(), buffers.end(), GLenum(GL_COLOR_ATTACHMENT0));
    // Two textures enable GL_COLOR_ATTACHMENT0 and GL_COLOR_ATTACHMENT1; the rest of the array is
    // ignored.
    glDrawBuffers(storage.attachments, buffers.data());
}

void endDrawing()
{
    // Each stack is selected again before its pop, since drawing may have left another matrix
    // mode.
    glMatrixMode(GL_PROJECTION);
    glPopMatrix();
    glMatrixMode(GL_MODELVIEW);
    glPopMatrix();
    glFinish();
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    glPopAttrib();
}

}

FrameBuffer::FrameBuffer(Gpu* gpu) : GpuProperty(gpu) {}

ErrorValue FrameBuffer::attach(const std::vector<Texture>& textures)
{
    // The old object goes first, so a failed attach leaves the frame buffer empty instead of
    // keeping its former textures.
    m_storage->release();
    ErrorValue result = glResult([&] { build(*m_storage, textures); });
    if (result.isError())
        m_storage->release();
    return result.addContext("Error creating framebuffer.");
}

unsigned FrameBuffer::name() const
{
    return m_storage->name;
}

void FrameBuffer::print(const std::string& label) const
{
    m_storage.print(label);
}

ErrorValue FrameBuffer::bindResource(int) const
{
    ErrorValue result = glResult([&] {
        if (m_storage->attachments == 0)
            return ErrorValue("Frame buffer is invalid.");
        startDrawing(*m_storage);
        const ErrorValue status = glErrorStatus();
        // A failed bind isn't counted and gets no unbind, so what startDrawing pushed has to be
        // popped here.
        if (status.isError())
            endDrawing();
        return status;
    });
    return result.addContext("Error binding framebuffer.");
}

ErrorValue FrameBuffer::unbindResource(int) const
{
    ErrorValue result = glResult([&] {
        if (m_storage->attachments == 0)
            return ErrorValue("Framebuffer is invalid.");
        endDrawing();
        return glErrorStatus();
    });
    return result.addContext("Error unbinding framebuffer.");
}

}

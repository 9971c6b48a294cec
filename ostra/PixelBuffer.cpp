/*
 * Manages the OpenGL buffer through which a texture's pixels pass. Assigning fixes the direction
 * and the size and allocates the memory. Renewing, mapping and unmapping then act on whatever is
 * bound to the target for that direction, so the buffer must be bound first and stay bound until
 * it is unmapped. Copies of a handle share one record and thus one buffer.
 */
#include "ostra/PixelBuffer.h"

#include "ostra/GlCall.h"

#include <epoxy/gl.h>

namespace ostra
{

struct PixelBufferStorage : ostraManagedStorage
{
    ~PixelBufferStorage() override { release(); }

    void release()
    {
        // Deleting needs a current context; without one only the name is dropped.
        if (name != 0 && hasCurrentContext())
            glDeleteBuffers(1, &name);
        name = 0;
    }

    bool reads() const { return mode == MapMode::Read; }
    // OpenGL packs pixels into a buffer when reading back and unpacks them from it when uploading.
    GLenum target() const { return reads() ? GL_PIXEL_PACK_BUFFER : GL_PIXEL_UNPACK_BUFFER; }

    GLuint name = 0;
    MapMode mode = MapMode::Read;
    std::size_t size = 0;
};

PixelBuffer::PixelBuffer(Gpu* gpu) : GpuProperty(gpu) {}

ErrorValue PixelBuffer::assign(const Texture& texture, MapMode mode)
{
    if (!texture.isCreated())
        return ErrorValue("Could not assign texture. The texture is invalid.");
    return glResult([&] {
        PixelBufferStorage& storage = *m_storage;
        // Frees the previous buffer for every copy of this handle.
        storage.release();
        storage.mode = mode;
        storage.size = texture.byteSize();
        const scoped_bind boundTexture(texture);
        glGenBuffers(1, &storage.name);
        if (storage.name == 0)
            throw ErrorValue("Could not generate buffer for %s.", mapModeName(mode));
        glBindBuffer(storage.target(), storage.name);
        // The first allocation; it relies on the mode and size set above.
        renew();
        glBindBuffer(storage.target(), 0);
        // Checked after unbinding, so a failure doesn't leave the buffer bound either.
        if (glErrorStatus().isError()) {
            storage.release();
            throw ErrorValue("Could not create mapped buffer for %s.", mapModeName(mode));
        }
    });
}

void PixelBuffer::renew() const
{
    glBufferData(m_storage->target(), static_cast<GLsizeiptr>(m_storage->size), nullptr,
                 m_storage->reads() ? GL_STREAM_READ : GL_STREAM_DRAW);
}

void* PixelBuffer::map() const
{
    void* memory = glMapBuffer(m_storage->target(), m_storage->reads() ? GL_READ_ONLY : GL_WRITE_ONLY);
    if (!memory)
        throw ErrorValue("Mapping returned null pointer.");
    return memory;
}

void PixelBuffer::unmap() const
{
    glUnmapBuffer(m_storage->target());
    checkGlError();
}

void PixelBuffer::print(const std::string& label) const
{
    m_storage.print(label);
}

ErrorValue PixelBuffer::bindResource(int) const
{
    return glResult([&] { glBindBuffer(m_storage->target(), m_storage->name); })
        .addContext("Error binding pixelbuffer.");
}

ErrorValue PixelBuffer::unbindResource(int) const
{
    return glResult([&] { glBindBuffer(m_storage->target(), 0); }).addContext("Error unbinding pixelbuffer.");
}

}

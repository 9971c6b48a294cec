/*
 * Creates OpenGL textures, draws and scales them, and moves their texels to and from memory. The
 * state sits in a storage object that copies of a handle share, where a name of 0 marks an
 * uncreated texture. Creation checks the request, records it, allocates, and stores the name last.
 * Reading goes from the texture through its frame buffer into the pack buffer; what is written
 * goes from the unpack buffer into the texture at `unmap`. Work on the GPU needs a current
 * context.
 */
#include "ostra/Texture.h"

#include "ostra/FrameBuffer.h"
#include "ostra/GlCall.h"
#include "ostra/PixelBuffer.h"
#include "ostra/PointGrid.h"

#include <optional>

#include <epoxy/gl.h>

namespace ostra
{

struct TextureStorage : ostraManagedStorage
{
    // The frame buffer and the pixel buffers go first, while the texture they were made for still
    // exists. Without a current context no OpenGL call can be made, so the deletion is skipped.
    ~TextureStorage() override
    {
        frameBuffer.reset();
        writeBuffer.reset();
        readBuffer.reset();
        if (name != 0 && hasCurrentContext())
            glDeleteTextures(1, &name);
    }

    // Leaves the name alone, so a texture that is described but not allocated still counts as
    // uncreated.
    void describe(int newWidth, int newHeight, int newPlanes, GLenum newTarget,
                  const ostraTextureInternalFormat& newInternal, const ostraTextureExternalFormat& newExternal)
    {
        width = newWidth;
        height = newHeight;
        planes = newPlanes;
        target = newTarget;
        internal = newInternal;
        external = newExternal;
    }

    GLuint name = 0; ///< 0 until the texture is complete
    int width = 0;
    int height = 0;
    int planes = 0;
    GLenum target = 0;
    ostraTextureInternalFormat internal;
    ostraTextureExternalFormat external;
    std::optional<FrameBuffer> frameBuffer;
    std::optional<PixelBuffer> writeBuffer;
    std::optional<PixelBuffer> readBuffer;
    std::optional<PointGrid> pointGrid;
};

namespace
{

/// OpenGL starts rows on multiples of 4 bytes unless it is told otherwise; ours follow each other without a gap.
auto tightRows(GLenum alignment)
{
    // A row of 5 RGB texels with 8 bits per color takes 15 bytes; with an alignment of 4, OpenGL
    // would step 16 bytes and shear the image.
    GLint previous = 4;
    glGetIntegerv(alignment, &previous);
    glPixelStorei(alignment, 1);
    // The caller must keep this guard in a variable, or the old alignment comes back at once. The
    // lambda copies its values because the locals are gone when it runs.
    return AtScopeEnd([=] { glPixelStorei(alignment, previous); });
}

ErrorValue alreadyCreated()
{
    return ErrorValue("Texture has already been created.");
}

GLint sizeLimit(GLenum target)
{
    static constexpr std::pair<GLenum, GLenum> queries[] = {
        {GL_TEXTURE_2D, GL_MAX_TEXTURE_SIZE},
        {GL_TEXTURE_RECTANGLE_ARB, GL_MAX_RECTANGLE_TEXTURE_SIZE_ARB},
        {GL_TEXTURE_3D, GL_MAX_3D_TEXTURE_SIZE}};
    for (const auto& [known, query] : queries)
        if (known == target) {
            GLint limit = 0;
            glGetIntegerv(query, &limit);
            return limit;
        }
    throw ErrorValue("Unknown texture format.");
}

// Runs before `describe`, so a refused request leaves no size or format behind.
void checkRequest(int width, int height, GLenum target, const Sampling& sampling)
{
    const GLint limit = sizeLimit(target);
    if (width > limit || height > limit)
        throw ErrorValue("%d is the maximum width or height for a texture this GPU is supporting. Requested %d x %d.",
                         limit, width, height);
    for (const GLenum filter : {sampling.minFilter, sampling.magFilter})
        if (filter != GL_NEAREST && filter != GL_LINEAR && filter != GL_NEAREST_MIPMAP_NEAREST &&
            filter != GL_LINEAR_MIPMAP_LINEAR)
            throw ErrorValue("Unknown filter type.");
    // OpenGL defines no repeated wrapping for rectangle textures, so one repeating axis is enough
    // to refuse.
    if (target == GL_TEXTURE_RECTANGLE_ARB && (sampling.wrapS == GL_REPEAT || sampling.wrapT == GL_REPEAT))
        throw ErrorValue("GL_TEXTURE_RECTANGLE_ARB and repeated wrapping is not supported on most gfx hardware.");
}

// The external format is tried only after the internal one is found. Three planes give GL_RGB16
// inside and GL_RGB with GL_UNSIGNED_SHORT outside; two planes fail at the first step.
ErrorValue choose16BitFormats(int planes, ostraTextureInternalFormat& internal, ostraTextureExternalFormat& external)
{
    const ErrorValue result = internal.choose(planes, 16);
    return result.isError() ? result : external.choose(planes, 16);
}

// Compares the first three letters, so a longer vendor string that starts with "ATI" matches. A
// null device gives an empty string, and the requested filters stand.
bool filtersByNearestOnly(const DeviceInfo* device)
{
    const std::string vendor = device ? device->vendor.substr(0, 3) : std::string();
    return vendor == "ATI" || vendor == "AMD";
}

// Acts on the texture bound to the target on the active unit. The values belong to the texture
// object, so they outlast its unbinding.
void setSampling(GLenum target, const Sampling& sampling, bool nearestOnly)
{
    const auto set = [&](GLenum parameter, GLenum value) { glTexParameteri(target, parameter, GLint(value)); };
    set(GL_TEXTURE_MIN_FILTER, nearestOnly ? GL_NEAREST : sampling.minFilter);
    set(GL_TEXTURE_MAG_FILTER, nearestOnly ? GL_NEAREST : sampling.magFilter);
    set(GL_TEXTURE_WRAP_S, sampling.wrapS);
    set(GL_TEXTURE_WRAP_T, sampling.wrapT);
    if (target == GL_TEXTURE_3D)
        set(GL_TEXTURE_WRAP_R, sampling.wrapT);
}

/// Gives the bound texture its size and format, and the data if there are any.
void specifyImage(const TextureStorage& texture, const void* data)
{
    // The guard must live until the glTexImage call, which reads the alignment. Null data reserve
    // the image and leave its texels undefined.
    const auto rows = tightRows(GL_UNPACK_ALIGNMENT);
    const auto internal = static_cast<GLint>(texture.internal.format());
    const GLenum format = texture.external.format(), type = texture.external.type();
    if (texture.target == GL_TEXTURE_3D)
        glTexImage3D(texture.target, 0, internal, texture.width, texture.width, texture.width, 0, format, type, data);
    else
        glTexImage2D(texture.target, 0, internal, texture.width, texture.height, 0, format, type, data);
}

// On success the unit stays active and the target enabled. If the binding fails, the target is
// disabled before the throw, so texturing isn't left switched on.
void bindOnUnit(int unit, GLenum target, GLuint name)
{
    glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(unit));
    checkGlError();
    glEnable(target);
    checkGlError();
    glBindTexture(target, name);
    if (const ErrorValue error = glErrorStatus(); error.isError()) {
        glDisable(target);
        throw error;
    }
}

// Checks no errors itself; the callers do that afterwards.
void clearUnit(int unit, GLenum target)
{
    glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(unit));
    glBindTexture(target, 0);
    glDisable(target);
}

/// The frame buffer's y runs downwards and a texture's rows run upwards, so the quad is mirrored to keep each texel.
void drawQuad(int width, int height, int s, int t)
{
    // `s` and `t` are the far ends of the texture coordinates. For a 640 x 480 rectangle texture,
    // vertex (0, 0) gets coordinate (0, 480) and vertex (0, 480) gets (0, 0).
    glBegin(GL_QUADS);
    glTexCoord2i(s, t);
    glVertex2i(width, 0);
    glTexCoord2i(0, t);
    glVertex2i(0, 0);
    glTexCoord2i(0, 0);
    glVertex2i(0, height);
    glTexCoord2i(s, 0);
    glVertex2i(width, height);
    glEnd();
}

/// Reads the whole texture into the bound pack buffer.
void readPixels(const Texture& texture)
{
    // Fetched first because it may have to make the frame buffer and can throw, which must not
    // happen between the push and the pop.
    const GLuint frameBuffer = texture.frameBuffer().name();
    glPushAttrib(GL_PIXEL_MODE_BIT);
    glBindFramebuffer(GL_FRAMEBUFFER, frameBuffer);
    glReadBuffer(GL_COLOR_ATTACHMENT0);
    // glPushAttrib doesn't save pixel store settings, so they need a guard of their own.
    const auto rows = tightRows(GL_PACK_ALIGNMENT);
    // With a pack buffer bound, the null pointer means offset 0 in that buffer.
    glReadPixels(0, 0, texture.width(), texture.height(), texture.externalFormat().format(),
                 texture.externalFormat().type(), nullptr);
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    glPopAttrib();
}

/// Fills the whole texture from the bound unpack buffer.
void writePixels(const Texture& texture)
{
    const scoped_bind bound(texture);
    const auto rows = tightRows(GL_UNPACK_ALIGNMENT);
    glTexSubImage2D(texture.target(), 0, 0, 0, texture.width(), texture.height(), texture.externalFormat().format(),
                    texture.externalFormat().type(), nullptr);
    checkGlError();
}

}

const char* mapModeName(MapMode mode)
{
    return mode == MapMode::Read ? "READ" : "WRITE";
}

Texture::Texture(Gpu* gpu) : GpuProperty(gpu)
{
    m_storage->pointGrid.emplace(gpu);
}

// The other overload and `createLike` end here. The request is recorded before `allocate`, which
// reads it back from the storage. After a failed allocation the name is still 0, so the handle can
// be used for another try.
ErrorValue Texture::create(int width, int height, const ostraTextureInternalFormat& internalFormat,
                           const ostraTextureExternalFormat& externalFormat, gl::Enum target, const Sampling& sampling)
{
    ErrorValue result = glResult([&] {
        if (isCreated())
            throw alreadyCreated();
        checkRequest(width, height, target, sampling);
        m_storage->describe(width, height, internalFormat.planes(), target, internalFormat, externalFormat);
        allocate(sampling);
    });
    return result.addContext("Error creating texture (%s).", description());
}

void Texture::allocate(const Sampling& sampling)
{
    const bool nearestOnly = filtersByNearestOnly(contextManager().deviceInfo(0));
    GLuint newName = 0;
    glGenTextures(1, &newName);
    if (newName == 0)
        throw ErrorValue("Out of memory or general texture creation error.");
    // The name is stored as the last step, so an exception before that leaves `isCreated` false
    // and the new texture is deleted here.
    const AtScopeEnd deleteIfIncomplete([&] {
        if (!isCreated())
            glDeleteTextures(1, &newName);
    });

    GLint assignedFormat = 0;
    bindOnUnit(0, target(), newName);
    setSampling(target(), sampling, nearestOnly);
    specifyImage(*m_storage, nullptr);
    // OpenGL may assign another internal format than the requested one, so it is read back while
    // the texture is still bound. The unit is cleared before the comparison can throw.
    glGetTexLevelParameteriv(target(), 0, GL_TEXTURE_INTERNAL_FORMAT, &assignedFormat);
    clearUnit(0, target());

    if (static_cast<GLenum>(assignedFormat) != internalFormat().format())
        throw ErrorValue("Could not assign internal format %s.", internalFormat().name());
    checkGlError();
    m_storage->name = newName;
}

ErrorValue Texture::create(int width, int height, int planes, gl::Enum target, const Sampling& sampling)
{
    if (isCreated())
        return alreadyCreated();
    m_storage->planes = planes;
    ostraTextureInternalFormat internal;
    ostraTextureExternalFormat external;
    const ErrorValue chosen = choose16BitFormats(planes, internal, external);
    return chosen.isError() ? chosen : create(width, height, internal, external, target, sampling);
}

ErrorValue Texture::createLike(int width, int height, const Texture& other)
{
    if (isCreated())
        return alreadyCreated();
    return create(width, height, other.internalFormat(), other.externalFormat(), other.target(),
                  {gl::linear, gl::nearest});
}

// Makes no OpenGL call: the name, size and formats are taken as given. A created handle is refused
// because a new name would overwrite the one that its storage has to delete. The plane count comes
// from the caller, not from the internal format.
ErrorValue Texture::mapExisting(unsigned name, int width, int height, int planes,
                                const ostraTextureInternalFormat& internalFormat,
                                const ostraTextureExternalFormat& externalFormat)
{
    if (isCreated())
        return ErrorValue("Cannot use a valid texture for mapping.")
            .addContext("Error mapping on existing OpenGL texture");
    m_storage->describe(width, height, planes, gl::textureRectangle, internalFormat, externalFormat);
    m_storage->name = name;
    return {};
}

ErrorValue Texture::mapExisting(unsigned name, int width, int height, int planes)
{
    ostraTextureInternalFormat internal;
    ostraTextureExternalFormat external;
    const ErrorValue chosen = choose16BitFormats(planes, internal, external);
    return chosen.isError() ? chosen : mapExisting(name, width, height, planes, internal, external);
}

bool Texture::isCreated() const
{
    return name() != 0;
}

unsigned Texture::name() const
{
    return m_storage->name;
}

int Texture::width() const
{
    return m_storage->width;
}

int Texture::height() const
{
    return m_storage->height;
}

int Texture::planes() const
{
    return m_storage->planes;
}

gl::Enum Texture::target() const
{
    return m_storage->target;
}

const ostraTextureInternalFormat& Texture::internalFormat() const
{
    return m_storage->internal;
}

const ostraTextureExternalFormat& Texture::externalFormat() const
{
    return m_storage->external;
}

int Texture::storageId() const
{
    return m_storage->id();
}

// A cube with an edge of 64 has 64 columns and 64 * 64 = 4096 rows; at 8 bytes per pixel that
// makes 2097152 bytes. The factors are widened first, so the product isn't computed in `int`.
std::size_t Texture::byteSize() const
{
    const auto columns = static_cast<std::size_t>(width());
    const std::size_t rows = target() == gl::texture3D ? columns * columns : static_cast<std::size_t>(height());
    return columns * rows * static_cast<std::size_t>(externalFormat().bytesPerPixel());
}

std::string Texture::uniformName() const
{
    return Kova::formatString("uTex%d", name());
}

std::string Texture::description() const
{
    return Kova::formatString("%d x %d Int: %s Ext: %s %s", width(), height(), internalFormat().name(),
                              externalFormat().formatName(), externalFormat().typeName());
}

void Texture::print(const std::string& label) const
{
    m_storage.print(label);
}

ErrorValue Texture::bindResource(int unit) const
{
    return glResult([&] { bindOnUnit(unit, target(), name()); }).addContext("Error binding texture.");
}

ErrorValue Texture::unbindResource(int unit) const
{
    ErrorValue result = glResult([&] {
        clearUnit(unit, target());
        checkGlError();
    });
    return result.addContext("Error unbinding texture.");
}

// The frame buffer is stored only after it has been attached, so a failure leaves the slot empty
// and the next call tries again. Don't keep the reference longer than a handle on this texture.
FrameBuffer& Texture::frameBuffer() const
{
    if (!m_storage->frameBuffer) {
        FrameBuffer made(gpu());
        made.attach(*this).throwIfError();
        m_storage->frameBuffer.emplace(made);
    }
    return *m_storage->frameBuffer;
}

// Each mode has its own buffer, made and kept in the same way as the frame buffer.
PixelBuffer& Texture::pixelBuffer(MapMode mode) const
{
    std::optional<PixelBuffer>& buffer = mode == MapMode::Read ? m_storage->readBuffer : m_storage->writeBuffer;
    if (!buffer) {
        PixelBuffer made(gpu());
        made.assign(*this, mode).throwIfError();
        buffer.emplace(made);
    }
    return *buffer;
}

PixelBuffer& Texture::packBuffer() const
{
    return pixelBuffer(MapMode::Read);
}

PixelBuffer& Texture::unpackBuffer() const
{
    return pixelBuffer(MapMode::Write);
}

ErrorValue Texture::render(int unit) const
{
    ErrorValue result = glResult([&] {
        if (unit >= 0)
            bind(unit).throwIfError();
        // Rectangle textures take coordinates in texels, the other targets from 0 to 1.
        const bool countsTexels = target() == gl::textureRectangle;
        drawQuad(width(), height(), countsTexels ? width() : 1, countsTexels ? height() : 1);
        if (unit >= 0)
            unbind().throwIfError();
        checkGlError();
    });
    return result.addContext("Error rendering texture.");
}

ErrorValue Texture::stretch(float newWidth, float newHeight) const
{
    ErrorValue result = glResult([&] {
        // Selected before the guard is made, because matrix calls act on the current stack.
        glMatrixMode(GL_MODELVIEW);
        const scoped_matrix kept;
        // `render` draws the quad at the texture's own size, so stretching 640 texels to 320 needs
        // a factor of 0.5.
        glScalef(newWidth / static_cast<float>(width()), newHeight / static_cast<float>(height()), 1.0f);
        return render(0);
    });
    return result.addContext("Error stretching image.");
}

// Draws this texture into the copy's frame buffer. The filters of this texture therefore shape the
// result, not those that `createLike` gives the copy.
Texture Texture::scaledCopy(int newWidth, int newHeight) const
{
    Texture copy(gpu());
    copy.createLike(newWidth, newHeight, *this).throwIfError();
    const scoped_bind destination(copy.frameBuffer());
    stretch(static_cast<float>(newWidth), static_cast<float>(newHeight)).throwIfError();
    return copy;
}

// Specifies the image anew with the recorded size and formats. Filters and wrapping stay, as they
// belong to the texture object.
ErrorValue Texture::upload(const void* data)
{
    ErrorValue result = glResult([&] {
        const scoped_bind bound(*this);
        specifyImage(*m_storage, data);
        checkGlError();
    });
    return result.addContext("Error copying memory to texture (id: %d).", name());
}

// A buffer stays mapped while it is unbound, so nothing is left bound or pushed between `map` and `unmap`.
ErrorValue Texture::map(MapMode mode, void*& memory) const
{
    // The address is assigned as the last step, so the caller finds null after a failure.
    memory = nullptr;
    ErrorValue result = glResult([&] {
        std::optional<scoped_bind> writable;
        if (mode == MapMode::Write)
            writable.emplace(*this);
        const PixelBuffer& buffer = pixelBuffer(mode);
        const scoped_bind bound(buffer);
        buffer.renew();
        // The pixels must be in the buffer before it is mapped, since OpenGL may not write into a
        // mapped buffer this way.
        if (mode == MapMode::Read)
            readPixels(*this);
        checkGlError();
        memory = buffer.map();
    });
    return result.addContext("Error mapping memory for %s.", mapModeName(mode));
}

ErrorValue Texture::unmap(MapMode mode) const
{
    ErrorValue result = glResult([&] {
        const PixelBuffer& buffer = pixelBuffer(mode);
        const scoped_bind bound(buffer);
        // OpenGL can't source texels from a buffer that is still mapped, so the upload comes after
        // this. In read mode nothing goes back to the texture.
        buffer.unmap();
        if (mode == MapMode::Write)
            writePixels(*this);
        glFinish();
        checkGlError();
    });
    return result.addContext("Error unmapping memory for %s.", mapModeName(mode));
}

}

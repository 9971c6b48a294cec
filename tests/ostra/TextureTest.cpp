/*
 * Exercises textures and framebuffers against a real EGL context, and after each fixture test
 * compares GL state with what it was before. A texture is a handle whose copies share one GL
 * object and one count of binds; mapping reads or writes its samples, and a framebuffer makes it a
 * drawing target. Many tests provoke a failure first and then use the same object again, since an
 * error must neither leak names nor leave a binding half done.
 */
#include "ostra/Texture.h"

#include "ostra/FrameBuffer.h"
#include "ostra/PixelBuffer.h"
#include "ostra/Shader.h"
#include "support/EglContextManager.h"

#include <cstring>
#include <numeric>

#include <epoxy/gl.h>
#include <gtest/gtest.h>

namespace ostra
{
namespace
{

using Kova::test::EglContext;
using testing::IsSubstring;

GLint integer(GLenum name)
{
    GLint value = 0;
    glGetIntegerv(name, &value);
    return value;
}

/// Every test must leave the context as the host had it, whatever failed on the way.
class Textures : public testing::Test, protected Kova::test::TestGpu
{
protected:
    void SetUp() override
    {
        // Not the GL default of 4. A row of three 16-bit samples has 6 bytes and would be padded
        // to 8, so code that relies on the host's alignment gives wrong samples.
        glPixelStorei(GL_PACK_ALIGNMENT, 8);
        glPixelStorei(GL_UNPACK_ALIGNMENT, 8);
        m_stateBefore = state();
    }
    void TearDown() override { EXPECT_EQ(state(), m_stateBefore); }

    Texture created(int width, int height, int planes, gl::Enum target = gl::textureRectangle)
    {
        Texture texture(&gpu);
        texture.create(width, height, planes, target).throwIfError();
        return texture;
    }

    static std::vector<std::uint16_t> texelsOf(const Texture& texture)
    {
        // Counts 16-bit samples, not texels: a 4 x 2 texture with three planes gives 24.
        std::vector<std::uint16_t> texels(texture.byteSize() / 2);
        void* memory = nullptr;
        texture.map(MapMode::Read, memory).throwIfError();
        std::memcpy(texels.data(), memory, texture.byteSize());
        texture.unmap(MapMode::Read).throwIfError();
        return texels;
    }

private:
    static std::vector<GLint> state()
    {
        // Read first, so an error that the test left pending counts as a changed state.
        std::vector<GLint> values{static_cast<GLint>(glGetError())};
        // The texture entries below belong to the active unit, so both snapshots are taken on unit
        // 0.
        glActiveTexture(GL_TEXTURE0);
        for (const GLenum name :
             {GL_PACK_ALIGNMENT, GL_UNPACK_ALIGNMENT, GL_ATTRIB_STACK_DEPTH, GL_MODELVIEW_STACK_DEPTH,
              GL_PROJECTION_STACK_DEPTH, GL_FRAMEBUFFER_BINDING, GL_PIXEL_PACK_BUFFER_BINDING,
              GL_PIXEL_UNPACK_BUFFER_BINDING, GL_TEXTURE_BINDING_RECTANGLE, GL_TEXTURE_RECTANGLE, GL_TEXTURE_BINDING_2D,
              GL_TEXTURE_2D})
            values.push_back(integer(name));
        return values;
    }

    std::vector<GLint> m_stateBefore;
};

TEST(TextureFormats, AreChosenFromPlanesAndDepth)
{
    // A depth of 0 means 8 bits, 12 is rounded up to 16, and from 32 on the format is float, also
    // for 40.
    const struct
    {
        int planes, bits;
        const char* names;
        int bytes;
    } cases[] = {
        {1, 0, "1-Channel 8-Bit int, R, unsigned byte", 1}, {1, 12, "1-Channel 16-Bit int, R, unsigned short", 2},
        {1, 32, "Luminance 32-Bit float, R, float", 4},     {3, 16, "RGB 16-Bit int, RGB, unsigned short", 6},
        {4, 8, "RGBA 8-Bit int, RGBA, unsigned byte", 4},   {4, 40, "RGBA 32-Bit float, RGBA, float", 16}};
    for (const auto& [planes, bits, names, bytes] : cases) {
        ostraTextureInternalFormat internal;
        ostraTextureExternalFormat external;
        internal.choose(planes, bits).throwIfError();
        external.choose(planes, bits).throwIfError();
        EXPECT_EQ(Kova::formatString("%s, %s, %s", internal.name(), external.formatName(), external.typeName()), names);
        EXPECT_EQ(internal.bytesPerTexel(), bytes);
        EXPECT_EQ(external.bytesPerPixel(), bytes);
        EXPECT_EQ(internal.isFloat(), bits >= 32);
    }
}

TEST(TextureFormats, KeepWhatCannotBeChosen)
{
    ostraTextureInternalFormat internal(gl::rgb16);
    // A depth of 24 is 3 bytes per colour, which is refused too, but here the planes are checked
    // first.
    EXPECT_EQ(internal.choose(2, 24).message(), "Error choosing internal pixel format.\n  - "
                                                "Unhandled color plane count (color planes: 2, bytes per color: 3)");
    EXPECT_PRED_FORMAT2(IsSubstring, "Unhandled bytes per color", internal.choose(4, 24).message());
    EXPECT_EQ(internal.format(), gl::rgb16);

    ostraTextureExternalFormat external(gl::rgb, gl::unsignedShort);
    EXPECT_EQ(external.choose(2, 24).message(), "Error choosing external pixel format.\n  - "
                                                "Unhandled bytes per color (color planes: 2, bytes per color: 3)");
    // The external format checks the depth first. So two planes at 8 bits fail only after the type
    // has become unsigned byte, while the RGB format stays.
    EXPECT_PRED_FORMAT2(IsSubstring, "Unhandled color plane count", external.choose(2, 8).message());
    EXPECT_EQ(external, ostraTextureExternalFormat(gl::rgb, gl::unsignedByte));
}

TEST_F(Textures, AFailedCreationLeavesNothingAndCanBeRepeated)
{
    const int limit = integer(GL_MAX_RECTANGLE_TEXTURE_SIZE);
    const struct
    {
        int width;
        gl::Enum target;
        Sampling sampling;
        std::string error;
    } cases[] = {
        {4, GL_TEXTURE_1D, {}, "Unknown texture format."},
        {limit + 1, gl::textureRectangle, {}, Kova::formatString("supporting. Requested %d x 2.", limit + 1)},
        {4, gl::texture2D, {gl::nearest, GL_NEAREST_MIPMAP_LINEAR}, "Unknown filter type."},
        {4, gl::textureRectangle, {gl::nearest, gl::nearest, gl::clampToEdge, gl::repeat}, "on most gfx hardware."},
        {-4, gl::texture2D, {}, "Could not assign internal format RGB 16-Bit int."},
        {4,
         gl::texture2D,
         {gl::nearest, gl::nearest, 0},
         "(4 x 2 Int: RGB 16-Bit int Ext: RGB unsigned short).\n  - GL_ERROR: Invalid enum"}};
    // One object goes through all the failures and is then created properly, so nothing may be
    // kept from a failed attempt.
    Texture texture(&gpu);
    for (const auto& [width, target, sampling, error] : cases) {
        EXPECT_PRED_FORMAT2(IsSubstring, error, texture.create(width, 2, 3, target, sampling).message());
        EXPECT_FALSE(texture.isCreated());
    }
    // Drivers commonly hand out small names first, so a name left behind by a failed creation
    // would show up here.
    for (GLuint name = 1; name < 10; ++name)
        EXPECT_FALSE(glIsTexture(name));

    EXPECT_EQ(texture.create(4, 2, 3).message(), "");
    EXPECT_EQ(texture.createLike(8, 8, texture).message(), "Texture has already been created.");
    EXPECT_EQ(texture.width(), 4);
}

TEST_F(Textures, NeedAContextAndItsManager)
{
    Gpu empty;
    for (Gpu* without : {&empty, static_cast<Gpu*>(nullptr)})
        EXPECT_PRED_FORMAT2(IsSubstring, "internal error: OpenGL context manager is null",
                            Texture(without).create(4, 2, 3).message());
    {
        // Declared in this block so that it is destroyed while no context is current.
        const Texture outlivesItsContext = created(4, 2, 3).clone();
        EglContext::makeNoneCurrent();
        for (const ErrorValue& result : {Texture(&gpu).create(4, 2, 3), Shader(&gpu).apply("", "", "void main() {}"),
                                         outlivesItsContext.render(0)})
            EXPECT_PRED_FORMAT2(IsSubstring, "No OpenGL context is current.", result.message());
    }
    // `TearDown` queries GL, so it needs the context back.
    context.makeCurrent();
}

TEST_F(Textures, SomeVendorsGetNoLinearFilter)
{
    // The vendor counts only by how it begins, so `x AMD` keeps the linear filter.
    for (const auto& [vendor, expected] :
         {std::pair{"ATI x", GL_NEAREST}, {"AMD", GL_NEAREST}, {"x AMD", GL_LINEAR}, {"", GL_LINEAR}})
    {
        manager.device.vendor = vendor;
        Texture texture(&gpu);
        texture.create(4, 2, 3, gl::texture2D, {gl::linear, gl::linear}).throwIfError();
        const scoped_bind bound(texture);
        for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER}) {
            GLint value = 0;
            glGetTexParameteriv(GL_TEXTURE_2D, filter, &value);
            EXPECT_EQ(value, expected) << vendor;
        }
    }
}

TEST_F(Textures, TheLastHandleDeletesAlsoAnAdoptedTexture)
{
    GLuint name = 0;
    glGenTextures(1, &name);
    glBindTexture(GL_TEXTURE_RECTANGLE, name);
    glTexImage2D(GL_TEXTURE_RECTANGLE, 0, GL_R16, 4, 2, 0, GL_RED, GL_UNSIGNED_SHORT, nullptr);
    glBindTexture(GL_TEXTURE_RECTANGLE, 0);

    Texture copy(&gpu);
    {
        Texture first(&gpu);
        first.mapExisting(name, 4, 2, 1).throwIfError();
        EXPECT_PRED_FORMAT2(IsSubstring, "Cannot use a valid texture for mapping.",
                            first.mapExisting(name, 8, 8, 4).message());
        EXPECT_EQ(first.description(), "4 x 2 Int: 1-Channel 16-Bit int Ext: R unsigned short");
        EXPECT_NE(copy.storageId(), first.storageId());
        first.packBuffer();
        // `first` ends with the block, and the copy has to keep the texture alive.
        copy = first;
    }
    EXPECT_EQ(texelsOf(copy).size(), 8u);
    // Asked for while the texture exists, to check that its framebuffer goes with the last handle.
    const GLuint frameBuffer = copy.frameBuffer().name();
    copy = Texture(&gpu);
    EXPECT_FALSE(glIsTexture(name));
    EXPECT_FALSE(glIsFramebuffer(frameBuffer));
}

TEST_F(Textures, CopiesCountTheirBindsTogether)
{
    const Texture texture = created(4, 2, 3), copy = texture;
    // Both handles count on unit 14: the first unbind only lowers the count and the second
    // releases the texture.
    texture.bind(14).throwIfError();
    copy.bind(14).throwIfError();
    EXPECT_EQ(copy.bind(1).message(), "Error binding texture.\n  - Property is already bound on unit 14 (!= 1).");
    texture.unbind().throwIfError();
    // The query looks at the active unit, which is still 14 after the binds.
    EXPECT_EQ(integer(GL_TEXTURE_BINDING_RECTANGLE), GLint(texture.name()));
    texture.unbind().throwIfError();
    EXPECT_EQ(integer(GL_TEXTURE_BINDING_RECTANGLE), 0);
}

TEST_F(Textures, NoFailureMakesTheNextBindSucceedUnbound)
{
    const Texture texture = created(4, 2, 3);
    const FrameBuffer& frameBuffer = texture.frameBuffer();
    // Raises an invalid enum error that stays pending, so the next error check within bind or
    // unbind reports a failure that is not its own.
    const auto leaveAnError = [] { glEnable(0); };
    for (const auto& [resource, binding] :
         {std::pair<const BindableProperty*, GLenum>{&texture, GL_TEXTURE_BINDING_RECTANGLE},
          {&frameBuffer, GL_FRAMEBUFFER_BINDING}})
    {
        leaveAnError();
        EXPECT_PRED_FORMAT2(IsSubstring, "GL_ERROR: Invalid enum", resource->bind().message());
        EXPECT_EQ(integer(binding), 0);
        // A failed bind that still raised the count would let this one succeed without binding
        // anything.
        resource->bind().throwIfError();
        EXPECT_NE(integer(binding), 0);

        leaveAnError();
        EXPECT_PRED_FORMAT2(IsSubstring, "GL_ERROR: Invalid enum", resource->unbind().message());
        // The same for a failed unbind: if the count stayed at 1, this bind would only raise it.
        // The scope releases it again before the next resource.
        const scoped_bind bound(*resource);
        EXPECT_NE(integer(binding), 0);
    }
}

TEST_F(Textures, ScaledCopiesKeepTheOrientation)
{
    for (const gl::Enum target : {gl::textureRectangle, gl::texture2D}) {
        Texture texture = created(3, 2, 1, target);
        const std::uint16_t texels[] = {1, 2, 3, 40000, 50000, 65535};
        texture.upload(texels).throwIfError();
        std::vector<std::uint16_t> expected;
        // Each texel becomes a block 3 wide and 2 high: x = 7, y = 2 takes index 1 * 3 + 2 = 5,
        // which is 65535. All six values differ, so a flipped or mirrored copy is noticed.
        for (int y = 0; y < 4; ++y)
            for (int x = 0; x < 9; ++x)
                expected.push_back(texels[y / 2 * 3 + x / 3]);
        EXPECT_EQ(texelsOf(texture.scaledCopy(9, 4)), expected);
    }
    EXPECT_THROW(Texture(&gpu).clone(), ErrorValue);
}

TEST_F(Textures, FailedMappingsLeaveTheTextureUsable)
{
    const Texture texture = created(3, 2, 1);
    void* memory = nullptr;
    {
        // Mapping works on unit 0 and cannot bind there while the texture is held on unit 2.
        const scoped_bind elsewhere(texture, 2);
        EXPECT_PRED_FORMAT2(IsSubstring, "already bound on unit 2 (!= 0).",
                            texture.map(MapMode::Write, memory).message());
    }
    EXPECT_EQ(texture.unmap(MapMode::Write).message(),
              "Error unmapping memory for WRITE.\n  - GL_ERROR: Invalid operation");
    EXPECT_EQ(Texture(&gpu).map(MapMode::Read, memory).message(),
              "Error mapping memory for READ.\n  - Could not assign texture. The texture is invalid.");

    // The pointer is good only until the unmap, which brings the samples into the texture.
    texture.map(MapMode::Write, memory).throwIfError();
    std::iota(static_cast<std::uint16_t*>(memory), static_cast<std::uint16_t*>(memory) + 6, 1);
    texture.unmap(MapMode::Write).throwIfError();
    EXPECT_EQ(texelsOf(texture), (std::vector<std::uint16_t>{1, 2, 3, 4, 5, 6}));
}

TEST_F(Textures, AFrameBufferDrawsIntoAllItsTextures)
{
    const std::vector<Texture> textures{created(2, 1, 1), created(2, 1, 1)};
    FrameBuffer frameBuffer(&gpu);
    // The place in the list is the index in `gl_FragData`.
    frameBuffer.attach(textures).throwIfError();
    Shader shader(&gpu);
    shader.apply("", "", "void main() { gl_FragData[0] = vec4(0.2); gl_FragData[1] = vec4(1.0); }").throwIfError();
    {
        const scoped_bind destination(frameBuffer), program(shader);
        textures[0].render().throwIfError();
    }
    // 0.2 * 65535 = 13107, so the two outputs cannot be confused.
    EXPECT_EQ(texelsOf(textures[0]), (std::vector<std::uint16_t>{13107, 13107}));
    EXPECT_EQ(texelsOf(textures[1]), (std::vector<std::uint16_t>{65535, 65535}));
}

TEST_F(Textures, AFrameBufferIsInvalidAfterAFailedAttach)
{
    const Texture texture = created(2, 1, 1);
    // Seventeen handles to one texture are more than can be attached, the index in the message
    // counts from 0, and a 0 x 0 texture can be created but not drawn into.
    const std::pair<std::vector<Texture>, const char*> cases[] = {
        {{}, "Could not assign empty texture list."},
        {std::vector<Texture>(17, texture), "Could not attach 17 textures to framebuffer."},
        {{texture, Texture(&gpu)}, "Could not assign texture 1. The texture is invalid."},
        {{created(0, 0, 1)}, "Framebuffer incomplete attachment."}};
    for (const auto& [textures, error] : cases) {
        FrameBuffer frameBuffer(&gpu);
        // A good attachment comes first, since the failure has to invalidate it rather than fall
        // back to it.
        frameBuffer.attach(texture).throwIfError();
        EXPECT_PRED_FORMAT2(IsSubstring, error, frameBuffer.attach(textures).message());
        EXPECT_PRED_FORMAT2(IsSubstring, "Frame buffer is invalid.", frameBuffer.bind().message());
        EXPECT_PRED_FORMAT2(IsSubstring, "Framebuffer is invalid.", frameBuffer.unbind().message());
    }
}

}
}

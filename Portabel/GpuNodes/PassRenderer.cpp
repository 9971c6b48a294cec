/*
 * Draws one pass by generating GLSL text from its description, building a program from it and
 * rendering into a texture that the object keeps. A draw first brings the result texture, the side
 * textures and the program up to date, and then binds them, sets the uniforms and renders. Each of
 * these update steps compares what is held with what is wanted, so repeating a similar pass costs
 * little more than binding and drawing. The helpers at the top produce text or fresh textures from
 * the description and touch no state of the renderer.
 */
#include "Portabel/GpuNodes/PassRenderer.h"

#include "ostra/FrameBuffer.h"
#include "ostra/LutTextures.h"
#include "ostra/Matrix.h"

#include <list>

namespace Kova
{
namespace
{

using SideTexture = GpuPass::SideTexture;

// Fetches go to the centres of texels, where no filter mixes in a neighbour.
constexpr const char* commonText = R"(#version 130
#extension GL_ARB_texture_rectangle : enable
uniform sampler2DRect uImage;
uniform ivec2 uOrigin;
uniform ivec2 inputSize;
ivec2 position() { return ivec2(gl_FragCoord.xy); }
vec4 fetch(ivec2 at) { return texture2DRect(uImage, vec2(at + uOrigin) + 0.5); }
vec4 pixel() { return fetch(position()); }
vec4 opaque(vec3 color) { return vec4(clamp(color, 0.0, 1.0), 1.0); }
)";

// Declaration and binding both take the sampler's name from here, so the two cannot drift apart.
std::string samplerOf(const SideTexture& side)
{
    return "uSampler_" + side.name;
}

// Picks the GLSL type from the number of components: one integer gives "int", three floats give
// "vec3". The values stay out of the text, so changing them does not lead to a new program.
std::string declarationOf(const GpuPass::Uniform& uniform)
{
    const std::size_t count = uniform.components.size();
    const std::string type =
        count == 1 ? uniform.isInteger ? "int" : "float" : formatString(uniform.isInteger ? "ivec%d" : "vec%d", count);
    return "uniform " + type + " " + uniform.name + ";\n";
}

// The matrix values reach the shader through this generated function and not through a uniform. A
// changed matrix can therefore change the program text and cause a rebuild.
std::string declarationOf(const GpuPass::Matrix& matrix)
{
    ostra::ostraMatrix constants;
    constants.setFromMatrix(matrix.values);
    return "vec3 " + matrix.name + "(vec3 v) { " + constants.glslText("v", "v") + " return v; }\n";
}

// Writes three GLSL overloads of one name; the vector forms call the scalar one for each channel.
// The clamp keeps the lookup position between 0 and 65535 / 256, about 255.996. An input of 32768
// / 65535, for example, lands on position 128.
std::string curveFunctions(const std::string& name, const std::string& sampler)
{
    const std::string threeOf = name + "(v.r), " + name + "(v.g), " + name + "(v.b)";
    return "float " + name + "(float v) { v = clamp(v, 0.0, 1.0) * (65535.0 / 256.0); " +
           ostra::glslLookup(sampler, "v", "v") + " return v; }\n" +         //
           "vec3 " + name + "(vec3 v) { return vec3(" + threeOf + "); }\n" + //
           "vec4 " + name + "(vec4 v) { return vec4(" + threeOf + ", " + name + "(v.a)); }\n";
}

// The sampler type has to suit the texture made for the same kind: rectangle samplers for curves
// and tables, 3D samplers for cubes. A cube's width goes into the text, so a cube of another width
// needs another program, while new contents alone do not.
std::string declarationOf(const SideTexture& side)
{
    const std::string sampler = samplerOf(side);
    const std::string rectangle = "uniform sampler2DRect " + sampler + ";\n";
    if (side.kind == SideTexture::Curve || side.kind == SideTexture::HalfCurve)
        return rectangle + curveFunctions(side.name, sampler);
    if (side.kind == SideTexture::Table)
        return rectangle + "float " + side.name + "(int x, int y) { return texture2DRect(" + sampler +
               ", vec2(x, y) + 0.5).r; }\n";
    const auto interpolation = side.kind == SideTexture::TetrahedralCube ? ostra::CubeInterpolation::Tetrahedral
                                                                         : ostra::CubeInterpolation::Trilinear;
    return "uniform sampler3D " + sampler + ";\nfloat " + side.name + "(vec3 at) {\nvec3 value;\n" +
           ostra::glslMacros(sampler, side.width, "at", "value", interpolation) + "return value.r; }\n";
}

// The order matters: GLSL wants the version line first, and functions and uniforms declared before
// the pass's own text uses them. The finished text also serves updateProgram as the key of the
// built program.
std::string wholeText(const GpuPass::Description& pass)
{
    std::string text = commonText;
    for (const GpuPass::Uniform& uniform : pass.uniforms)
        text += declarationOf(uniform);
    for (const GpuPass::Matrix& matrix : pass.matrices)
        text += declarationOf(matrix);
    for (const SideTexture& side : pass.sideTextures)
        text += declarationOf(side);
    // The compiler's messages then count the lines of the type's own text.
    return text + "#line 0\n" + pass.text + "\n";
}

// The bytes of a cube are an array of doubles, and the conversion to integers cuts off fractions,
// so 2.9 becomes 2. Unlike createFlat, this also uploads the contents.
ostra::Texture uploadCube(ostra::Gpu* gpu, const SideTexture& side)
{
    const auto* vertices = reinterpret_cast<const double*>(side.bytes.data());
    const std::vector<std::int32_t> codes(vertices, vertices + side.bytes.size() / sizeof(double));
    ostra::ostra3DLUT cube(gpu);
    cube.upload(codes.data(), side.width).throwIfError();
    return cube;
}

// Allocates the texture without contents; updateSideTextures uploads the bytes afterwards. A table
// brings its own width and height, whereas a curve is created with a format alone.
ostra::Texture createFlat(ostra::Gpu* gpu, const SideTexture& side)
{
    if (side.kind == SideTexture::Table) {
        ostra::Texture table(gpu);
        table
            .create(side.width, side.height, ostra::ostraTextureInternalFormat(ostra::gl::luminance32F),
                    {ostra::gl::red, ostra::gl::singleFloat})
            .throwIfError();
        return table;
    }
    ostra::ostra1DLUT curve(gpu);
    curve.create(side.kind == SideTexture::HalfCurve ? ostra::gl::luminance16F : ostra::gl::r16).throwIfError();
    return curve;
}

}

// The returned reference points to the renderer's own result texture, so the next draw overwrites
// or replaces the picture. A caller who needs it longer has to copy it first.
const ostra::Texture& PassRenderer::draw(const GpuPass::Description& pass, const ostra::Texture& source,
                                         const Tobrik::AOI& area, GpuPass::Size size)
{
    updateResult(pass, source, size);
    updateSideTextures(pass.sideTextures);
    updateProgram(pass);

    const ostra::scoped_bind target(m_result.frameBuffer());
    const ostra::scoped_bind program(m_shader);
    // A list does not move its elements as it grows, so each binding stays in place until the draw
    // ends. Being declared last, the textures are released before the program and the target.
    std::list<ostra::scoped_bind> textures;
    const auto bind = [&](const ostra::Texture& texture, const std::string& sampler) {
        // The number of textures bound so far is the next free unit: the source gets 0, the side
        // textures 1, 2 and so on.
        const int unit = static_cast<int>(textures.size());
        textures.emplace_back(texture, unit);
        m_shader.setUniform(sampler, unit);
    };
    bind(source, "uImage");
    // One index serves both lists because updateSideTextures has just given them the same length
    // and order.
    for (std::size_t i = 0; i < m_sideTextures.size(); ++i)
        bind(m_sideTextures[i].texture, samplerOf(pass.sideTextures[i]));
    // The shader adds the origin to every fetch position. With area.x at 8, column 0 of the result
    // reads column 8 of the source.
    setUniform({"uOrigin", true, {double(area.x), double(area.y)}});
    setUniform({"inputSize", true, {double(area.dx), double(area.dy)}});
    for (const GpuPass::Uniform& uniform : pass.uniforms)
        setUniform(uniform);
    m_result.render().throwIfError();
    return m_result;
}

// The result takes the source's formats unless the pass asks for half floats or for a number of
// planes; half floats win where both are set. An empty size throws before the old result is
// touched.
void PassRenderer::updateResult(const GpuPass::Description& pass, const ostra::Texture& source, GpuPass::Size size)
{
    if (size.cols < 1 || size.rows < 1)
        throw ErrorValue("The result is empty (%d x %d).", size.cols, size.rows);
    ostra::ostraTextureInternalFormat internal = source.internalFormat();
    ostra::ostraTextureExternalFormat external = source.externalFormat();
    if (pass.isHalf) {
        internal.set(ostra::gl::rgba16F);
        external.set(ostra::gl::rgba, ostra::gl::halfFloat);
    } else if (pass.planes) {
        internal.choose(*pass.planes, 16).throwIfError();
        external.choose(*pass.planes, 16).throwIfError();
    }
    if (m_result.isCreated() && m_result.width() == size.cols && m_result.height() == size.rows &&
        m_result.internalFormat() == internal && m_result.externalFormat() == external)
        return;
    // The new texture is made on the same GPU object as the old one. Logging comes before the
    // throw, so a failed creation shows up in the log as well.
    m_result = ostra::Texture(m_result.gpu());
    const ErrorValue created = m_result.create(size.cols, size.rows, internal, external);
    m_log->logDebug("Created outtexture: width %d, height %d, %s", size.cols, size.rows, created.message());
    created.throwIfError();
}

// Each side texture takes one of three ways: equal bytes are left alone, a curve or table of the
// same shape gets new contents in its old texture, and anything else is created anew. Cubes are
// rebuilt on any change.
void PassRenderer::updateSideTextures(const std::vector<SideTexture>& wanted)
{
    ostra::Gpu* const gpu = m_result.gpu();
    if (m_sideTextures.size() != wanted.size())
        m_sideTextures.resize(wanted.size(), {ostra::Texture(gpu), {}, 0, {}});
    for (std::size_t i = 0; i < wanted.size(); ++i) {
        const SideTexture& side = wanted[i];
        Uploaded& held = m_sideTextures[i];
        // Height needs no test of its own, as width and byte count settle it: a table of floats
        // that is 4 wide and 64 bytes long is 4 high.
        const bool fits = !held.bytes.empty() && held.kind == side.kind && held.width == side.width &&
                          held.bytes.size() == side.bytes.size();
        if (fits && held.bytes == side.bytes)
            continue;
        // The bytes are cleared first and stored again after the upload has succeeded. If
        // something throws in between, the entry no longer fits and the next draw creates it
        // afresh.
        held.bytes.clear();
        if (side.kind == SideTexture::TrilinearCube || side.kind == SideTexture::TetrahedralCube) {
            held.texture = uploadCube(gpu, side);
        } else {
            if (!fits)
                held.texture = createFlat(gpu, side);
            held.texture.upload(side.bytes.data()).throwIfError();
        }
        held.kind = side.kind;
        held.width = side.width;
        held.bytes = side.bytes;
    }
}

// Compares the complete text, so anything that goes into it, such as a uniform's type or a matrix,
// triggers a rebuild when it changes.
void PassRenderer::updateProgram(const GpuPass::Description& pass)
{
    std::string text = wholeText(pass);
    if (text == m_builtText)
        return;
    // Without this, a failed build would leave the old text in place, and a later pass with that
    // text would be taken as already built.
    m_builtText.clear();
    ErrorValue built = m_shader.apply({}, {}, text);
    // The shader's source appears in the message only where the pass allows it to be quoted.
    if (pass.quotesText)
        built.addContext("Internal shader error.\n%s", pass.text);
    else
        built.addContext("Internal shader error.");
    built.throwIfError();
    m_builtText = std::move(text);
}

// Components are held as doubles and converted here; integers lose their fraction, so 2.9 is set
// as 2. The temporary vector lives until the call has returned, which keeps its data pointer
// valid.
void PassRenderer::setUniform(const GpuPass::Uniform& uniform)
{
    const std::vector<double>& values = uniform.components;
    const int count = static_cast<int>(values.size());
    if (uniform.isInteger)
        m_shader.setUniform(uniform.name, std::vector<int>(values.begin(), values.end()).data(), count);
    else
        m_shader.setUniform(uniform.name, std::vector<float>(values.begin(), values.end()).data(), count);
}

}

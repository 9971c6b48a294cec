/*
 * Checks the GLSL text that matrices and lookup tables generate, mostly by running it on the GPU.
 * The fixture wraps a body into a fragment shader, draws it into a texture and reads the samples
 * back through a mapping, to compare them with numbers worked out on the CPU. A test builds first,
 * then sets uniforms while the program is bound, then draws.
 */
#include "ostra/Shader.h"

#include "ostra/FrameBuffer.h"
#include "ostra/LutTextures.h"
#include "ostra/Matrix.h"
#include "support/EglContextManager.h"

#include <algorithm>
#include <cstring>
#include <numeric>

#include <gtest/gtest.h>

namespace ostra
{
namespace
{

using testing::IsSubstring;
using Vector = std::array<float, 3>;

class Shaders : public testing::Test, protected Kova::test::TestGpu
{
protected:
    // Puts the version and the extension for `sampler2DRect` in front, so neither argument may
    // carry a `#version` line. A failed assertion leaves only this function, and the calling test
    // goes on.
    void build(const std::string& declarations, const std::string& body)
    {
        const std::string start = "#version 130\n#extension GL_ARB_texture_rectangle : enable\n";
        ASSERT_EQ(shader.apply("", "", start + declarations + "\nvoid main() {\n" + body + "}\n").message(), "");
    }

    // The output must exist already and the uniforms must be set. `Sample` has to match the
    // external format: a 1 x 1 RGB float texture has 12 bytes, which gives three floats.
    template <class Sample>
    std::vector<Sample> drawInto(const Texture& output)
    {
        {
            const scoped_bind destination(output.frameBuffer()), program(shader);
            output.render().throwIfError();
        }
        std::vector<Sample> samples(output.byteSize() / sizeof(Sample));
        void* memory = nullptr;
        output.map(MapMode::Read, memory).throwIfError();
        std::memcpy(samples.data(), memory, output.byteSize());
        output.unmap(MapMode::Read).throwIfError();
        return samples;
    }

    /// The colour that the program gives with this value of its uniform "v".
    std::vector<float> colorFor(const Vector& v)
    {
        Texture output(&gpu);
        output.create(1, 1, ostraTextureInternalFormat(gl::rgba32F), {gl::rgb, gl::singleFloat}).throwIfError();
        const scoped_bind program(shader);
        shader.setUniform("v", v.data(), 3);
        return drawInto<float>(output);
    }

    Shader shader{&gpu};
};

TEST(GlslText, NumbersAreFloatLiterals)
{
    // Whole numbers get `.0`, the sign of negative zero is dropped, fractions are rounded to six
    // digits, and large values are written without an exponent.
    for (const auto& [value, text] : {std::pair{2.0, "2.0"},
                                      {-3.0, "-3.0"},
                                      {-0.0, "0.0"},
                                      {0.5, "0.500000"},
                                      {-1.23456789, "-1.234568"},
                                      {1e12, "1000000000000.0"}})
        EXPECT_EQ(glslNumber(value), text);
}

TEST(GlslText, MatricesAreReadRowByRow)
{
    // Line breaks and bars both end a row. Only three values of a row and three rows count, and
    // what is missing or unreadable becomes 0: in `1 x 3 4` the x gives 0 and the 4 is dropped.
    const std::pair<const char*, const char*> cases[] = {
        {"1 2 3\n  4 5.5 6\n7 8 -9", "1.0,2.0,3.0,4.0,5.500000,6.0,7.0,8.0,-9.0"},
        {"1 2 3|4 5 6| 7 8 9|10 11 12", "1.0,2.0,3.0,4.0,5.0,6.0,7.0,8.0,9.0"},
        {"1 x 3 4\n5", "1.0,0.0,3.0,5.0,0.0,0.0,0.0,0.0,0.0"},
        {"", "0.0,0.0,0.0,0.0,0.0,0.0,0.0,0.0,0.0"}};
    ostraMatrix matrix;
    for (const auto& [text, values] : cases) {
        matrix.set(text).throwIfError();
        EXPECT_EQ(matrix.glslText("a", "b"), std::string("b = (a * mat3(") + values + "));");
    }
}

TEST_F(Shaders, AMatrixActsOnAColumnVector)
{
    ostraMatrix matrix;
    // Row by row, 1 + 2 * 10 + 3 * 100 = 321. GLSL fills `mat3` by columns, which is why the
    // generated text has the vector on the left; the other order would give 1 + 4 * 10 + 7 * 100 =
    // 741.
    matrix.setFromMatrix({1, 2, 3, 4, 5, 6, 7, 8, 9});
    build("uniform vec3 v;", matrix.glslText("v", "gl_FragColor.rgb"));
    EXPECT_EQ(colorFor({1, 10, 100}), (std::vector<float>{321, 654, 987}));
}

TEST_F(Shaders, AFailedBuildLeavesNothingForTheNext)
{
    build("uniform vec3 other;", "gl_FragColor.rgb = other;");
    // Asking for `v` while it does not exist matters for the end of the test: GL ignores a uniform
    // at location -1, so a remembered answer would leave the last colour black.
    EXPECT_EQ(shader.getUniformLocation("v"), -1);

    EXPECT_PRED_FORMAT2(IsSubstring, "Error applying shader.\n  - Error compiling fragment shader.\n  - 0:",
                        shader.apply("", "", "void main() { %s }").message());
    EXPECT_PRED_FORMAT2(IsSubstring, "Error applying shader.\n  - Error linking shader.\n  - error",
                        shader.apply("", "", "void f(); void main() { f(); }").message());
    EXPECT_FALSE(shader.isCreated());
    EXPECT_EQ(shader.program(), 0u);

    build("uniform vec3 v;", "gl_FragColor.rgb = v;");
    EXPECT_EQ(colorFor({1, 2, 3}), (std::vector<float>{1, 2, 3}));
}

TEST_F(Shaders, AllThreeStagesAreBuilt)
{
    const std::string version = "#version 150 compatibility\n";
    const std::string geometry = version + R"(
        layout(triangles) in;
        layout(triangle_strip, max_vertices = 3) out;
        void main() { for (int i = 0; i < 3; ++i) { gl_Position = gl_in[i].gl_Position; EmitVertex(); } })";
    const std::string vertex = version + "void main() { gl_Position = ftransform(); }";
    EXPECT_EQ(shader.apply(geometry, vertex, version + "void main() { gl_FragColor = vec4(1.0); }").message(), "");
    EXPECT_PRED_FORMAT2(IsSubstring, "Error compiling geometry shader.", shader.apply("?", vertex, "").message());
    EXPECT_EQ(shader.apply("", "", "").message(), "");
}

TEST_F(Shaders, EveryCodeFindsItsOwnTableEntry)
{
    // The 256 x 256 image has one pixel for each 16-bit code and the table maps each code to
    // itself, so reading a neighbouring entry changes the output.
    std::vector<std::uint16_t> codes(65536);
    std::iota(codes.begin(), codes.end(), 0);
    std::vector<float> fractions(codes.size());
    std::transform(codes.begin(), codes.end(), fractions.begin(), [](float code) { return code / 65535.0f; });
    Texture input(&gpu), output(&gpu);
    input.create(256, 256, 1).throwIfError();
    input.upload(codes.data()).throwIfError();
    output.createLike(256, 256, input).throwIfError();

    for (const bool holdsFloats : {false, true}) {
        ostra1DLUT table(&gpu);
        (holdsFloats ? table.create(gl::luminance32F) : table.create()).throwIfError();
        (holdsFloats ? table.upload(fractions.data()) : table.upload(codes.data())).throwIfError();
        // The sampler gives code / 65535 and the lookup takes code / 256: code 515 arrives as
        // 2.01171875.
        build("uniform sampler2DRect image, " + table.uniformName() + ";",
              "float x = texture2DRect(image, gl_TexCoord[0].st).r * 65535.0 / 256.0;" +
                  table.glslLookup("x", "gl_FragColor.r"));
        // `image` is never set and keeps its initial value 0, the unit of the input, so the table
        // has to go to unit 1.
        const scoped_bind program(shader), boundInput(input), boundTable(table, 1);
        shader.setUniform(table.uniformName(), 1);
        EXPECT_TRUE(drawInto<std::uint16_t>(output) == codes) << "floats: " << holdsFloats;
    }
}

TEST_F(Shaders, TablesRefuseWhatTheyCannotHold)
{
    EXPECT_EQ(ostra1DLUT(&gpu).create(gl::rgba32F).message(), "Error creating 1d lut.\n  - Bad format");
    const std::int32_t value = 0;
    EXPECT_EQ(ostra3DLUT(&gpu).upload(&value, 1).message(), "Invalid 3D LUT: insufficent number of vertices (1)");
}

/// Both interpolations in their plain form.
double interpolate(const std::vector<std::int32_t>& cube, int n, const Vector& v, CubeInterpolation interpolation)
{
    const int steps[] = {n * n, n, 1};
    int vertex = 0;
    double f[3];
    for (int axis = 0; axis < 3; ++axis) {
        // Keeps 1.0 inside the last cell: with n = 5 it gives cell 3 and fraction 1, so the reads
        // one step further stay within the cube.
        const int cell = std::min(int(v[axis] * (n - 1)), n - 2);
        f[axis] = double(v[axis]) * (n - 1) - cell;
        vertex += cell * steps[axis];
    }
    double sum = 0;
    if (interpolation == CubeInterpolation::Trilinear) {
        for (int r = 0; r < 2; ++r)
            for (int g = 0; g < 2; ++g)
                for (int b = 0; b < 2; ++b)
                    sum += (r ? f[0] : 1 - f[0]) * (g ? f[1] : 1 - f[1]) * (b ? f[2] : 1 - f[2]) *
                           cube[vertex + r * n * n + g * n + b];
        return sum / 65536;
    }
    int axes[] = {0, 1, 2};
    // Walks from the low corner of the cell to the high one, the axis with the largest fraction
    // first. For fractions 0.2, 0.5, 0.7 the steps are blue, green, red. Equal fractions give the
    // same sum in either order.
    std::sort(axes, axes + 3, [&](int a, int b) { return f[a] > f[b]; });
    sum = cube[vertex];
    for (const int axis : axes) {
        sum += f[axis] * (cube[vertex + steps[axis]] - cube[vertex]);
        vertex += steps[axis];
    }
    return sum / 65535;
}

TEST_F(Shaders, CubesOfChangingSizeAreInterpolated)
{
    std::vector<Vector> points{{0, 0, 0}, {1, 1, 1}, {1, 0, 0.5f}, {0.53125f, 0.53125f, 0.2f}};
    // Their fractions keep this order in both cubes, so the six tetrahedra are all met.
    Vector inside{0.2578125f, 0.53125f, 0.796875f};
    do
        points.push_back(inside);
    while (std::next_permutation(inside.begin(), inside.end()));

    // The same table takes both sizes, so the second upload has to replace a smaller cube.
    ostra3DLUT table(&gpu);
    for (const int n : {5, 17}) {
        std::vector<std::int32_t> cube(n * n * n);
        // The upper half of a 32-bit number, so values lie between 0 and 65535, and the fixed seed
        // repeats them in every run.
        std::generate(cube.begin(), cube.end(),
                      [seed = 1u]() mutable { return (seed = seed * 1664525u + 1013904223u) >> 16; });
        table.upload(cube.data(), n).throwIfError();
        for (const auto interpolation : {CubeInterpolation::Trilinear, CubeInterpolation::Tetrahedral}) {
            build("uniform vec3 v; uniform sampler3D " + table.uniformName() + ";",
                  table.glslMacros("v", "gl_FragColor.rgb", interpolation));
            for (const Vector& point : points) {
                // Above unit 0, which making the output uses.
                const scoped_bind program(shader), bound(table, 1);
                shader.setUniform(table.uniformName(), 1);
                const auto expected = static_cast<float>(interpolate(cube, n, point, interpolation));
                for (const float component : colorFor(point))
                    EXPECT_NEAR(component, expected, 1e-6f);
            }
        }
    }
}

}
}

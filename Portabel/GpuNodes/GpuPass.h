#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Kova
{

/// One run of a fragment program over a result texture, as plain data. A pass reads the result of the one before it;
/// the first reads the `area` of the node's input.
///
/// The text is GLSL 1.30 with a `main` that sets gl_FragColor. Samples are 0 to 1, and a 16-bit result is clamped and
/// rounded when it is stored. Whatever is added below is declared in front of the text, and so are these:
///
///     ivec2 position()       column and row of the output pixel
///     vec4 fetch(ivec2 at)   an input pixel; beyond the texture's edge the outermost one
///     vec4 pixel()           fetch(position())
///     vec4 opaque(vec3 rgb)  the colour clamped to 0 to 1, with an alpha of 1
///     ivec2 inputSize        columns and rows of what the pass reads
///
/// Three planes arrive as four with an alpha of 1, one plane as (value, 0, 0, 1). Describe the passes anew for every
/// frame: the program is built only when its text has changed, a side texture uploaded only when its content has.
class GpuPass
{
public:
    struct Uniform
    {
        std::string name;
        bool isInteger;
        std::vector<double> components;
    };
    struct Matrix
    {
        std::string name;
        std::array<double, 9> values;
    };
    struct SideTexture
    {
        enum Kind
        {
            Curve,
            HalfCurve,
            TrilinearCube,
            TetrahedralCube,
            Table
        };

        std::string name;
        Kind kind;
        int width;
        int height;
        std::string_view bytes;
        std::shared_ptr<const void> owner; ///< of the bytes, where the operation doesn't keep them
    };
    struct Size
    {
        int cols;
        int rows;
    };
    struct Description
    {
        std::string text;
        std::vector<Uniform> uniforms;
        std::vector<Matrix> matrices;
        std::vector<SideTexture> sideTextures;
        std::optional<Size> size;
        std::optional<int> planes;
        bool isHalf = false;
        std::string errorContext;
        bool quotesText = false;
    };

    explicit GpuPass(std::string text) { m_description.text = std::move(text); }

    /// An int (also for a bool), a float, or a vector of 2 to 4 of either.
    GpuPass& uniform(std::string name, int value) { return uniform(std::move(name), {value}); }
    GpuPass& uniform(std::string name, double value) { return uniform(std::move(name), {value}); }
    GpuPass& uniform(std::string name, std::initializer_list<int> values)
    {
        return add({std::move(name), true, std::vector<double>(values.begin(), values.end())});
    }
    GpuPass& uniform(std::string name, std::initializer_list<double> values)
    {
        return add({std::move(name), false, values});
    }
    template <class Number, std::size_t count>
    GpuPass& uniform(std::string name, const std::array<Number, count>& values)
    {
        static_assert(count >= 2 && count <= 4);
        return add({std::move(name), std::is_integral_v<Number>, std::vector<double>(values.begin(), values.end())});
    }
    /// `vec3 name(vec3)` multiplies by the matrix, which becomes part of the text with six decimals.
    GpuPass& matrix(std::string name, const std::array<std::array<double, 3>, 3>& rows);

    // What these three point to must stay as it is until the frame is done.

    /// `name(x)` is the entry, out of 65536, for a float, vec3 or vec4 of 0 to 1.
    GpuPass& curve(std::string name, const std::uint16_t* entries);
    /// The same for entries that are not scaled, and held as half floats.
    GpuPass& halfCurve(std::string name, const float* entries);
    /// `float name(vec3)` interpolates at a place of 0 to 1 between whole numbers of codes, and scales like a sample.
    /// Vertex (i, j, k) stands at (i * size + j) * size + k.
    GpuPass& cube(std::string name, const double* vertices, int size, bool isTetrahedral);

    /// `float name(int x, int y)` is the value at y * width + x.
    GpuPass& table(std::string name, int width, std::vector<float> values);

    /// Without it, the result has the size of the operation's `outputShape`.
    GpuPass& size(int cols, int rows) { return m_description.size = Size{cols, rows}, *this; }
    /// 1, 3 or 4 planes of 16 bits. Without it or the next, the result has the format of what the pass reads.
    GpuPass& planes(int count) { return m_description.planes = count, *this; }
    /// Four planes of half floats.
    GpuPass& halfFloats() { return m_description.isHalf = true, *this; }

    /// A line in front of every error of the pass.
    GpuPass& errorContext(std::string line) { return m_description.errorContext = std::move(line), *this; }
    /// The error for a program that can't be built shows its text.
    GpuPass& quotesTextInErrors() { return m_description.quotesText = true, *this; }

    const Description& description() const { return m_description; }

private:
    GpuPass& add(Uniform uniform) { return m_description.uniforms.push_back(std::move(uniform)), *this; }
    template <class Value>
    GpuPass& add(std::string name, SideTexture::Kind kind, int width, int height, const Value* values,
                 std::size_t count);

    Description m_description;
};

/// Without any, a node hands its input on.
using GpuPasses = std::vector<GpuPass>;

}

/*
 * Writes pieces of GLSL as strings: numbers, a lookup in a rectangle texture, and a macro that
 * interpolates in a colour cube. glslMacros joins a common start, which finds the lower corner ci
 * of the cell, with a trilinear or tetrahedral body, and adds a call of the macro. Both bodies
 * read the cell's corners through vertexSample, where red is bit 2 of the corner number, green bit
 * 1 and blue bit 0.
 */
#include "ostra/GlslText.h"

#include "foundation/Text.h"

#include <cmath>
#include <vector>

namespace ostra
{
namespace
{

using Kova::formatString;
using Lines = std::vector<std::string>;

/// A corner of a cell has a bit for each axis.
constexpr int cornerBit(char axis)
{
    return axis == 'r' ? 4 : axis == 'g' ? 2 : 1;
}

/// Blue runs fastest in the table, as x does in a texture.
std::string vertexSample(const std::string& sampler, int corner)
{
    // Corner 5 is 101 in binary and gives vec3(1.0, 0.0, 1.0), one step in red and in blue.
    return formatString("texture3D(%s, ((ci + vec3(%d.0, %d.0, %d.0)) * texel).zyx).xyz", sampler, corner >> 2,
                        corner >> 1 & 1, corner & 1);
}

Lines trilinearBody(const std::string& sampler)
{
    Lines lines{"vec3 f0 = ((idx) * (N - 1.0)) - ci;"};
    std::string sum;
    for (int corner = 0; corner < 8; ++corner) {
        const auto factor = [&](char axis) {
            // A set bit takes the fraction and a clear one its complement, so the eight weights
            // add up to 1. Corner 6 gets f110 = f0.r * f0.g * (1.0 - f0.b).
            return formatString(corner & cornerBit(axis) ? "f0.%s" : "(1.0 - f0.%s)", std::string(1, axis));
        };
        const std::string weight = formatString("f%d%d%d", corner >> 2, corner >> 1 & 1, corner & 1);
        lines.push_back(formatString("float %s = %s * %s * %s;", weight, factor('r'), factor('g'), factor('b')));
        sum += (corner == 0 ? "" : " + ") + weight + " * " + vertexSample(sampler, corner);
    }
    lines.push_back("result = (" + sum + ") / 65536.0;");
    return lines;
}

/// The walk from the lower to the upper corner along the axes, the one with the largest fraction first.
std::string tetrahedron(const std::string& sampler, const std::string& axes)
{
    std::string sum, previous = "1.0";
    int corner = 0;
    // For "rgb" the corners are 0, 4, 6 and 7, with the weights 1 - f.r, f.r - f.g, f.g - f.b and
    // f.b. None is negative as long as the axes come in falling order of their fractions.
    for (const char axis : axes) {
        const std::string fraction = std::string("f.") + axis;
        sum += formatString("(%s - %s) * %s + ", previous, fraction, vertexSample(sampler, corner));
        previous = fraction;
        corner |= cornerBit(axis);
    }
    return formatString("result = (%s%s * %s) / 65535.0;", sum, previous, vertexSample(sampler, corner));
}

Lines tetrahedralBody(const std::string& sampler)
{
    // On a tie either branch gives the same result, because the corner where the two walks differ
    // has weight 0.
    return {"vec3 f = ((idx) * (N - 1.0)) - ci;",
            "if (f.r > f.g) {",
            "if (f.g > f.b) " + tetrahedron(sampler, "rgb"),
            "else if (f.r > f.b) " + tetrahedron(sampler, "rbg"),
            "else " + tetrahedron(sampler, "brg"),
            "} else {",
            "if (f.b > f.g) " + tetrahedron(sampler, "bgr"),
            "else if (f.b > f.r) " + tetrahedron(sampler, "gbr"),
            "else " + tetrahedron(sampler, "grb"),
            "}"};
}

}

std::string glslNumber(double value)
{
    // Adding 0 takes the sign from a negative zero.
    return std::fmod(value, 1.0) == 0.0 ? formatString("%.1f", value + 0.0) : formatString("%f", value);
}

std::string glslInt(int value)
{
    return formatString("%d", value);
}

std::string glslLookup(const std::string& sampler, const std::string& x, const std::string& target)
{
    // On the edge of a texel, rounding would decide which entry is read.
    const std::string centre = x + " + 0.5 / 256.0";
    // The whole part picks the row and the fraction one of 256 columns: x = 2.25 reads column 64
    // of row 2.
    return formatString("%s = texture2DRect(%s, vec2(fract(%s) * 256.0, %s)).r;", target, sampler, centre, centre);
}

std::string glslMacros(const std::string& sampler, int verticesPerAxis, const std::string& index,
                       const std::string& result, CubeInterpolation interpolation)
{
    const bool isTrilinear = interpolation == CubeInterpolation::Trilinear;
    const std::string macro = (isTrilinear ? "trilinear" : "tetrahedral") + sampler;
    // The braces form a block, so one shader can use the macro repeatedly without declaring N or
    // ci twice.
    const Lines start{"{", "float N = float(" + glslInt(verticesPerAxis) + ");", "float texel = 1.0 / (N - 1.0);",
                      "vec3 ci = vec3(floor((idx) * (N - 1.0)));"};

    std::string text = "#define " + macro + "(idx, result) \\\n";
    for (const Lines& lines : {start, isTrilinear ? trilinearBody(sampler) : tetrahedralBody(sampler), Lines{"}"}})
        for (const std::string& line : lines)
            text += line + " \\\n";
    // The backslashes keep the macro on one logical line, and the empty line ends it before the
    // call.
    return text + formatString("\n%s(%s, %s);\n", macro, index, result);
}

}

#pragma once

#include <string>

/// Pieces of shader text. None of them needs OpenGL or depends on the locale.
namespace ostra
{

/// A float literal: "2.0" for a whole number, else six decimals.
std::string glslNumber(double value);
std::string glslInt(int value);

/// The statement that reads a table of 65536 entries from a rectangle sampler; x is the index divided by 256.
std::string glslLookup(const std::string& sampler, const std::string& x, const std::string& target);

enum class CubeInterpolation
{
    Trilinear,
    Tetrahedral
};

/// A macro that interpolates in a cube of 16-bit codes, and the statement that applies it to a vec3 in 0..1. The result
/// is a vec3 on the scale 0..1.
std::string glslMacros(const std::string& sampler, int verticesPerAxis, const std::string& index,
                       const std::string& result, CubeInterpolation interpolation);

}

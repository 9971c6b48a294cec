#pragma once

#include "foundation/ErrorValue.h"

#include <array>
#include <string>
#include <string_view>

namespace ostra
{

/// A 3 x 3 colour matrix on its way into a shader text. Only `create` needs OpenGL.
class ostraMatrix
{
public:
    /// Reports the pending OpenGL errors.
    Kova::ErrorValue create();

    /// Three rows, ended by line breaks or "|", of three values between single blanks. What is missing or no number
    /// is 0.
    Kova::ErrorValue set(std::string_view text);
    /// The values row by row.
    void setFromMatrix(const std::array<double, 9>& values);

    /// The statement that assigns the matrix times the column vector `operand` to the target.
    std::string glslText(const std::string& operand, const std::string& target) const;

private:
    std::array<float, 9> m_values{};
};

}

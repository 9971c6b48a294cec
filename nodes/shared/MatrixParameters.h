#pragma once

#include "graph/node/ParameterTable.h"

#include <array>

namespace Kova
{

using ColorMatrix3 = std::array<std::array<double, 3>, 3>;
inline constexpr ColorMatrix3 identityMatrix{{{1.0, 0.0, 0.0}, {0.0, 1.0, 0.0}, {0.0, 0.0, 1.0}}};

/// The nine parameters "set00" to "set22" of a 3 x 3 matrix, row by row, declared as the identity.
template <class Owner, class Holder>
std::vector<Parameter<Owner>> matrixParameters(ColorMatrix3 Holder::*matrix)
{
    std::vector<Parameter<Owner>> parameters;
    for (std::size_t row = 0; row < 3; ++row)
        for (std::size_t col = 0; col < 3; ++col)
            parameters.emplace_back(
                formatString("set%d%d", row, col), [=](Owner& owner) -> double& { return (owner.*matrix)[row][col]; },
                row == col ? "1.0" : "0.0");
    return parameters;
}

}

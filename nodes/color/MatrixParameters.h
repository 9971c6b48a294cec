#pragma once

#include "graph/ParameterTable.h"

namespace Kova
{

/// The nine parameters "set00" to "set22" of a 3 x 3 matrix, row by row, declared as the identity.
template <class Owner, class Access>
std::vector<Parameter<Owner>> matrixParameters(Access matrixOf)
{
    std::vector<Parameter<Owner>> parameters;
    for (std::size_t row = 0; row < 3; ++row)
        for (std::size_t col = 0; col < 3; ++col) {
            const std::string name = formatString("set%d%d", row, col);
            parameters.emplace_back(
                name, name, [=](Owner& owner) -> double& { return matrixOf(owner)[row][col]; },
                row == col ? "1.0" : "0.0");
        }
    return parameters;
}

}

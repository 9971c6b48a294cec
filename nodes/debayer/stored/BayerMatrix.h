#pragma once

#include "foundation/ErrorValue.h"

#include <array>
#include <cstdint>
#include <string>

namespace Kova
{

/// A colour matrix given as text: three rows of three values, and a fourth row that may be left out.
class BayerMatrix
{
public:
    using Values = std::array<double, 12>;
    using Fixed = std::array<std::int32_t, 12>;

    void reset() { *this = {}; }
    /// An empty text is the identity. A refused text is kept too, with the numbers that stood in it.
    ErrorValue SetMatrix(std::string definition);

    const std::string& getDefinition() const { return m_definition; }
    const Values& values() const { return m_values; }
    /// With 12 bits behind the point.
    Fixed fixed() const;
    /// As far as the fixed-point values tell.
    bool isIdentity() const { return fixed() == BayerMatrix().fixed(); }
    std::string toString() const;

private:
    std::string m_definition;
    Values m_values{1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0};
};

}

#pragma once

#include "foundation/ErrorValue.h"

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace Kova
{

/// The colours of the 2 x 2 sites that a sensor mosaic repeats.
class BayerPattern
{
public:
    enum class Type
    {
        GRBG,
        GBRG,
        RGGB,
        BGGR
    };
    struct Position
    {
        int column = 0;
        int row = 0;

        bool operator==(const Position& other) const { return column == other.column && row == other.row; }
    };

    /// The four letters row by row, in either case. Throws where they are no pattern.
    explicit BayerPattern(std::string_view letters);

    /// As node types offer them to hosts.
    static std::vector<std::string> names() { return {"grbg", "gbrg", "rggb", "bggr"}; }
    static ErrorValue validate(std::string_view letters);
    /// Letters that are no pattern change nothing.
    ErrorValue set(std::string_view letters);

    const std::string& text() const { return m_text; }
    Type type() const { return m_type; }
    /// 0 red, 1 green, 2 blue.
    int colorAt(int x, int y) const { return m_colors[static_cast<std::size_t>(2 * (y & 1) + (x & 1))]; }
    /// Of the four sites, row by row.
    const std::array<int, 4>& colors() const { return m_colors; }

    Position red() const { return m_red; }
    Position blue() const { return {1 - m_red.column, 1 - m_red.row}; }
    Position greenInRedRow() const { return {1 - m_red.column, m_red.row}; }
    Position greenInBlueRow() const { return {m_red.column, 1 - m_red.row}; }
    Position green1() const { return m_red.row == 0 ? greenInRedRow() : greenInBlueRow(); } ///< in the upper row
    Position green2() const { return m_red.row == 0 ? greenInBlueRow() : greenInRedRow(); } ///< in the lower row

private:
    std::string m_text;
    Type m_type = Type::GRBG;
    Position m_red;
    std::array<int, 4> m_colors{};
};

}

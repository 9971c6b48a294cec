#pragma once

#include <array>
#include <cstdint>

namespace Kova
{

/// The PQX methods compare logarithmic samples. Below 255 both tables change nothing.
struct PqxLogTables
{
    static const PqxLogTables& instance();

    std::array<std::uint16_t, 65536> forward;
    std::array<std::uint16_t, 65536> backward;

private:
    PqxLogTables();
};

}

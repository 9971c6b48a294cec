#pragma once

#include <cstdint>
#include <vector>

namespace Kova
{

/// The built-in tone curve for a low-contrast look: 4096 levels of 12 bits, by code value of 12 bits.
const std::vector<std::uint16_t>& lccToneTable();

}

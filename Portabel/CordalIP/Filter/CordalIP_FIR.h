#pragma once

#include "foundation/ErrorValue.h"

#include <cstdint>

namespace Cordal
{

/// Turns a kernel into fixed point: normalised to its sum, and corrected so that it adds up to exactly 16384. Takes up
/// to 100 coefficients between -2 and 2 whose sum is 1 within 0.05 and whose magnitudes add up to 4 at most. A refused
/// kernel leaves the output as it was. Debug levels 1 and 2 print the steps.
Kova::ErrorValue CordalIP_FIRMap(const double* InKernel, std::uint32_t KernelSize, std::int16_t* OutKernel,
                                 std::uint32_t DbgLvl);

/// The same with the result 0 or -1. From debug level 2 on it prints the output kernel, also after a failure.
std::int32_t CordalIP_FIRMapPrint(const double* InKernel, std::int32_t KernelSize, std::int16_t* OutKernel,
                                  std::int32_t DbgLvl);

}

#pragma once

#include <Imath/half.h>

namespace Tobrik
{

/// The same as half(float(value)) for every element, only faster.
void convertToHalf(const double* values, half* halfs, int count);

}

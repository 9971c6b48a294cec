#pragma once

#include "nodes/scale/kernels/FilterSet.h"

namespace Kova
{

/// The kernels of one ratio for sharpness 0 and 200; those for other sharpnesses are blended from them. All phases have
/// the same gain, so that no grid shows in flat areas.
struct TabledKernels
{
    std::vector<int> steps;
    std::vector<int> soft;  ///< sharpness 0, laid out as in FilterSet
    std::vector<int> sharp; ///< sharpness 200
};

/// Throws where there are no kernels of this length for the ratio. What isn't stored is computed on first use.
const TabledKernels& tabledKernels(int taps, Ratio ratio);

}

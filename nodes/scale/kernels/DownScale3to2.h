#pragma once

#include "nodes/scale/kernels/FilterSet.h"

namespace Kova
{

/// The reduction to two thirds with kernels that were tuned by hand, the way the camera does it.
struct DownScale3to2
{
    static constexpr int kernelScale = 512;

    /// Nine coefficients. Every other output sample uses them reversed.
    static const std::vector<int>& selectKernel(int sharpness);
    static FilterSet filterSet(int sharpness);
    /// Always even.
    static int outputLength(int inputLength) { return inputLength / 3 * 2; }
};

}

/*
 * Works out line lengths for a fixed ratio, and remakes the kernels only when the parameters asked
 * for differ from those they were made with.
 */
#include "nodes/scale/passes/DownSampleXtoY.h"

#include <algorithm>

namespace Kova
{

int scaledLength(Ratio ratio, int length, int cut)
{
    if (cut < 0 || (cut >= length && length > 0))
        throw ErrorValue("can't cut %d pixels from %d", cut, length);
    // In 64 bits, as the product may exceed an int. With x = 3 and y = 2, a length of 101 without
    // a cut gives 202 / 3 = 67.
    return static_cast<int>(std::int64_t{std::max(length - cut, 0)} * ratio.y / ratio.x);
}

void DownSampleXtoY::setFilterParameters(int sharpness, int filterSize, bool useTabulatedFilter, int maxIterations)
{
    const int wanted = std::clamp(sharpness, 10, 500);
    const bool isUnchanged =
        wanted == m_sharpness && filterSize == m_filterSize && useTabulatedFilter == m_useTabulatedFilter;
    if (isUnchanged && m_kernels.taps > 0)
        return;
    // Built aside, so that a throw leaves the old kernels and their parameters in step.
    FilterSet kernels;
    if (useTabulatedFilter)
        kernels.setTabledKernels(filterSize, m_ratio, wanted);
    else if (isUnchanged)
        kernels.designKernels(filterSize, m_ratio, wanted);
    else
        kernels.designKernels(filterSize, m_ratio, wanted, maxIterations);
    m_kernels = std::move(kernels);
    m_sharpness = wanted;
    m_filterSize = filterSize;
    m_useTabulatedFilter = useTabulatedFilter;
}

LineSettings DownSampleXtoY::lines(int length, int cut, int offset, int sharpnessLimit) const
{
    return {&m_kernels, scaledLength(m_ratio, length, cut), offset, m_sharpness >= sharpnessLimit};
}

}

#pragma once

#include "nodes/scale/passes/ResamplingPass.h"

namespace Kova
{

/// What a ratio makes of a line less its cut. Throws for a negative cut, and for one that leaves nothing.
int scaledLength(Ratio ratio, int length, int cut);

/// Resampling by one fixed ratio. The kernels stay until other ones are asked for.
class DownSampleXtoY
{
public:
    explicit DownSampleXtoY(Ratio ratio) : m_ratio(ratio) {}

    /// Makes the kernels, unless those at hand were made for the same three values. The number of iterations counts
    /// only when one of the three changes. Throws where there are none of this kind; sharpness goes from 10 to 500.
    void setFilterParameters(int sharpness, int filterSize, bool useTabulatedFilter, int maxIterations);

    const FilterSet& getFilterSet() const { return m_kernels; }
    /// What becomes of lines of a length. Ringing is limited from a sharpness of `sharpnessLimit` on.
    LineSettings lines(int length, int cut, int offset, int sharpnessLimit) const;

private:
    Ratio m_ratio;
    FilterSet m_kernels; ///< those of the initial values are made on first use
    int m_sharpness = 100;
    int m_filterSize = 7;
    bool m_useTabulatedFilter = false;
};

}

#pragma once

#include "Portabel/CordalIP/img.h"
#include "graph/workers/ParallelProcessor.h"
#include "nodes/scale/kernels/FilterSet.h"
#include "nodes/scale/passes/RowFilters.h"

#include <vector>

namespace Kova
{

/// What a pass does along one direction. Without kernels the samples stay as they are.
struct LineSettings
{
    const FilterSet* kernels = nullptr;
    int outputLength = 0;
    int offset = 0; ///< the input sample on which the first output sample is centred
    bool limitsRinging = false;
};

/// Resamples images of one size: every row by one set of kernels, then every column by another. The picture doesn't
/// depend on the number of threads, and there is no intermediate image.
class ResamplingPass
{
public:
    enum class Work
    {
        Planes, ///< one job for each colour plane
        Stripes ///< as many jobs as there are threads
    };

    ResamplingPass(int inputRows, int inputCols, const LineSettings& horizontal, const LineSettings& vertical,
                   const RowFilters& filters = fastestRowFilters());

    int rows() const { return m_vertical.outputLength; }
    int cols() const { return m_horizontal.outputLength; }

    /// The output must have the size of the pass and as many planes as the input.
    void run(const Image& input, Image& output, const ParallelProcessor& parallel, Work work) const;

private:
    /// The lines of one direction, laid out for the inner loops.
    struct Lines
    {
        Lines(const LineSettings& settings, int inputLength);

        const Biased* kernel(int index) const { return kernels.data() + index % phases * taps; }

        int inputLength;
        int outputLength;
        int taps = 1; ///< 1 where the samples stay as they are
        int phases = 0;
        bool limitsRinging;
        std::vector<Biased> kernels;
        std::vector<int> centres; ///< the input sample in the middle of each output sample's window
    };
    class Band;

    void makeGroups(const std::vector<int>& steps);
    HorizontalFilter horizontalFilter() const;

    Lines m_horizontal;
    Lines m_vertical;
    const RowFilters& m_filters;
    std::vector<int> m_windows;
    std::vector<std::uint32_t> m_groups;
    int m_groupKinds = 1;
    bool m_hasWideBlocks = false;
    int m_innerBegin = 0; ///< columns whose windows lie inside the row
    int m_innerEnd = 0;
};

}

/*
 * Scales an image plane by plane with a filter set, first along the rows into an intermediate
 * plane, then along the columns of that. Both directions share one routine, which weights a window
 * of input samples around the base position of each output sample. The output size is derived from
 * the set, and that step also checks the set, so it has to come before any filtering.
 */
#include "nodes/scale/multiphase/DownscaleReference.h"

#include "nodes/scale/OutputSize.h"

namespace Kova
{
namespace
{

using Plane = Tobrik::matrix<std::uint16_t>;

/// The filter along one direction of an image.
class LineFilter
{
public:
    LineFilter(const MultiphaseFilterSet& set, int inputLength, int outputLength)
        : m_set(set), m_last(inputLength - 1), m_bases(set.basePositions(outputLength))
    {}

    /// `sampleAt` answers the samples of the input line.
    template <class SampleAt>
    std::uint16_t outputSample(int index, const SampleAt& sampleAt) const
    {
        const int phase = index % m_set.numphases;
        const double* weights = m_set.filters.rowAddress(phase);
        // The window starts `pivot` samples before the base. At base 0 with pivot 4 it starts at
        // -4, and the first four taps read sample 0, as the edge sample is repeated. Clamping in
        // 64 bits comes before the cast, because bases may not fit an int.
        const std::int64_t first =
            m_bases[static_cast<std::size_t>(index)] - m_set.pivot[static_cast<std::size_t>(phase)];
        double sum = 0.0;
        for (int t = 0; t < m_set.numtabs; ++t)
            sum += sampleAt(static_cast<int>(std::clamp<std::int64_t>(first + t, 0, m_last))) * weights[t];
        return toSample(sum + 0.5);
    }

private:
    const MultiphaseFilterSet& m_set;
    int m_last;
    std::vector<std::int64_t> m_bases;
};

void filterPlane(Plane& output, const Plane& input, const MultiphaseFilterSet& filterSet)
{
    const ImageShape shape = referenceShape({1, input.rows(), input.cols()}, filterSet);
    output.resize(shape.rows, shape.cols, {}, Memory::StandardMemAllocator()).throwIfError();
    Plane narrowed(input.rows(), shape.cols);

    const LineFilter horizontal(filterSet, input.cols(), shape.cols);
    for (int y = 0; y < input.rows(); ++y)
        for (int x = 0; x < shape.cols; ++x)
            narrowed.rowAddress(y)[x] = horizontal.outputSample(x, [&](int i) { return input.rowAddress(y)[i]; });

    // Reads the rounded samples of the first pass, so swapping the two directions could change the
    // result.
    const LineFilter vertical(filterSet, input.rows(), shape.rows);
    for (int y = 0; y < shape.rows; ++y)
        for (int x = 0; x < shape.cols; ++x)
            output.rowAddress(y)[x] = vertical.outputSample(y, [&](int i) { return narrowed.rowAddress(i)[x]; });
}

}

ImageShape referenceShape(const ImageShape& input, const MultiphaseFilterSet& filterSet)
{
    constexpr int longestSide = 65535;
    // Must come first, since outputLength divides by `instep`, which the check ensures isn't 0.
    filterSet.check().addContext("invalid filter set").throwIfError();
    const std::int64_t rows = filterSet.outputLength(input.rows);
    const std::int64_t cols = filterSet.outputLength(input.cols);
    if (std::max(rows, cols) > longestSide)
        throw ErrorValue("can't scale %d x %d pixels to %d x %d, the limit is %d", input.cols, input.rows, cols, rows,
                         longestSide);
    requireOutputSize(input, rows, cols);
    return {input.planes, static_cast<int>(rows), static_cast<int>(cols)};
}

void downscaleReference(Image& output, const Image& input, const MultiphaseFilterSet& filterSet)
{
    // Throws before the output is touched. Later, a failing plane ends the loop, leaving the
    // planes before it filtered.
    const ImageShape shape = referenceShape(shapeOf(input), filterSet);
    output.adjust(shape.planes, shape.rows, shape.cols, output.isEmpty() ? Tobrik::Alignment() : output.alignment(),
                  Memory::StandardMemAllocator());
    for (int plane = 0; plane < output.planeCount(); ++plane)
        downscaleReferenceImplemenation(output.plane(plane), input.plane(plane), filterSet);
}

void downscaleReferenceImplemenation(Plane& output, const Plane& input, const MultiphaseFilterSet& filterSet)
{
    ErrorValue result = asResult([&] { filterPlane(output, input, filterSet); });
    // The error is held back until the plane is black, then thrown on with its context.
    if (result.isError())
        output.zero();
    result.addContext("downscaleReferenceImplemenation:").throwIfError();
}

}

#pragma once

#include "Portabel/CordalIP/img.h"
#include "graph/node/Node.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <type_traits>

namespace Kova
{

/// NaN gives 0.
inline double clampToSampleRange(double value)
{
    return std::min(std::max(0.0, value), 65535.0);
}

/// The one way from a computed number to a sample: cut, not rounded. NaN and negatives give 0.
inline std::uint16_t toSample(double value)
{
    return static_cast<std::uint16_t>(static_cast<std::int32_t>(clampToSampleRange(value)));
}

struct ImageShape
{
    int planes = 0;
    int rows = 0;
    int cols = 0;
};

template <class Sample>
ImageShape shapeOf(const Tobrik::img<Sample>& image)
{
    return {image.planeCount(), image.rows(), image.cols()};
}

/// The same row of all colour planes of an image.
template <class Sample>
class PlaneRows
{
public:
    template <class Image>
    PlaneRows(Image& image, int y) : m_planes(std::min(image.planeCount(), maxPlanes))
    {
        for (int plane = 0; plane < m_planes; ++plane)
            m_rows[static_cast<std::size_t>(plane)] = image.plane(plane).rowAddress(y);
    }

    int planes() const { return m_planes; }
    Sample* operator[](int plane) const { return m_rows[static_cast<std::size_t>(plane)]; }

private:
    static constexpr int maxPlanes = 8;

    std::array<Sample*, maxPlanes> m_rows;
    int m_planes;
};
using ConstRows = PlaneRows<const std::uint16_t>;
using Rows = PlaneRows<std::uint16_t>;

/// What an operation may use while it computes one frame.
struct Frame
{
    const Node& node; ///< to log and to publish
    const ParallelProcessor& parallel;
    const Tobrik::Alignment& alignment;
    const Memory::MemAllocator& allocator;
    FrameInfo info;
    MetaDataMap metaData; ///< of the input; what the operation leaves in it goes on with the output
};

/// What one type of image node adds to the steps that all of them share (see CpuNode): its parameters and its
/// arithmetic. A plain type overrides `row` and no more. Types derive from this with their own sample type only where
/// their output isn't a 16-bit image.
template <class OutputSample>
class BasicImageOperation
{
public:
    using Sample = OutputSample;
    using Output = Tobrik::img<OutputSample>;

    virtual ~BasicImageOperation() = default;

    /// InPlace: a sample is read before its place is written, so the result may go into the input's memory.
    /// ReadOnly: the result is always a new image. Propagate: the output is the input's memory, nothing is computed.
    virtual DataAccessPolicy accessPolicy() const
    {
        return std::is_same_v<OutputSample, std::uint16_t> ? DataAccessPolicy::InPlace : DataAccessPolicy::ReadOnly;
    }
    virtual int minimumPlanes() const { return 0; }

    /// Before anything else of a frame: makes anew what changed parameters left stale, looks into the metadata. Here
    /// the operation also refuses parameters that it can't work with.
    virtual void prepare(Frame& /*frame*/, const Image& /*input*/) {}
    /// The part of the input that is worked on.
    virtual Tobrik::AOI area(const Image& input) const { return {0, input.rows(), 0, input.cols()}; }
    /// Planes and size of the output, from those of the area.
    virtual ImageShape outputShape(const ImageShape& input) const { return input; }
    /// True where the output equals the input, which is then not touched.
    virtual bool isIdentity() const { return false; }

    /// Fills the output, which may be the input itself. This one runs `row` over stripes.
    virtual void compute(const Image& input, Output& output, Frame& frame) const
    {
        frame.parallel.stripes(input.rows(), [&](const Stripe& stripe) {
            for (int y = stripe.start; y < stripe.end(); ++y)
                row(ConstRows(input, y), PlaneRows<OutputSample>(output, y), input.cols(), y);
        });
    }
    virtual void row(ConstRows /*in*/, PlaneRows<OutputSample> /*out*/, int /*width*/, int /*y*/) const {}
    /// How many planes `compute` fills; those beyond are copied from the input.
    virtual int computedPlanes() const { return 3; }

protected:
    static constexpr int allPlanes = std::numeric_limits<int>::max();
};
using ImageOperation = BasicImageOperation<std::uint16_t>;

}

#pragma once

#include "Portabel/CordalIP/Samples.h"
#include "Portabel/CordalIP/img.h"
#include "graph/node/Node.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <type_traits>

namespace Kova
{

struct ImageShape
{
    int planes = 0;
    int rows = 0;
    int cols = 0;

    Tobrik::AOI whole() const { return {0, rows, 0, cols}; }
    /// The shape of an area of the image. Throws where the area does not lie inside.
    ImageShape within(const Tobrik::AOI& area) const
    {
        if (area.dx < 1 || area.dy < 1)
            return {};
        if (area.x < 0 || area.y < 0 || area.dx > cols - area.x || area.dy > rows - area.y)
            throw ErrorValue("area %s does not lie in an image of size %ldx%ld", area.toString(), cols, rows);
        return {planes, area.dy, area.dx};
    }
};

template <class Sample>
ImageShape shapeOf(const Tobrik::img<Sample>& image)
{
    return {image.planeCount(), image.rows(), image.cols()};
}

/// The same row of all colour planes of an image. Take a plane's row once, outside of the loop over its samples.
template <class Sample>
class PlaneRows
{
public:
    using Planes = std::conditional_t<std::is_const_v<Sample>, const Tobrik::img<std::remove_const_t<Sample>>,
                                      Tobrik::img<Sample>>;

    PlaneRows(Planes& image, int y) : m_image(&image), m_y(y) {}

    int planes() const { return m_image->planeCount(); }
    Sample* operator[](int plane) const { return m_image->plane(plane).rowAddress(m_y); }

private:
    Planes* m_image;
    int m_y;
};
using ConstRows = PlaneRows<const std::uint16_t>;
using Rows = PlaneRows<std::uint16_t>;

/// What an operation may use while it computes one frame.
struct Frame
{
    const Node& node; ///< for logging, and for publishing values
    const ParallelProcessor& parallel;
    const Tobrik::Alignment& alignment;
    const Memory::MemAllocator& allocator;
    FrameInfo info;
    MetaDataMap metaData; ///< of the input; what the operation leaves in it goes on with the output
    /// Null unless the type has two in ports. If the port isn't connected, its `getImage` throws.
    NodePortInImg* secondInput = nullptr;
};

/// The work of one type of image node. NodeImgProcMonadic runs the steps that all types share and calls these hooks,
/// which are the same on the CPU and on the GPU.
class NodeOperation
{
public:
    virtual ~NodeOperation() = default;

    /// An input with fewer colour planes is refused.
    virtual int minimumPlanes() const { return 0; }
    /// The names of the in ports, one or two. A second input is read-only, and reached through Frame::secondInput.
    static std::vector<std::string> inPorts() { return {"in"}; }
    /// Whether the error for an unknown out port says which node was asked.
    virtual bool namesNodeInPortError() const { return true; }
    /// Where a node that can't be disabled knows the message "disable", it takes it and changes nothing.
    virtual bool knowsDisable() const { return true; }

    /// Throws where it does not know the action.
    virtual void executeAction(const NodeMessage& /*action*/) {}
    /// "rendermode" has chosen this half of a node in the place of its twin. Messages reach both halves, frames only
    /// one: an operation whose frames change its parameters copies those here.
    virtual void takeOverFrom(const NodeOperation& /*twin*/) {}

    /// Runs first in each frame: rebuild tables here whose parameters have changed, and read the metadata. Throw here
    /// for parameters and shapes that the operation can't work with: the last output is still untouched then.
    virtual void prepare(Frame& /*frame*/, const ImageShape& /*input*/) {}
    /// True if `minimumPlanes` is checked and `prepare` runs even while the node is disabled, so that they can fail it.
    virtual bool preparesWhileDisabled() const { return false; }
    /// The part of the input that is worked on.
    virtual Tobrik::AOI area(const ImageShape& input) const { return input.whole(); }
    /// Planes and size of the output, from those of the area.
    virtual ImageShape outputShape(const ImageShape& input) const { return input; }
};

/// An operation that computes on the CPU. Most types derive from ImageOperation, whose output is a 16-bit image,
/// declare their parameters and override only `row`.
template <class OutputSample>
class BasicImageOperation : public NodeOperation
{
public:
    using Sample = OutputSample;
    using Output = Tobrik::img<OutputSample>;

    /// InPlace: a sample is read before its place is written, so the result may go into the input's memory.
    /// ReadOnly: the result is always a new image. Propagate: the output is the input's memory, nothing is computed.
    virtual DataAccessPolicy accessPolicy() const
    {
        return std::is_same_v<OutputSample, std::uint16_t> ? DataAccessPolicy::InPlace : DataAccessPolicy::ReadOnly;
    }
    /// True while the parameters make the output equal to the input. `compute` isn't called then.
    virtual bool isIdentity() const { return false; }

    /// Fills the output, which may be the input itself. By default it calls `row` for each row, from several threads.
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
    /// Whether `compute` runs stripes. A thread count below 1 is then refused before the output is touched.
    virtual bool needsThreads() const { return computedPlanes() > 0; }

protected:
    static constexpr int allPlanes = std::numeric_limits<int>::max();
};
using ImageOperation = BasicImageOperation<std::uint16_t>;

}

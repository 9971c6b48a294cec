/*
 * Runs a CPU operation for one frame and decides which memory its result goes to. The base class
 * calls `shareInput` while the node is disabled and `computeOutput` otherwise. The latter picks
 * the operation's area and passes it to `compute`, which uses the input's memory where policy and
 * shape allow it, and an output image of the operation's shape elsewhere.
 */
#include "graph/node/CpuNode.h"

namespace Kova
{

template <class Sample>
BasicCpuNode<Sample>::BasicCpuNode(ElementIdHashedString id, const Tobrik::Alignment& alignment,
                                   const Memory::MemAllocator& allocator, bool canBeDisabled, bool hasSecondInput,
                                   std::unique_ptr<BasicImageOperation<Sample>> operation)
    : NodeImgProcMonadic(std::move(id), alignment, allocator, canBeDisabled, std::move(operation)),
      inPort(addInPort(hasSecondInput ? "in0" : "in")), outPort(addOutPort<NodePortOutImg>("out"))
{
    inPort.setDataAccessPolicy(imageOperation().accessPolicy());
    if (hasSecondInput) {
        secondInPort = &addInPort("in1");
        secondInPort->setDataAccessPolicy(DataAccessPolicy::ReadOnly);
    }
    // A half type has two ports named "out". `getOutPorts` shows one at a time, so a search by
    // name finds the one in use.
    if constexpr (isPlainImage)
        m_resultPort = &outPort;
    else
        m_resultPort = &addOutPort<NodePortOutImage<Sample>>("out");
}

template <class Sample>
std::vector<NodePortOut*> BasicCpuNode<Sample>::getOutPorts()
{
    if (isDisabled())
        return {&outPort};
    return {m_resultPort};
}

template <class Sample>
NodePortOut& BasicCpuNode<Sample>::shareInput()
{
    outPort.image.map(inPort.getImage());
    return outPort;
}

template <class Sample>
NodePortOut& BasicCpuNode<Sample>::computeOutput(Frame& frame, const ImageShape& shape)
{
    const Image& whole = inPort.getImage();
    const Tobrik::AOI area = imageOperation().area(shape);
    const bool isWhole = area == shape.whole();
    // An empty area gives an empty image instead of a cut of size 0.
    const Image input = isWhole ? whole : area.dx < 1 || area.dy < 1 ? Image() : Image(whole, area);
    compute(input, m_resultPort->image, frame);
    return *m_resultPort;
}

template <class Sample>
ErrorValue BasicCpuNode<Sample>::frameError(ErrorValue cause) const
{
    return cause.addContext("Processing failed in node %s", getId().toString());
}

template <class Sample>
bool BasicCpuNode<Sample>::canShareMemory(const Image& input, const ImageShape& shape) const
{
    const DataAccessPolicy policy = imageOperation().accessPolicy();
    if (policy == DataAccessPolicy::Propagate)
        return true;
    // An in-place result must fit the input exactly: an operation that makes 1 plane from 3 gets
    // separate memory even under InPlace.
    return policy == DataAccessPolicy::InPlace && !inPort.copyRequired && shape.planes == input.planeCount() &&
           shape.rows == input.rows() && shape.cols == input.cols();
}

template <class Sample>
void BasicCpuNode<Sample>::compute(const Image& input, Tobrik::img<Sample>& output, Frame& frame) const
{
    const BasicImageOperation<Sample>& operation = imageOperation();
    const ImageShape shape = operation.outputShape(shapeOf(input));
    const bool isIdentity = operation.isIdentity();
    if (!isIdentity && operation.needsThreads())
        frame.parallel.parts(); // throws where there are none
    if constexpr (isPlainImage) {
        if (canShareMemory(input, shape)) {
            // Planes beyond `computedPlanes` need no copy here, since they already hold the
            // input's samples.
            output.map(input);
            if (!isIdentity)
                operation.compute(input, output, frame);
            return;
        }
    }
    output.adjust(shape.planes, shape.rows, shape.cols, alignment(), allocator());
    if (!isIdentity)
        operation.compute(input, output, frame);
    if constexpr (isPlainImage) {
        const bool hasSameSize = input.rows() == output.rows() && input.cols() == output.cols();
        const int planes = hasSameSize ? std::min(input.planeCount(), output.planeCount()) : 0;
        // With 4 planes on both sides and 3 computed, only plane 3 is copied; an identity copies
        // planes 0 to 3. Where the sizes differ, `planes` is 0 and nothing is copied.
        for (int plane = isIdentity ? 0 : operation.computedPlanes(); plane < planes; ++plane)
            matcopy(output.plane(plane), input.plane(plane));
    }
}

// The members are defined in this source file, so another sample type needs its line here and in
// the header.
template class BasicCpuNode<std::uint16_t>;
template class BasicCpuNode<half>;

}

/*
 * Two small nodes whose results a test can work out by hand. AdderNode wraps the Adder operation
 * in a CpuNode, sets its gain and opens up its output port. SumNode does without an operation: its
 * process() reads the first sample of each input and makes an image of a single sample from them.
 */
#pragma once

#include "graph/node/CpuNode.h"
#include "support/TestImages.h"

#include <string>

namespace Kova::test
{

/// Adds its gain to each sample.
struct Adder : ImageOperation
{
    explicit Adder(DataAccessPolicy accessPolicy = DataAccessPolicy::ReadOnly) : policy(accessPolicy) {}

    static const ParameterTable<Adder>& parameters()
    {
        static const ParameterTable<Adder> table{{"gain", "setGain", [](Adder& a) -> int& { return a.gain; }, "1"}};
        return table;
    }
    DataAccessPolicy accessPolicy() const override { return policy; }
    void row(ConstRows in, Rows out, int width, int) const override
    {
        // The sum is an int, cut to 16 bits on storing: 65535 with a gain of 1 becomes 0.
        for (int x = 0; x < width; ++x)
            out[0][x] = static_cast<std::uint16_t>(in[0][x] + gain);
        // Thrown only after the row is written, so a failing node has already touched its output.
        if (fails)
            throw ErrorValue("no luck");
    }

    DataAccessPolicy policy;
    int gain = 1;
    bool fails = false; ///< after its work
};

class AdderNode : public CpuNode<Adder>
{
public:
    AdderNode(const std::string& name, int gain, DataAccessPolicy policy)
        : CpuNode({"Adder", name}, {}, Memory::ManagedMemAllocator(), {}, Adder(policy))
    {
        operation().gain = gain;
    }
    NodePortOutImg& out() { return outPort; }
};

/// Adds up its two inputs.
class SumNode : public NodeImgProcKadic
{
public:
    explicit SumNode(const std::string& name)
        : NodeImgProcKadic({"Sum", name}, {}, Memory::ManagedMemAllocator()), in0(addInPort("in0")),
          in1(addInPort("in1")), out(addOutPort<NodePortOutImg>("out"))
    {
        in0.setDataAccessPolicy(DataAccessPolicy::ReadOnly);
        in1.setDataAccessPolicy(DataAccessPolicy::ReadOnly);
    }
    void process(NodePortOut&, const FrameInfo&) override
    {
        out.image = makeImage(1, 1, 1, [&](int, int, int) {
            return in0.getImage().plane(0).rowAddress(0)[0] + in1.getImage().plane(0).rowAddress(0)[0];
        });
        // Cleared last: if reading an input or making the image throws, the flag stays as it was.
        out.dirty = false;
    }

    NodePortInImg& in0;
    NodePortInImg& in1;
    NodePortOutImg& out;
};

}

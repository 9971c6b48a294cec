#include "graph/Graph.h"

#include "graph/ImageInput.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova
{
using namespace test;

namespace
{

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
        for (int x = 0; x < width; ++x)
            out[0][x] = static_cast<std::uint16_t>(in[0][x] + gain);
    }

    DataAccessPolicy policy;
    int gain = 1;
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
        out.dirty = false;
    }

    NodePortInImg& in0;
    NodePortInImg& in1;
    NodePortOutImg& out;
};

/// A graph over one pixel of value 100.
class GraphTest : public testing::Test
{
protected:
    GraphTest()
    {
        graph.sendMsg(root, {"setWidth", 1});
        graph.sendMsg(root, {"setHeight", 1});
        graph.sendMsg(root, {"setInputImage", &pixel});
    }

    /// The pixel at the node's output after a run, and the nodes that had to run for it.
    std::pair<int, std::string> run(AdderNode& node)
    {
        graph.process(node.out(), {});
        std::string names;
        for (const GraphStatistics::NodeTiming& timing : graph.statistics().nodeTimings)
            names += timing.node[timing.node.size() - 2];
        return {valueOf(node), names};
    }
    static int valueOf(AdderNode& node) { return node.out().image.plane(0).rowAddress(0)[0]; }
    void connect(Node& from, Node& to) { graph.connect(from, "out", to, "in"); }

    using Result = std::pair<int, std::string>;

    std::uint16_t pixel = 100;
    ImageInputCpuNode root{{"ImageInput", "r"}, {}, Memory::ManagedMemAllocator()};
    AdderNode a{"a", 1, DataAccessPolicy::ReadOnly};
    AdderNode b{"b", 10, DataAccessPolicy::InPlace};
    AdderNode c{"c", 200, DataAccessPolicy::InPlace};
    Graph graph;
};

}

TEST_F(GraphTest, RunsOnlyWhatIsStale)
{
    connect(root, a);
    connect(a, b);
    EXPECT_EQ(run(b), Result(111, "rab"));
    EXPECT_EQ(run(b), Result(111, ""));
    graph.sendMsg(b, {"setGain", 20});
    // The pixel of a was overwritten by b.
    EXPECT_EQ(run(b), Result(121, "ab"));
    EXPECT_EQ(run(b), Result(121, ""));
    graph.sendMsg(a, {"setGain", 1});
    EXPECT_EQ(run(b), Result(121, ""));
    graph.setGraphDirty(root);
    EXPECT_EQ(run(b), Result(121, "rab"));

    graph.setReleaseMode(true);
    graph.sendMsg(b, {"setGain", 30});
    EXPECT_EQ(run(b), Result(131, "ab"));
    EXPECT_TRUE(a.out().image.isEmpty());
    graph.sendMsg(b, {"setGain", 40});
    EXPECT_EQ(run(b), Result(141, "rab"));
}

TEST_F(GraphTest, KeepsWhatSeveralRead)
{
    // b and c would both write into the pixel of a, c by way of a node that only hands it on.
    AdderNode disabled{"d", 0, DataAccessPolicy::InPlace};
    graph.sendMsg(disabled, {"disable", true});
    connect(root, a);
    connect(a, b);
    EXPECT_EQ(run(b), Result(111, "rab"));
    connect(a, disabled);
    connect(disabled, c);
    EXPECT_EQ(run(c), Result(301, "adc"));
    EXPECT_EQ(run(b), Result(111, "b"));
    EXPECT_EQ(valueOf(c), 301);

    graph.setRenderTarget(disabled.out(), true);
    graph.disconnect(a, "out", b, "in");
    EXPECT_EQ(a.out().connections().size(), 1u);
    EXPECT_EQ(run(c).first, 301);
    EXPECT_EQ(valueOf(disabled), 101);
}

TEST_F(GraphTest, RefusesConnectionsThatMakeNoSense)
{
    connect(root, a);
    connect(a, b);
    connect(b, c);
    const auto failure = [&](Node& from, Node& to) { return asResult([&] { connect(from, to); }).message(); };
    EXPECT_EQ(failure(c, b), "The in port 'in' of node ElementID(Adder:b) is already connected with out port "
                             "ElementID(Adder:a:out).");
    EXPECT_EQ(failure(a, root), "root nodes do not have input ports");
    graph.disconnect(root, "out", a, "in");
    EXPECT_EQ(failure(c, a), "Graph consistency check failed\n  - There are cycles in the graph");
    connect(root, a);
    EXPECT_EQ(run(c), Result(311, "rabc"));
}

TEST_F(GraphTest, WalksADiamondOnce)
{
    // 2^40 ways lead from the root to the end.
    std::vector<std::unique_ptr<SumNode>> sums;
    connect(root, a);
    graph.sendMsg(a, {"setGain", -100});
    Node* last = &a;
    for (int i = 0; i < 40; ++i) {
        sums.push_back(std::make_unique<SumNode>(std::to_string(i)));
        graph.connect(*last, "out", *sums.back(), "in0");
        graph.connect(*last, "out", *sums.back(), "in1");
        last = sums.back().get();
    }
    EXPECT_EQ(graph.getRootNodes(sums.back()->out), std::vector<Node*>{&root});
    graph.process(sums.back()->out, {});
    EXPECT_EQ(graph.statistics().processedNodes, 42);
    graph.setGraphDirty(root);
    EXPECT_TRUE(sums.back()->out.dirty);
}

TEST_F(GraphTest, TellsWhyANodeRefusesAMessage)
{
    const auto failure = [&](const NodeMessage& message) {
        return asResult([&] { graph.sendMsg(a, message); }).message();
    };
    EXPECT_EQ(failure({"gain", 1}), "");
    graph.setStrictMessages(true);
    EXPECT_EQ(failure({"gain", 1}), "Sending message gain to ElementID(Adder:a) failed (unknown message)\n  - "
                                    "ElementID(Adder:a): unknown message type 'gain'");
    EXPECT_EQ(failure({"setGain", 1.0}),
              "Sending message setGain to ElementID(Adder:a) failed\n  - ElementID(Adder:a): invalid data type double "
              "in message 'setGain' (boost::bad_any_cast: failed conversion using boost::any_cast).");
}

}

/*
 * Connects small nodes into graphs over one pixel and checks which of them run again, whose memory
 * is overwritten and what is refused. The fixture's run() processes the graph up to one node's
 * output and returns the value there with a letter for each node that ran, so Result(121, "ab")
 * means that a and b ran and gave 121. An InPlace node may write into the picture of the node
 * before it, which then has to run again before its own value can be used anew. The last tests
 * send messages straight to a node and read its answer.
 */
#include "graph/Graph.h"

#include "graph/ImageInput.h"
#include "graph/MetaNode.h"
#include "nodes/color/Aces.h"
#include "nodes/color/balance/BayerColorBalance.h"
#include "support/ArithmeticNodes.h"

#include <gtest/gtest.h>

namespace Kova
{
using namespace test;

namespace
{

/// A graph over one pixel of value 100.
class GraphTest : public testing::Test
{
protected:
    GraphTest()
    {
        graph.sendMsg(root, {"setWidth", 1});
        graph.sendMsg(root, {"setHeight", 1});
        // The root gets the address of pixel, so in-place nodes can write through to the member
        // itself.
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
    // Declared after the nodes, so that it is destroyed while they still exist; it refers to them
    // and does not own them.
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
    // The gain is 1 already, so nothing becomes stale.
    graph.sendMsg(a, {"setGain", 1});
    EXPECT_EQ(run(b), Result(121, ""));
    graph.setGraphDirty(root);
    EXPECT_EQ(run(b), Result(121, "rab"));

    graph.setReleaseMode(true);
    graph.sendMsg(b, {"setGain", 30});
    // The root still has its picture from before the release mode. This run frees what it has
    // used, so the next change in b starts again at the root.
    EXPECT_EQ(run(b), Result(131, "ab"));
    EXPECT_TRUE(a.out().image.isEmpty());
    graph.sendMsg(b, {"setGain", 40});
    EXPECT_EQ(run(b), Result(141, "rab"));
}

TEST_F(GraphTest, DoesNotGoOnFromWhatAFailureLeft)
{
    connect(root, a);
    connect(a, b);
    b.operation().fails = true;
    EXPECT_THROW(run(b), ErrorValue);
    b.operation().fails = false;
    // The pixel of a counts as spoilt by the failed b, so a runs again too. The root does not,
    // because a only reads its picture.
    EXPECT_EQ(run(b), Result(111, "ab"));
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
    // The pixel of a was overwritten while b was its only reader, so a runs again. With two
    // readers it is kept, and b can start from 101 below without a.
    EXPECT_EQ(run(c), Result(301, "adc"));
    EXPECT_EQ(run(b), Result(111, "b"));
    EXPECT_EQ(valueOf(c), 301);

    // As a render target the output of d must survive. Without b there is a single chain left, in
    // which c could otherwise write over it; the 101 has to stay.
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
    EXPECT_EQ(asResult([&] { graph.disconnect(root, "left", a, "in"); }).message(),
              "Disconnecting port 'in' of node 'Adder' from port 'left' of node 'ImageInput' failed\n  - Out port with "
              "ID 'left' not found");
    // The input of a has to be free, or the refusal would be about the occupied port and not about
    // the cycle.
    graph.disconnect(root, "out", a, "in");
    EXPECT_EQ(failure(c, a), "Graph consistency check failed\n  - There are cycles in the graph");
    connect(root, a);
    // The refused connections have left nothing behind: 100 + 1 + 10 + 200 = 311.
    EXPECT_EQ(run(c), Result(311, "rabc"));
}

TEST_F(GraphTest, NeedsPortNamesAndUniqueNodes)
{
    EXPECT_EQ(asResult([&] { graph.connect(root, "", a, ""); }).message(), "Internal error: portOut string is empty");
    EXPECT_EQ(asResult([&] { graph.disconnect(root, "out", a, ""); }).message(),
              "Internal error: portIn string is empty");
    AdderNode twin{"a", 1, DataAccessPolicy::ReadOnly};
    connect(root, a);
    EXPECT_EQ(asResult([&] { connect(root, twin); }).message(), "Node ID has to be unique (node ElementID(Adder:a))");
    graph.disconnect(root, "out", a, "in");
    graph.deleteNode(a);
    connect(root, twin);
    EXPECT_EQ(graph.findNode(a.getId()), &twin);
}

TEST_F(GraphTest, CopiesAlwaysForConnectionsThatAreMadeSo)
{
    // The setting is fixed when a connection is made: root to b copies, b to c does not. So pixel
    // keeps its 100, while c writes 100 + 10 + 200 = 310 over the pixel of b.
    graph.setCopyAlways(true);
    connect(root, b);
    graph.setCopyAlways(false);
    connect(b, c);
    EXPECT_EQ(run(c), Result(310, "rbc"));
    EXPECT_EQ(std::pair(int(pixel), valueOf(b)), std::pair(100, 310));

    graph.disconnect(root, "out", b, "in");
    connect(root, b);
    run(c);
    // Connected anew without the setting, b and c both write into the fixture's pixel.
    EXPECT_EQ(pixel, 310);
}

TEST_F(GraphTest, SendsToAllNodesThatMatchAPattern)
{
    AdderNode ab{"ab", 1, DataAccessPolicy::ReadOnly};
    connect(root, a);
    connect(a, ab);
    connect(ab, b);
    // Shows the gains of a, ab and b in this order, then the error if there was one.
    const auto gainsAfter = [&](const char* type, const char* name, int gain) {
        const ErrorValue result = asResult([&] { graph.sendMsg({type, name}, {"setGain", gain}); });
        return formatString("%d%d%d%s", a.operation().gain, ab.operation().gain, b.operation().gain, result.message());
    };
    EXPECT_EQ(gainsAfter("*", "*", 2), "222");
    EXPECT_EQ(gainsAfter("Adder", "a", 3), "322");
    // What follows an asterisk is ignored, so a*ignored matches a and ab. Without one the whole
    // text must match: Add fits no type here, and finding no node is not an error.
    EXPECT_EQ(gainsAfter("Add*", "a*ignored", 4), "442");
    EXPECT_EQ(gainsAfter("Add", "*", 5), "442");
    EXPECT_EQ(gainsAfter("*", "a**", 6), "442internal error: Multiple placeholders are not supported (a**)");
    EXPECT_EQ(run(b), Result(110, "rabb"));
}

TEST_F(GraphTest, RefusesAMessageThatClosesACycle)
{
    // Its output depends on its second input only after a message.
    struct Switch : SumNode
    {
        using SumNode::SumNode;
        std::vector<InternalEdge> getInternalEdges() override { return edges; }
        MessageResult receiveMsg(const NodeMessage&) override
        {
            edges.push_back({&in1, &out});
            MessageResult result;
            // Tells the graph that the internal edges have changed, so its check for cycles has to
            // run again.
            result.structureChanged = true;
            return result;
        }

        std::vector<InternalEdge> edges{{&in0, &out}};
    } node("s");
    connect(node, a);
    // The two nodes form a ring here, which is allowed as long as in1 does not lead to out inside
    // the node.
    graph.connect(a, "out", node, "in1");
    EXPECT_EQ(asResult([&] {
                  graph.sendMsg(node, {"close", {}});
              }).message(),
              "Consistency of graph after sending message close to ElementID(Sum:s) is bad\n  - Graph consistency "
              "check failed\n  - There are cycles in the graph");
}

TEST_F(GraphTest, WalksADiamondOnce)
{
    // 2^40 ways lead from the root to the end.
    std::vector<std::unique_ptr<SumNode>> sums;
    connect(root, a);
    // 100 - 100 = 0, a value that stays 0 through forty sums with itself, where another would
    // double each time.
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
    // The root, a and the 40 sums, each processed once.
    EXPECT_EQ(graph.statistics().processedNodes, 42);
    graph.setGraphDirty(root);
    EXPECT_TRUE(sums.back()->out.dirty);
}

TEST_F(GraphTest, ANodeThatWasNeverConnectedIsItsOwnRoot)
{
    EXPECT_EQ(graph.getRootNodes(a.out()), std::vector<Node*>{&a});
    connect(root, a);
    EXPECT_EQ(graph.getRootNodes(a.out()), std::vector<Node*>{&root});
}

TEST_F(GraphTest, TellsWhyANodeRefusesAMessage)
{
    const auto failure = [&](const NodeMessage& message) {
        return asResult([&] { graph.sendMsg(a, message); }).message();
    };
    // An unknown message passes in silence until strict messages are switched on.
    EXPECT_EQ(failure({"gain", 1}), "");
    graph.setStrictMessages(true);
    EXPECT_EQ(
        failure({"gain", 1}),
        "Sending message gain to ElementID(Adder:a) failed (ElementID(Adder:a): unknown message type 'gain')\n  - "
        "ElementID(Adder:a): unknown message type 'gain'");
    EXPECT_EQ(failure({"setGain", 1.0}),
              "Sending message setGain to ElementID(Adder:a) failed\n  - ElementID(Adder:a): invalid data type double "
              "in message 'setGain' (boost::bad_any_cast: failed conversion using boost::any_cast).");
}

TEST_F(GraphTest, SwitchesBetweenImplementations)
{
    MetaNode::Implementations both;
    both[Implementation::Cpu] = std::make_unique<AdderNode>("m", 1000, DataAccessPolicy::InPlace);
    both[Implementation::OpenGl] = std::make_unique<AdderNode>("m", 2000, DataAccessPolicy::InPlace);
    MetaNode m({"Adder", "m"}, std::move(both));
    connect(root, a);
    connect(a, m);
    connect(m, c);
    EXPECT_EQ(run(c), Result(1301, "ramc"));
    graph.sendMsg(m, {"rendermode", std::string("gpu")});
    EXPECT_EQ(run(c), Result(2301, "amc"));
    EXPECT_EQ(
        asResult([&] {
            graph.sendMsg(m, {"rendermode", std::string("cuda")});
        }).message(),
        "Sending message rendermode to ElementID(Adder:m) failed\n  - ElementID(Adder:m): 'rendermode' is no longer "
        "supported");
    // The refused mode still has an effect: m is back on the Cpu implementation. Asking for the
    // one already in use makes m stale as well, so the nodes run again below.
    EXPECT_EQ(run(c), Result(1301, "amc"));
    graph.sendMsg(m, {"rendermode", std::string("cpu")});
    EXPECT_EQ(run(c), Result(1301, "amc"));

    EXPECT_EQ(m.getImplementationNumbers(), (std::vector{Implementation::Cpu, Implementation::OpenGl}));
    // Without a number the port of the active implementation is meant, here that of Cpu.
    EXPECT_NE(&m.getOutPort("out", Implementation::OpenGl), &m.getOutPort("out"));
    EXPECT_EQ(asResult([&] { m.getInPort("in", Implementation::Cuda); }).message(), "Invalid implementation");
    EXPECT_EQ(asResult([&] { m.switchImplementation(Implementation::Cuda); }).message(),
              "Implementation 2 does not exist");
    EXPECT_EQ(asResult([&] { m.isRootNodeDirty(); }).message(), "Can haz no RootNode");
}

TEST_F(GraphTest, ASwitchThatFailsChangesNothing)
{
    const ElementIdHashedString id("Adder", "m");
    MetaNode::Implementations both;
    both[Implementation::Cpu] = std::make_unique<AdderNode>("m", 1000, DataAccessPolicy::ReadOnly);
    both[Implementation::OpenGl] =
        std::make_unique<CpuNode<Aces>>(id, Tobrik::Alignment(), Memory::ManagedMemAllocator());
    MetaNode m(id, std::move(both));
    connect(root, a);
    connect(a, m);
    connect(m, c);
    EXPECT_EQ(run(c).first, 1301);
    // Aces delivers half floats, which the connected input of c cannot take, so the switch is
    // refused. The node returns the error in its result, where graph.sendMsg would throw it.
    EXPECT_EQ(m.receiveMsg({"rendermode", std::string("gpu")}).error.message(),
              "ElementID(Adder:m): Image input port cannot be connected with Half precision floating point image "
              "output port");
    graph.sendMsg(a, {"setGain", 2});
    // The adder is still active: 100 + 2 + 1000 + 200 = 1302.
    EXPECT_EQ(run(c), Result(1302, "amc"));
}

TEST_F(GraphTest, TheInputNodeSaysWhatItLacks)
{
    // The message itself is accepted; the wrong number of planes shows only in the run.
    graph.sendMsg(root, {"setColorPlanes", 2});
    const std::string cause = "ImageInputCpuNode not parameterised correctly! Incorrect Number of color planes.";
    EXPECT_EQ(asResult([&] { graph.process(root.getOutPort("out"), {}); }).message(),
              "Processing failed in node ElementID(ImageInput:r): " + cause + "\n  - " + cause);
}

TEST(CpuNode, ThatCannotBeDisabledTakesAnyValueForIt)
{
    // The false in braces makes this a node that cannot be disabled. It accepts the message
    // whatever the value, so even a double passes.
    CpuNode<Adder> node({"Adder", "a"}, {}, Memory::ManagedMemAllocator(), {false}, Adder());
    for (const boost::any& value : {boost::any(true), boost::any(0.5)})
        EXPECT_EQ(node.receiveMsg({"disable", value}).returnType, MsgReturnType::MsgHandled);
    EXPECT_FALSE(node.isDisabled());
}

TEST(MetaNode, JoinsWhatItsImplementationsAnswer)
{
    const Memory::ManagedMemAllocator allocator;
    const ElementIdHashedString id("Mixed", "m");
    MetaNode::Implementations both;
    both[Implementation::Cpu] = std::make_unique<CpuNode<Aces>>(id, Tobrik::Alignment(), allocator);
    both[Implementation::OpenGl] = std::make_unique<CpuNode<BayerColorBalance>>(id, Tobrik::Alignment(), allocator);
    MetaNode node(id, std::move(both));

    const auto answer = [&](const char* name, boost::any value) {
        const MessageResult result = node.receiveMsg({name, std::move(value)});
        return std::pair(result.returnType, result.stateChanged);
    };
    for (const char* known : {"setIso", "overscan"}) {
        // The same value sent twice is handled both times but changes the state only once, and a
        // double is turned away.
        EXPECT_EQ(answer(known, 5), std::pair(MsgReturnType::MsgHandled, true));
        EXPECT_EQ(answer(known, 5), std::pair(MsgReturnType::MsgHandled, false));
        EXPECT_EQ(answer(known, 0.5), std::pair(MsgReturnType::MsgInvalid, false));
    }
    EXPECT_EQ(answer("disable", true), std::pair(MsgReturnType::MsgHandled, true));
    EXPECT_EQ(answer("unheard", 5), std::pair(MsgReturnType::MsgUnknown, false));
    EXPECT_EQ(node.getOutPort("out").owner().getId(), id);
}

}

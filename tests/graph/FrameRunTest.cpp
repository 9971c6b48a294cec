/*
 * Runs whole frames through the engine, from an XML description to the output handler, and checks
 * picture values, error texts and log lines. Parameters set between runs wait until a frame or an
 * action passes them to the nodes. The value in the result then tells which of them arrived, how
 * often, and which outlived a failure. With the input of 100 and the default gain of 1, the nodes
 * a** and b give 102.
 */
#include "graph/RenderManager.h"

#include "support/ArithmeticNodes.h"
#include "support/GraphRunner.h"
#include "support/LogCapture.h"

#include <gtest/gtest.h>

namespace Kova
{
using namespace test;

namespace
{

/// An action multiplies its gain. Negative gains make it throw what no node should.
struct Scripted : ImageOperation
{
    static const ParameterTable<Scripted>& parameters()
    {
        static const ParameterTable<Scripted> table{{"gain", &Scripted::gain, "1"}, {"extra", &Scripted::extra}};
        return table;
    }
    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    void executeAction(const NodeMessage& action) override { gain *= boost::any_cast<int>(action.value); }
    void prepare(Frame&, const ImageShape&) override
    {
        // One case throws a plain int and the other an ErrorValue without text, to see what
        // message the engine makes when the node supplies none.
        if (gain == -1)
            throw gain;
        if (gain == -2)
            throw ErrorValue();
    }
    void row(ConstRows in, Rows out, int width, int) const override
    {
        for (int x = 0; x < width; ++x)
            out[0][x] = static_cast<std::uint16_t>(in[0][x] + gain + extra);
    }

    int gain = 1;
    int extra = 0; ///< added too; it has no default
};

/// Two nodes add their gains to a picture of value 100. A handler notes the frames; nobody listens to the signal.
class FrameRunTest : public testing::Test
{
protected:
    FrameRunTest()
    {
        engine.renderOutputSignal().disconnect_all_slots();
        // The asterisks in the id a** belong to the name: a value sent to exactly this id must not
        // be taken for a pattern.
        engine
            .setXmlData("<ipgraph><node id='ImageInput' type='ImageInput'/>"
                        "<node id='a**' type='Scripted'><connection parent='ImageInput'/></node>"
                        "<node id='b' type='Scripted'><connection parent='a**'/></node></ipgraph>")
            .throwIfError();
        engine.setRenderTarget({"b"}).throwIfError();
        // The handler notes the name and the first value before it returns saveResult, so a frame
        // whose saving fails appears in saved too.
        engine.setOutputHandler([this](const RenderOutputSet& outputs, const ImageDefinition& frame, JobScriptRunner&) {
            saved += formatString("%s=%d;", frame.name,
                                  std::get<Image>(outputs.outputs.at(0).value).plane(0).rowAddress(0)[0]);
            return saveResult;
        });
        graph.setInput(input);
    }

    /// Another graph, in which node "c" alone adds to the picture. What is put into it may break it.
    ErrorValue loadOther(const char* inInput = "", const char* atTheEnd = "")
    {
        return engine.setXmlData(
            formatString("<ipgraph><node id='ImageInput' type='ImageInput'>%s</node>"
                         "<node id='c' type='Scripted'><connection parent='ImageInput'/></node>%s</ipgraph>",
                         inInput, atTheEnd));
    }
    std::string runOther()
    {
        engine.setRenderTarget({"c"}).throwIfError();
        graph.setInput(input);
        engine.singleRun("frame");
        return std::exchange(saved, {});
    }

    Image input = makeImage(1, 2, 32, [](int, int, int) { return 100; });
    // The handler writes to saved and reads saveResult. Declared before graph, they outlive the
    // engine that calls it.
    std::string saved;
    ErrorValue saveResult;
    GraphRunner graph{{imageNodeType<Scripted>("Scripted", {1, 0, 0, 0})}};
    RenderManager& engine = graph.engine;
};

}

TEST_F(FrameRunTest, HandsOnlyGoodFramesToTheOutputHandler)
{
    EXPECT_EQ(engine.singleRun(std::string(2000, 'x')).message(), "");
    // The name is cut to 1023 characters by the time the handler has noted it.
    EXPECT_EQ(std::exchange(saved, {}), std::string(1023, 'x') + "=102;");
    saveResult.setError("disk full");
    EXPECT_EQ(engine.singleRun("full").message(), "disk full");

    graph.set("Scripted", "b", "gain", -1);
    EXPECT_EQ(graph.run(), "Unknown exception from node 'ElementID(Scripted:b)'");
    graph.set("Scripted", "b", "gain", -2);
    EXPECT_EQ(graph.run(), "Unknown error");
    graph.set("Scripted", "b", "gain", 1);
    engine.renderOutputSignal().connect([](const RenderOutputSet&) { throw ErrorValue("deaf"); });
    EXPECT_EQ(graph.run(), "Error sending render output\n  - deaf");
    // Neither the failing node nor the failing listener lets a frame through to the handler, so
    // the last entry is still the one whose saving was refused. The signal therefore comes before
    // the handler.
    EXPECT_EQ(saved, "full=102;");
}

TEST_F(FrameRunTest, APreflightTellsSizesAndSavesNothing)
{
    ImageDefinition preflight;
    preflight.isPreflight = true;
    ASSERT_EQ(engine.process(preflight).message(), "");
    const PreflightInfo info = engine.preflightResults().at("b.out");
    EXPECT_EQ(std::tuple(info.width, info.height, info.planes), std::tuple(32, 2, 1));
    EXPECT_EQ(saved, "");
    // An ordinary run leaves none of the sizes that the preflight found.
    ASSERT_EQ(graph.run(), "");
    EXPECT_TRUE(engine.preflightResults().empty());
}

TEST_F(FrameRunTest, AnActionFollowsThePendingParametersAndShowsInTheNextFrame)
{
    const ElementIdHashedString a("Scripted", "a**");
    graph.set("Scripted", "a**", "gain", 3);
    // The pending 3 goes in before the action: 3 * 2 = 6, and 100 + 6 + 1 = 107. The next action
    // works on that 6 and makes it 12, hence 113.
    ASSERT_EQ(engine.executeNodeAction(a, {"times", 2}).message(), "");
    engine.singleRun("first");
    ASSERT_EQ(engine.executeNodeAction(a, {"times", 2}).message(), "");
    engine.singleRun("second");
    // What is meant for all reaches the other node too, and this one only once.
    graph.set("*", "*", "gain", 20);
    ASSERT_EQ(engine.executeNodeAction(a, {"times", 2}).message(), "");
    engine.singleRun("third");
    // In the third frame a** has 20 * 2 = 40 and b has 20. Had the 20 been sent to a** again after
    // the action, the result would be 140.
    EXPECT_EQ(saved, "first=107;second=113;third=160;");

    // any_cast<int> does not convert a double, so 0.5 makes the action throw.
    EXPECT_TRUE(engine.executeNodeAction(a, {"times", 0.5}).isError());
    EXPECT_EQ(engine.executeNodeAction({"Scripted", "c"}, {}).message(), "Node 'ElementID(Scripted:c)' not found.");
}

TEST_F(FrameRunTest, ARefusedValueMakesNoOtherComeTwice)
{
    // The node that is served first takes the 20 and refuses what follows. For the other one the 20 still waits.
    graph.set("Scripted", "*", "gain", 20);
    graph.set("Scripted", "*", "maxCpuThreads", 0.5);
    EXPECT_NE(graph.run(), "");
    EXPECT_NE(graph.run(), "");
    graph.set("Scripted", "*", "maxCpuThreads", 1);
    graph.set("Scripted", "a**", "gain", 3);
    graph.set("Scripted", "b", "gain", 3);
    engine.singleRun("mended");
    // One node had used up the 20 and ends with the 3, the other ends with the 20 that still
    // waited: 100 + 3 + 20 = 123. With the 20 sent twice it would be 140, with it lost 106.
    EXPECT_EQ(saved, "mended=123;");
}

TEST_F(FrameRunTest, WhatNoNodeHasSeenOutlastsADescriptionThatFails)
{
    // The first description breaks at a parameter of the input node, the second at an element
    // after c. Either way both values must wait for the next load: 100 + 20 + 5 = 125.
    for (const auto& [inInput, atTheEnd] : {std::pair("<param name='rendermode' value='x'/>", ""), {"", "<unknown/>"}})
    {
        graph.set("Scripted", "*", "gain", 20);
        graph.set("Scripted", "c", "extra", 5);
        EXPECT_TRUE(loadOther(inInput, atTheEnd).isError());
        ASSERT_EQ(loadOther().message(), "");
        EXPECT_EQ(runOther(), "frame=125;") << inInput << atTheEnd;
    }
}

TEST_F(FrameRunTest, AFailedFrameTakesNothingFromALaterGraph)
{
    // There is no node c yet, so the 5 waits through the failed frame and the failed load: 100 + 1
    // + 5 = 106.
    graph.set("Scripted", "c", "extra", 5);
    graph.set("Scripted", "b", "gain", 0.5);
    EXPECT_NE(graph.run(), "");
    EXPECT_TRUE(loadOther("", "<unknown/>").isError());
    ASSERT_EQ(loadOther().message(), "");
    EXPECT_EQ(runOther(), "frame=106;");
}

TEST_F(FrameRunTest, LogsTheWayOfAFrame)
{
    const LogCapture log;
    graph.run();
    engine.setProcessorFlagC();
    graph.set("Scripted", "b", "gain", 2);
    graph.run();
    std::size_t position = 0;
    for (const char* line : {"ProcessorIpGraph::RenderTarget: Node Scripted: b.out",
                             "Graph::process: calling process for root node ElementID(ImageInput:ImageInput)",
                             "Sending from parameter store 'gain' to node 'ElementID(Scripted:b)'\n",
                             "Data of node ImageInput:ImageInput, port out is clean, nothing to do.",
                             "Freeing memory of node outport 'ElementID(Scripted:a**:out)'",
                             "ProcessorIpGraph::process: Processing image number 0 finished"})
    {
        // Each search starts where the last line was found, so the lines have to come in this
        // order, with others allowed between them.
        position = log.text().find(line, position);
        ASSERT_NE(position, std::string::npos) << line << log.text();
    }
}

}

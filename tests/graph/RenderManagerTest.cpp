/*
 * Runs whole graphs through a RenderManager, from the XML description to the pixels that come out.
 * The usual order is to load the description, set the render targets, hand over an input image and
 * run a frame, after which the results are found in graph.last. Parameters come from the XML or
 * from graph.set(), where "*" stands for any type or any name. Loading and running report trouble
 * as text, and an empty text means success, so many checks compare whole messages.
 */
#include "graph/RenderManager.h"

#include "nodes/color/Aces.h"
#include "nodes/color/balance/BayerColorBalance.h"
#include "support/GraphRunner.h"
#include "support/OperationRunner.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>

#include <malloc.h>

namespace Kova
{
using namespace test;

namespace
{

std::vector<NodeInterface> realTypes()
{
    return {imageNodeType<BayerColorBalance>("BayerColorBalance", {1, 0, 0, 1}),
            imageNodeType<Aces>("ACES", {1, 0, 0, 5})};
}

// The first connection names only its parent, so its ports default to "out" and "in". The
// parameters carry no type attribute, which leaves the type to be found from the value and the
// plugin.
constexpr const char* realGraph = R"(<ipgraph>
    <node id="ImageInput" type="ImageInput"/>
    <node id="balance" type="BayerColorBalance">
        <param name="green" value="0.5"/>
        <param name="outputColorChannels" value="Color"/>
        <connection parent="ImageInput"/>
    </node>
    <node id="ACES" type="ACES"><connection parent="balance" outport="out" inport="in"/></node>
</ipgraph>)";

}

TEST(RenderManager, RunsADescribedGraphUnderEveryThreadingModel)
{
    const Image mosaic = noiseImage(1, 61, 48);

    // The expected result comes from running the two operations on their own, one after the other,
    // with the same settings that the graph gets below.
    OperationRunner<BayerColorBalance> balance;
    balance.shareInput();
    balance.send("bayerPattern", std::string("GRBG"));
    balance.send("outputColorChannels", std::string("Color"));
    balance.send("setColorBalanceGreen", 0.5);
    balance.send("setColorBalanceRed", 1.5);
    OperationRunner<Aces> aces;
    aces.send("setIso", 800);
    const auto expected = crcsOf(aces.run(balance.run(mosaic)));

    for (const char* model : {"thread-pool", "OpenMP", "native"}) {
        // A new graph for each model keeps settings and results of one model from reaching the
        // next.
        GraphRunner graph(realTypes());
        graph.engine.workerPool().setNumThreads(3);
        ASSERT_EQ(graph.engine.setXmlData(realGraph).message(), "");
        ASSERT_EQ(graph.engine.setRenderTarget({"ACES"}).message(), "");
        // Asks for more threads than the three workers of the pool.
        graph.set("*", "*", "maxCpuThreads", 5);
        graph.set("*", "*", "setThreadingModel", std::string(model));
        // Green is already 0.5 through the XML; red has to be added here to match the expected
        // result.
        graph.set("BayerColorBalance", "balance", "red", 1.5);
        graph.set("ACES", "ACES", "setIso", 800);
        // Repeated frames show that nothing left over from one frame changes the next.
        for (int frame = 0; frame < 3; ++frame) {
            Image input;
            // Each frame works on a copy, so the mosaic stays the same for all frames and models.
            input.duplicate(mosaic, {}, Memory::StandardMemAllocator());
            graph.setInput(input);
            ASSERT_EQ(graph.run(), "") << model;
            const RenderOutput* output = graph.last.find({"ACES", "ACES"}, "out");
            ASSERT_TRUE(output);
            EXPECT_EQ(crcsOf(std::get<Tobrik::img<half>>(output->value)), expected) << model;
        }
    }
}

TEST(RenderManager, ReportsWhatIsWrongWithADescription)
{
    // The content is placed inside an <ipgraph> element. An empty problem means that it has to
    // load without an error.
    struct Case
    {
        std::string content;
        std::string problem;
    };
    const std::string input = "<node id='in' type='ImageInput'/>";
    // Without a second argument the version attribute is empty, which makes the check of parameter
    // types strict.
    const auto balance = [](const std::string& children, const std::string& version = "") {
        return "<node id='b' type='BayerColorBalance' version='" + version + "'>" + children + "</node>";
    };
    const std::string wrongType = ".\nPlease use <param name=\"overscan\" value=\"...\" type=\"int\"> in the XML file.";
    const Case cases[] = {
        {"<node type='ACES'/>", "Found node with no id attribute at line 1"},
        {"<node id='a'/>", "Node 'a' has no type attribute at line 1"},
        {"<node id='a' type='Nothing'/>", "No plugin for node type 'Nothing' found at line 1"},
        {input + "\n<node id='in' type='ACES'/>", "Node ID 'in' is not unique at line 2"},
        {input + "<lut/>", "Expected <node>, <lut>, <lumalu> or <colormap> element, found <lut> at line 1"},
        {balance("<sub/>"), "Node 'b' contains unknown element 'sub' at line 1"},
        {balance("<param value='1'/>"), "Missing attribute 'name' at line 1"},
        {balance("<param name='red' value='1.0' type='float'/>"),
         "Unknown type 'float' for parameter 'red' of node 'ElementID(BayerColorBalance:b)'"},
        {balance("<param name='overscan' value='2.0'/>"),
         "Wrong type of parameter 'overscan' of node 'BayerColorBalance': Expected int, found double" + wrongType},
        {balance("<param name='overscan' value='-5'/>", "1.0.0.1"),
         "Wrong type of parameter 'overscan' of node 'BayerColorBalance': Expected int, found string" + wrongType},
        {balance("<param name='overscan' value='true'/>", "1.0.1.0"),
         "Plugin for node type 'BayerColorBalance' is outdated. The XML has been created from version 1.0.1.0, your "
         "plugin reports version 1.0.0.1. Please update the plugin. (Found at line 1)"},
        {balance("<param name='overscan' value='2.0'/>", "1.0.0.0"), ""},
        {balance("<param name='overscan' value='2.0'/>", "0.1.9.9beta"), ""},
        {balance("<param name='overscan' value='2.0'/>", "0.1.9beta.9"),
         "Wrong type of parameter 'overscan' of node 'BayerColorBalance': Expected int, found double" + wrongType},
        {balance("<param name='unheard' value='2.0'/><param name='bitDepth' value='' type='int'/>"), ""},
        {balance("<param name='red' value='a' type='double' datasource='s'/>"),
         "No DataSource plugin found for node 'BayerColorBalance', parameter 'red' at line 1"},
        {balance("<connection parent='x'/><connection parent='y'/>"),
         "buildGraph: Node ElementID(BayerColorBalance:b) has connection to non-exisiting "
         "node ElementID(:x) (x)."},
        {input + balance("<connection parent='in' outport='left'/><connection parent='in' outport='right'/>"),
         "Error building graph\n  - Out port with ID 'left' not found"},
        {balance("<connection parent='b'/>"),
         "Error building graph\n  - Graph consistency check failed\n  - There are cycles in the graph"},
        {"<node id='a' type='ACES'/>" + balance("<connection parent='a'/>"),
         "Error building graph\n  - Error inserting transition\n  - No transition from Half precision floating point "
         "image"},
        {"<lumalu/>", ""},
    };
    // One engine loads all the cases in turn, so a failed description must leave nothing behind
    // that disturbs the next one.
    GraphRunner graph(realTypes());
    for (const Case& c : cases) {
        const std::string message = graph.engine.setXmlData("<ipgraph>" + c.content + "</ipgraph>").message();
        // The reader closes its messages with the number of errors, which is 1 in all the failing
        // cases of the table.
        EXPECT_EQ(message, c.problem.empty() ? "" : c.problem + "\n  - Found 1 error(s).") << c.content;
        // After a failed load a frame repeats the error of the load. After a good one it fails
        // only because no target has been set.
        EXPECT_EQ(graph.run(), message.empty() ? "No render targets have been set" : message);
    }

    // One missing attribute gives two errors: the reader notes it with its line, and building the
    // graph then looks for a node with an empty name.
    EXPECT_EQ(graph.engine.setXmlData("<ipgraph>" + balance("<connection/>") + "</ipgraph>").message(),
              "buildGraph: Node ElementID(BayerColorBalance:b) has connection to non-exisiting node ElementID(:) ().\n"
              "  - Node 'b' has a <connection> element without parent attribute at line 1\n  - Found 2 error(s).");
    // Only the start is compared, since the rest is the parser's own wording.
    EXPECT_EQ(graph.engine.setXmlData("<ipgraph><node></ipgraph>").message().find("Malformed XML: "), 0u);
    EXPECT_EQ(graph.engine.setXmlData("<ipgui/>").message(), "Malformed XML: No <ipgraph> element found");
    // The <ipgraph> element may also lie below another root.
    EXPECT_EQ(graph.engine.setXmlData("<ip><ipgraph/></ip>").message(), "");
}

TEST(RenderManager, AssemblesColorTransforms)
{
    NodeInterface type = imageNodeType<Aces>("Transforming", {1, 0, 0, 0});
    // Gives the type a parameter that takes a whole color transform, referred to by the name of
    // its <lumalu> element.
    type.parameters = {{"transform", "setTransform", ValueType::LuMaLu, {}, 1, {}, {}}};
    GraphRunner graph({type});
    const std::string path = testing::TempDir() + "GraphDescription.lut";
    // The file is read as a row of numbers in groups of four, an index and three channel values;
    // line breaks do not matter. Here the groups are 0 1 2 3 and 7 4 5 65535, so index 7 gets
    // 65535 in channel 2.
    std::ofstream(path) << "0 1 2 3 7 4\n5 65535\n";
    // Loads a graph whose transform has the given numbers as its matrix and the given file as its
    // second table. There is no first table.
    const auto load = [&](const std::string& matrix, const std::string& lut) {
        return graph.engine
            .setXmlData("<ipgraph><node id='n' type='Transforming'/><lumalu name='t'><colormap name='c'>"
                        "<data>" +
                        matrix +
                        "</data><offset>0.5</offset></colormap><lut2 name='l' "
                        "datafile='" +
                        lut +
                        "'><lutscaling min='1.5' max='9'/></lut2></lumalu>"
                        "<node id='t' type='Transforming'><param name='transform' type='lumalu' "
                        "value='t'/></node></ipgraph>")
            .message();
    };
    ASSERT_EQ(load("1 2 3 4 5 6 7 8 9", path), "");
    // The transform is taken from the end of the list, as the value that was stored last.
    const auto values = graph.engine.parameterStore().getValues({"Transforming", "t"});
    const auto transform = boost::any_cast<ImageLuMaLu>(values.at(values.size() - 1).value);
    // The matrix is filled row by row: row 1 holds 4 5 6, so its column 2 is 6.
    EXPECT_EQ(transform.colorMatrix.rowAddress(1)[2], 6.0);
    EXPECT_EQ(transform.offset, 0.5F);
    // Without a <lut1> element the first table passes values through unchanged, so entry 99 is 99.
    EXPECT_EQ(transform.preLut->channel(4)[99], 99.0F);
    EXPECT_EQ(transform.postLut->channel(2)[7], 65535);
    // Entries that the file does not mention are 0.
    EXPECT_EQ(transform.postLut->channel(2)[8], 0);
    EXPECT_EQ(transform.scalingMinimum, 1.5);

    // Fresh memory may be zero by chance.
    mallopt(M_PERTURB, 1);
    // Reading stops at the first text that is not a number, which leaves 2 of the 9.
    EXPECT_EQ(load("1 2 x", path), "Found colormap with 2 of 9 numbers at line 1\n  - Found 1 error(s).");
    // The setting holds for the whole process, so it has to be taken back for the tests that
    // follow.
    mallopt(M_PERTURB, 0);
    const auto cut =
        boost::any_cast<ImageLuMaLu>(graph.engine.parameterStore().get({"Transforming", "t"}, "transform"));
    // The transform is stored in spite of the error. Cells 0 and 1 hold 1 and 2, and the other
    // seven must be 0 and not what the memory held before.
    for (int i = 0; i < 9; ++i)
        EXPECT_EQ(cut.colorMatrix.rowAddress(i / 3)[i % 3], i < 2 ? i + 1 : 0) << i;
    // 65535 is the last valid index. The stream is a temporary and closes at the end of the
    // statement, so the file is complete when it is loaded.
    std::ofstream(path) << "65536 1 2 3";
    EXPECT_EQ(load("1 2 3 4 5 6 7 8 9", path), "Index 65536 out of range in file " + path + "\n  - Found 1 error(s).");
    std::ofstream damaged(path);
    // Each line has a negative index and is an error of its own, but reading gives up after 100 of
    // them.
    for (int i = 0; i < 1000; ++i)
        damaged << "-1 1 2 3\n";
    // A named stream has to be closed by hand, or part of the text might not be in the file yet.
    damaged.close();
    EXPECT_NE(load("1 2 3 4 5 6 7 8 9", path).find("Found 100 error(s)."), std::string::npos);
    // The index is fine here but the last value is above 65535, so the reader stops in front of
    // it.
    std::ofstream(path) << "0 1 2 65536";
    EXPECT_EQ(load("1 2 3 4 5 6 7 8 9", path), "Could not open file " + path +
                                                   " from line 1\n  - Invalid entry before '65536'.\n  - Found 1 "
                                                   "error(s).");
    std::remove(path.c_str());
}

TEST(RenderManager, TurnsTextsIntoValuesThroughDataSources)
{
    // Serves as plugin and as data source at once; the manager owns one object, and
    // createDataSource() makes further ones.
    struct Named : DataSource, DataSourcePlugin
    {
        void setParameter(const std::string& name, const std::string& value) override { values[name] = value; }
        // The text has to name a known parameter that holds a number, because the result of
        // parsing is used without a check. "half" leads to "0.5" and so to 0.5.
        boost::any valueFor(const std::string& text) override { return *parseDouble(values[text]); }
        std::unique_ptr<DataSource> createDataSource(const std::string&) override { return std::make_unique<Named>(); }

        std::map<std::string, std::string> values;
    };
    GraphRunner graph(realTypes());
    // Plugins for data sources are registered under the node type whose parameters they serve.
    graph.engine.dataSourcePluginManager().registerPlugin("BayerColorBalance", std::make_unique<Named>());
    // The <datasources> element comes after the node that refers to it, so the order of the two
    // must not matter.
    ASSERT_EQ(
        graph.engine
            .setXmlData("<ipgraph><node id='ImageInput' type='ImageInput'/><node id='b' type='BayerColorBalance'>"
                        "<param name='green' type='double' value='half' datasource='names'/>"
                        "<connection parent='ImageInput'/></node>"
                        "<datasources><source name='names'><param name='half' value='0.5'/></source></datasources>"
                        "</ipgraph>")
            .message(),
        "");
    ASSERT_EQ(graph.engine.setRenderTarget({"b"}).message(), "");
    Image input = makeImage(1, 2, 2, [](int, int, int) { return 1000; });
    graph.setInput(input);
    ASSERT_EQ(graph.run(), "");
    // 1000 times the looked up 0.5 is 500.
    EXPECT_EQ(std::get<Image>(graph.last.outputs.at(0).value).plane(0).rowAddress(0)[0], 500);
}

TEST(RenderManager, ServesSeveralTargetsOfOneChain)
{
    GraphRunner graph(realTypes());
    ASSERT_EQ(graph.engine
                  .setXmlData("<ipgraph><node id='ImageInput' type='ImageInput'/>"
                              "<node id='a' type='BayerColorBalance'><param name='green' value='0.5'/>"
                              "<connection parent='ImageInput'/></node>"
                              "<node id='b' type='BayerColorBalance'><param name='green' value='0.5'/>"
                              "<connection parent='a'/></node></ipgraph>")
                  .message(),
              "");
    // The result of "a" is both delivered and read by "b", so "b" must not write over it.
    ASSERT_EQ(graph.engine.setRenderTarget({"a", "b"}).message(), "");
    Image input = makeImage(1, 2, 2, [](int, int, int) { return 1000; });
    graph.setInput(input);
    ASSERT_EQ(graph.run(), "");
    // The outputs follow the order of the targets: 1000 * 0.5 is 500 for "a", and halved again 250
    // for "b".
    for (const auto& [target, expected] : {std::pair(0, 500), {1, 250}})
        EXPECT_EQ(std::get<Image>(graph.last.outputs.at(target).value).plane(0).rowAddress(0)[0], expected);
}

TEST(RenderManager, DeliversParametersUntilTheyAreTaken)
{
    GraphRunner graph(realTypes());
    ASSERT_EQ(graph.engine.setXmlData(realGraph).message(), "");
    // A target may name its port after a dot. ACES comes after this node and is not needed for the
    // result.
    ASSERT_EQ(graph.engine.setRenderTarget({"balance.out"}).message(), "");
    // Runs a frame with a new input of value 1000 and gives the first pixel as text, or the error.
    // With green at 2.0 the text is "2000".
    const auto firstPixel = [&] {
        Image input = makeImage(1, 2, 2, [](int, int, int) { return 1000; });
        graph.setInput(input);
        const std::string failure = graph.run();
        return failure.empty()
                   ? std::to_string(std::get<Image>(graph.last.outputs.at(0).value).plane(0).rowAddress(0)[0])
                   : failure;
    };
    const auto set = [&](const char* type, const char* name, double green) { graph.set(type, name, "green", green); };

    EXPECT_EQ(firstPixel(), "500");
    // What applies to more nodes wins.
    set("BayerColorBalance", "balance", 2.0);
    EXPECT_EQ(firstPixel(), "2000");
    set("*", "balance", 3.0);
    set("BayerColorBalance", "balance", 2.0);
    // The narrower value is set last and still loses, so it is not the order of the calls that
    // decides.
    EXPECT_EQ(firstPixel(), "3000");
    set("*", "balance", 3.0);
    set("BayerColorBalance", "*", 4.0);
    // A value for all nodes of a type beats one for all types with that name.
    EXPECT_EQ(firstPixel(), "4000");
    set("*", "*", 5.0);
    set("BayerColorBalance", "*", 4.0);
    EXPECT_EQ(firstPixel(), "5000");

    // A refused value ends frames until there is a better one, and holds nothing else up.
    graph.set("ACES", "ACES", "setIso", 1.5);
    graph.set("BayerColorBalance", "balance", "overscan", std::string("wide"));
    set("BayerColorBalance", "balance", 6.0);
    const std::string failure = firstPixel();
    EXPECT_NE(failure.find("invalid data type"), std::string::npos) << failure;
    // The same error comes again, so the refused value is still waiting after the frame that
    // failed on it.
    EXPECT_EQ(firstPixel(), failure);
    graph.set("ACES", "ACES", "setIso", 100);
    // With the first error out of the way, the refused text for overscan shows up next.
    EXPECT_NE(firstPixel().find("overscan"), std::string::npos);
    graph.set("BayerColorBalance", "balance", "overscan", 0);
    // The green value was set while other values were being refused and must not have been lost:
    // 1000 * 6.0 is 6000.
    EXPECT_EQ(firstPixel(), "6000");

    graph.set("ACES", "*", "unheard", 1);
    // A value meant for all nodes of a type also counts as refused when the node does not know it.
    EXPECT_NE(firstPixel().find("Sending message unheard to ElementID(ACES:ACES) failed"), std::string::npos);
}

TEST(RenderManager, WritesTheGraphBack)
{
    GraphRunner graph(realTypes());
    ASSERT_EQ(graph.engine.setXmlData(realGraph).message(), "");
    graph.set("*", "*", "maxCpuThreads", 7);
    const auto written = graph.engine.getXmlData();
    TiXmlPrinter text;
    written->Accept(&text);
    // What the description left out is filled in on writing: the version, both ports of a
    // connection and the type of a value. The thread count given for all nodes is written as well.
    for (const char* part : {R"(<node id="balance" type="BayerColorBalance" version="1.0.0.1">)",
                             R"(<connection parent="ImageInput" outport="out" inport="in" />)",
                             R"(<param name="green" value="0.5" type="double" />)",
                             R"(<param name="maxCpuThreads" value="7" type="int" />)"})
        EXPECT_NE(text.Str().find(part), std::string::npos) << part << text.Str();
    // The written text has to load again without an error.
    EXPECT_EQ(graph.engine.setXmlData(text.Str()).message(), "");

    // The template lists the parameters with empty values, to be filled in by hand.
    EXPECT_EQ(graph.engine.pluginManager().writeNodeXmlTemplate("ImageInput"), R"(<node id="" type="ImageInput">
    <param name="ColorPlanes" type="int" value="" />
    <param name="Height" type="int" value="" />
    <param name="Width" type="int" value="" />
    <!-- This root node has the following outports: out -->
</node>
)");
}

TEST(RenderManager, NeedsAnEngineAndAGraph)
{
    RenderManager engine;
    // Without a processor no frame can run and no graph can be loaded, but a wrong root element is
    // reported first.
    EXPECT_EQ(engine.singleRun("").message(), "No Processors available");
    EXPECT_EQ(engine.setXmlData("<ipgui/>").message(), "Malformed XML: No <ipgraph> element found");
    EXPECT_EQ(engine.setXmlData("<ipgraph/>").message(), "No Processors available");
    // The result is an empty document and not null.
    EXPECT_TRUE(engine.getXmlData()->NoChildren());
    EXPECT_EQ(engine.initGpu(Memory::StandardMemAllocator()).message(), "GPU has not been set.");
    // Switching the GPU off makes initGpu() succeed without one; after it the engine can take
    // targets and looks for the node.
    engine.setGpuEnabled(false);
    EXPECT_FALSE(engine.initGpu(Memory::StandardMemAllocator()).isError());
    EXPECT_EQ(engine.setRenderTarget({"none"}).message(), "Render target node 'none' not found.");
    // A target that was not found is not kept, so the frame still has none.
    EXPECT_EQ(engine.singleRun("").message(), "No render targets have been set");
    EXPECT_EQ(engine.findNode({"none", "none"}), nullptr);
}

}

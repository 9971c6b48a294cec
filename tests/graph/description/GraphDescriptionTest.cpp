/*
 * Follows parameters from a graph description through data sources and the store into the nodes,
 * and back into XML. The fixture loads small graphs with load() and runs a frame with run(), which
 * gives the pixel or the error as text. Its data sources are counted while in use, so a test can
 * see that they are released. What a node is sent shows in the pixel: without a gain the result is
 * 101, with a gain of 7 it is 107.
 */
#include "graph/RenderManager.h"

#include "support/ArithmeticNodes.h"
#include "support/GraphRunner.h"
#include "support/LogCapture.h"
#include "support/TemporaryDirectory.h"

#include <gtest/gtest.h>

namespace Kova
{
using namespace test;

namespace
{

/// Looks numbers up by name among its parameters.
struct NumberSource : DataSource
{
    void setParameter(const std::string& name, const std::string& value) override { numbers[name] = value; }
    // Takes the number out of the map. A second frame can find it again only if the parameters of
    // the source are sent anew.
    boost::any valueFor(const std::string& text) override { return leadingInteger(std::exchange(numbers[text], {})); }

    std::map<std::string, std::string> numbers; ///< each is good for one use
};

struct NumberPlugin : DataSourcePlugin
{
    explicit NumberPlugin(int& count) : inUse(count) {}
    std::unique_ptr<DataSource> createDataSource(const std::string&) override
    {
        ++inUse;
        return std::make_unique<NumberSource>();
    }
    // Takes the source over and destroys it on return, while the count goes down to match
    // createDataSource().
    ErrorValue releaseDataSource(std::unique_ptr<DataSource>) override
    {
        --inUse;
        return {};
    }

    // Belongs to the fixture, which declares it before the graph so that it is still there when
    // the plugin goes.
    int& inUse;
};

/// The node "a" adds its gain to a pixel of value 100.
class GraphDescriptionTest : public testing::Test
{
protected:
    GraphDescriptionTest()
    {
        graph.engine.dataSourcePluginManager().registerPlugin("Adder", std::make_unique<NumberPlugin>(sourcesInUse));
    }

    static NodeInterface adderType()
    {
        NodeInterface type = imageNodeType<Adder>("Adder", {1, 0, 0, 0}, withoutThreading);
        type.parameters.push_back({"transform", "setTransform", ValueType::LuMaLu, {}, 1, {}, {}});
        // Declared in the type but not understood by the node. Such a value passes the reader and
        // is refused only when it is sent.
        type.parameters.push_back({"unheard", "unheard", ValueType::Int, {}, 1, {}, {}});
        return type;
    }
    // Places the node "a" behind the input. The second text goes in front of "a", for data sources
    // or transforms, and the third one into the input node.
    std::string load(const std::string& parameters, const std::string& before = "", const std::string& ofInput = "")
    {
        return graph.engine
            .setXmlData("<ipgraph><node id='ImageInput' type='ImageInput'>" + ofInput + "</node>" + before +
                        "<node id='a' type='Adder'>" + parameters +
                        "<connection parent='ImageInput'/></node></ipgraph>")
            .message();
    }
    /// The resulting pixel, or the error.
    std::string run()
    {
        Image input = makeImage(1, 1, 1, [](int, int, int) { return 100; });
        graph.setInput(input);
        // Set before each frame, since a test may have loaded another graph in between.
        graph.engine.setRenderTarget({"a"});
        const std::string failure = graph.run();
        return failure.empty()
                   ? std::to_string(std::get<Image>(graph.last.outputs.at(0).value).plane(0).rowAddress(0)[0])
                   : failure;
    }
    static std::string printed(const TiXmlElement& element)
    {
        TiXmlPrinter text;
        element.Accept(&text);
        return text.Str();
    }

    const std::string sources = "<datasources><source name='s'><param name='two' value='2'/>"
                                "<param name='five' value='5'/></source></datasources>";
    const std::string two = "<param name='gain' type='int' value='two' datasource='s'/>";
    const std::string five = "<param name='gain' type='int' value='five' datasource='s'/>";
    int sourcesInUse = 0;
    GraphRunner graph{{adderType()}};
};

}

TEST_F(GraphDescriptionTest, TakesOnlyTheLaterOfTwoElementsForAParameter)
{
    struct Case
    {
        std::string parameters;
        const char* pixel;
        int sources;
    };
    const std::string seven = "<param name='gain' value='7'/>";
    // The third number counts the sources still in use. A number that replaces "two" has to
    // release the source again, so the count is 0, and empty attributes mean the same as absent
    // ones.
    for (const Case& c : {Case{two + five, "105", 1},
                          {two + seven, "107", 0},
                          {seven + two, "102", 1},
                          {two + "<param name='gain' value='8' type='' datasource=''/>", "108", 0}})
    {
        ASSERT_EQ(load(c.parameters, sources), "") << c.parameters;
        EXPECT_EQ(run(), c.pixel) << c.parameters;
        EXPECT_EQ(sourcesInUse, c.sources) << c.parameters;
    }
}

TEST_F(GraphDescriptionTest, KeepsTheParametersOfDataSourcesAndSendsThemForEachFrame)
{
    ASSERT_EQ(load("", sources), "");
    // This description has no <datasources>, so the number 2 must come from the one loaded before.
    ASSERT_EQ(load(two), "");
    EXPECT_EQ(run(), "102");
    graph.set("Adder", "a", "gain", std::string("two"));
    // The lookup used the number up in the first frame, so a second 102 shows that it was sent
    // again.
    EXPECT_EQ(run(), "102");

    const LogCapture log;
    // No parameter refers to the source "s" any more, so it is released, even though this
    // description has an error of its own.
    EXPECT_EQ(load("", "<datasources><source name=''><param name='n' value='v'/></source></datasources>"),
              "missing data source plugin for 'n' 'v'\n  - Found 1 error(s).");
    EXPECT_TRUE(log.contains("DataSourceFactory::releaseDataSource: releasing data source Adder/s")) << log.text();
}

TEST_F(GraphDescriptionTest, LeavesEmptyPartsOfAColorTransformOut)
{
    const TemporaryDirectory directory;
    const std::string file = "datafile='" + directory.write("empty", "") + "'";
    ASSERT_EQ(load("<param name='transform' type='lumalu' value='t'/>",
                   "<lumalu name='t'><colormap name='c'><data/></colormap><lut1 name='p' " + file +
                       "/><lut2 name='q' " + file + "><lutscaling min='3' max='9'/></lut2></lumalu>"),
              "");
    const auto transform = boost::any_cast<ImageLuMaLu>(graph.engine.parameterStore().get({"Adder", "a"}, "transform"));
    // An empty <data> leaves the matrix without rows, and empty files leave both tables passing
    // values through.
    EXPECT_EQ(transform.colorMatrix.rows(), 0);
    EXPECT_EQ(transform.preLut->channel(0)[99], 99.0F);
    EXPECT_EQ(transform.postLut->channel(0)[99], 99);
    // The scaling belongs to a table that was left out, so its minimum of 3 is not taken over.
    EXPECT_EQ(transform.scalingMinimum, 0.0);
}

TEST_F(GraphDescriptionTest, ServesRootNodesWhileItLoads)
{
    // The width does not accept a double. The input node gets its values while the graph loads, so
    // the error comes from load() and not from a frame.
    graph.set("*", "ImageInput", "setWidth", 1.5);
    EXPECT_EQ(load("").find("Sending message setWidth to ElementID(ImageInput:ImageInput) failed"), 0u);
    graph.set("*", "ImageInput", "setWidth", 1);
    graph.set("*", "*", "gain", 9);
    EXPECT_EQ(load(""), "");
    // The gain was set before the graph existed and waited for the node: 100 + 9.
    EXPECT_EQ(run(), "109");

    // A wildcard value that the node got while loading does not come again.
    graph.set("ImageInput", "*", "setWidth", 0);
    EXPECT_EQ(load(""), "");
    // A width of 0 sent again would spoil the frame. The gain of 9 went to the graph before, so
    // this one adds 1.
    EXPECT_EQ(run(), "101");
}

TEST_F(GraphDescriptionTest, ARefusedValueEndsWithItsGraph)
{
    const std::string unheard = "<param name='unheard' value='5'/>";
    const auto isRefused = [&] { return run().find("Sending message unheard") == 0; };
    // The graph is replaced once after the value was refused and once before it was ever sent. It
    // must not reach the next graph in either case.
    for (const bool runsAFrame : {true, false}) {
        ASSERT_EQ(load(unheard), "");
        EXPECT_TRUE(!runsAFrame || isRefused());
        ASSERT_EQ(load(""), "");
        EXPECT_EQ(run(), "101") << runsAFrame;
    }
    // The same has to hold for each way of addressing the node, with or without wildcards.
    for (const auto& [type, name] : {std::pair("Adder", "a"), {"*", "a"}, {"Adder", "*"}, {"*", "*"}}) {
        graph.set(type, name, "unheard", 5);
        EXPECT_TRUE(isRefused());
        // No frame has come for this one, so it waits for the next graph.
        graph.set("*", "*", "gain", 7);
        ASSERT_EQ(load(""), "");
        EXPECT_EQ(run(), "107") << type << name;
    }
}

TEST_F(GraphDescriptionTest, ReadsAndWritesThreadCountsButNoInputMode)
{
    ASSERT_EQ(load("<param name='maxCpuThreads' value='3'/>", "", "<param name='mode' value='Record'/>"), "");
    // The mode in the XML is ignored and the store keeps "None".
    EXPECT_EQ(boost::any_cast<std::string>(graph.engine.parameterStore().get({"ImageInput", "ImageInput"}, "mode")),
              "None");
    const std::string text = printed(*graph.engine.getXmlData());
    EXPECT_NE(text.find(R"(<param name="maxCpuThreads" value="3" type="int" />)"), std::string::npos) << text;
    EXPECT_EQ(text.find("\"mode\""), std::string::npos) << text;
}

TEST(NodeParameterStore, CountsAsDeclaredOnlyWhatATypeInUseTakes)
{
    GraphRunner graph;
    // Set before any graph is loaded, so no type is in use yet that could declare these names.
    graph.set("Gain", "g", "gain", 2.0);
    graph.set("Gain", "g", "unheard", 2.0);
    const auto declared = [&] { return graph.engine.parameterStore().getDeclaredValues({"Gain", "g"}).size(); };
    EXPECT_EQ(declared(), 0u);
    graph.engine.setXmlData("<ipgraph><node id='other' type='Gain'/></ipgraph>").throwIfError();
    // The node in the graph is called 'other', so it is the type that counts. Of the two values
    // only the gain is declared by it.
    EXPECT_EQ(declared(), 1u);
}

TEST_F(GraphDescriptionTest, WritesEachParameterOfATypeOnce)
{
    ASSERT_EQ(load(""), "");
    // Two values now apply to the gain of "a"; the one given for its name is written.
    graph.set("*", "a", "gain", 4);
    graph.set("Adder", "*", "gain", 5);
    // Holds what counts as written already, so "disable" is left out from the start.
    WrittenParameters written{{"Adder", "disable"}};
    const std::string text = printed(*graph.engine.getXmlData(written));
    EXPECT_NE(text.find(R"(<param name="gain" value="4" type="int" />)"), std::string::npos) << text;
    EXPECT_EQ(text.find("disable"), std::string::npos) << text;
    // The call above added its parameters to the set. A second call finds nothing left to write
    // and gives the same text as createGraphXml().
    EXPECT_EQ(printed(*graph.engine.getXmlData(written)), printed(*graph.engine.createGraphXml()));
}

}

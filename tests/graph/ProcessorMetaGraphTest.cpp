/*
 * Edits and runs a ProcessorMetaGraph directly and checks the exact errors it gives. The fixture
 * owns the plugins, the factory, the parameter store and the other services, and its graph works
 * on these. Parameter values go into the store first and reach a node when sendNodeMessages() or
 * process() is called. Tests that need a GPU, a monitor or an output manager build a second graph
 * called own on the same fixture objects.
 */
#include "graph/ProcessorMetaGraph.h"

#include "foundation/metadata/ImageMetaData.h"
#include "graph/ImageInput.h"
#include "graph/description/GraphDescriptionReader.h"
#include "graph/messages/NodeComHub.h"
#include "io/sequence/output/FileOutputManager.h"
#include "nodes/color/Aces.h"
#include "nodes/looks/LookPlugin.h"
#include "ostra/Gl.h"
#include "support/ArithmeticNodes.h"
#include "support/EglContextManager.h"

#include <epoxy/gl.h>
#include <gtest/gtest.h>

namespace Kova
{
using namespace test;

namespace
{

/// Forgets to hand its ports over.
struct ClingingNode : SumNode
{
    using SumNode::SumNode;
    // Doing nothing here makes addNode() fail with the message that 'in0' has not been reparented.
    void reparentPorts(Node&) override {}
};

// Works like its base until isLost is set. From then on useContext() fails, which takes the
// context away from a graph that is already built.
struct LosingManager : EglContextManager
{
    ErrorValue useContext(ostra::ostraThread& thread) override
    {
        return isLost ? ErrorValue("context lost") : EglContextManager::useContext(thread);
    }
    bool isLost = false;
};

// Describes a type with a CPU implementation only. The node is built from its name alone and never
// sees inPorts, so the description can promise a port that the node does not have, as "Misnamed"
// does with its third name.
NodeInterface sumType(std::string name, std::vector<std::string> inPorts)
{
    NodeInterface type;
    type.typeName = std::move(name);
    type.inPorts = std::move(inPorts);
    type.createCpuNode = [](const NodeArguments& node) { return std::make_unique<SumNode>(node.id.second()); };
    return type;
}

class ProcessorTest : public testing::Test
{
protected:
    ProcessorTest()
    {
        NodeInterface clinging = sumType("Clinging", {"in0", "in1"});
        clinging.createCpuNode = [](const NodeArguments& node) {
            return std::make_unique<ClingingNode>(node.id.second());
        };
        // Has neither a CPU nor a GPU creator, so adding such a node ends with the error about the
        // missing CPU implementation.
        NodeInterface gpuOnly;
        gpuOnly.typeName = "GpuOnly";
        plugins.registerStaticPlugin(ImageInputPlugin());
        plugins.registerStaticPlugin({"Tested",
                                      FeatureLevel::full,
                                      {imageNodeType<Adder>("Adder", {1, 0, 0, 0}), sumType("Sum", {"in", "mask"}),
                                       sumType("Misnamed", {"in", "mask", "third"}), clinging, gpuOnly}});
        // Has to come before a test adds nodes, since it decides which implementation the factory
        // asks for.
        factory.setGpuEnabled(false);
    }

    // Gives the error message of the work, or an empty string if it went through.
    std::string failure(const std::function<void()>& work) { return asResult(work).message(); }
    // Counts the connections that leave the port "out". The node has to exist, because the result
    // of findNode() is used without a check for null.
    std::size_t readersOf(const char* type, const char* name)
    {
        return processor.findNode({type, name})->getOutPort("out").connections().size();
    }

    // The order of these members matters. They are built from top to bottom and destroyed from
    // bottom to top, so the graph, which works on all the services, comes last and goes first.
    PluginManager plugins;
    NodeFactory factory{plugins};
    NodeParameterStore store;
    ImageLuMaLuFactory luMaLus;
    DataSourcePluginManager dataSourcePlugins;
    DataSourceFactory dataSources{dataSourcePlugins};
    ScriptManager scripts;
    PerformanceMonitor monitor;
    InputManager inputs{monitor};
    NodeComHub hub;
    RenderOutputSignal outputs;
    ProcessorMetaGraph::Services services{factory, store, luMaLus, dataSources, scripts, inputs, hub, outputs};
    ProcessorMetaGraph processor{services, Memory::ManagedMemAllocator()};
};

}

TEST_F(ProcessorTest, EditsItsGraph)
{
    processor.addNode("ImageInput", "in");
    for (const char* name : {"a", "b", "c"})
        processor.addNode("Adder", name);
    processor.addConnection({"in", "out", "a", "in"});
    processor.addConnection({"a", "out", "b", "in"});
    processor.addConnection({"a", "out", "c", "in"});
    processor.removeConnection({"a", "out", "b", "in"});
    // Removing a connection that is already gone is allowed and changes nothing: "c" stays the one
    // reader of "a".
    processor.removeConnection({"a", "out", "b", "in"});
    EXPECT_EQ(readersOf("Adder", "a"), 1u);

    processor.setRenderTargets({"c"});
    EXPECT_EQ(failure([&] { processor.deleteNode("c"); }), "Node is a render target. Cannot delete.");
    // Deleting a node in the middle cuts both sides. The input loses its reader, and the port of
    // "c" has no connection any more, which is why processing the target "c" fails below.
    processor.deleteNode("a");
    EXPECT_EQ(readersOf("ImageInput", "in"), 0u);
    EXPECT_EQ(processor.findNode({"Adder", "c"})->getInPort("in").getConnection(), nullptr);
    EXPECT_NE(processor.process({}).message().find("Node port in is not connected"), std::string::npos);
    EXPECT_EQ(failure([&] { processor.deleteNode("a"); }), "Node ID 'a' not found");
    EXPECT_EQ(failure([&] { processor.addNode("Adder", "b"); }), "Node ID 'b' is not unique");

    // Another name, the same hash: 'a' * 33 + 'b' is 'b' * 33 + 'A'.
    processor.addNode("Adder", "ab");
    // With the codes 97, 98 and 65 both names come to 3299, so the ID counts as taken although the
    // names differ. The refused node must not stay in the graph, which the next check confirms.
    EXPECT_EQ(failure([&] { processor.addNode("Adder", "bA"); }),
              "Node ID has to be unique (node ElementID(Adder:bA))");
    EXPECT_EQ(processor.findNode({"Adder", "bA"}), nullptr);
}

TEST_F(ProcessorTest, ARefusedValueEndsWithItsNode)
{
    const ElementIdHashedString id("Adder", "a");
    processor.addNode("Adder", "a");
    // Adder does not take a double as its gain, so sending this value fails.
    store.set(id, {"setGain", 0.5});
    EXPECT_NE(failure([&] { processor.sendNodeMessages(id); }), "");
    processor.deleteNode("a");
    processor.addNode("Adder", "a");
    // The new node has the same ID as the deleted one. An empty message shows that the refused
    // value was dropped with the old node and is not sent again.
    EXPECT_EQ(failure([&] { processor.sendNodeMessages(id); }), "");
}

TEST_F(ProcessorTest, DoesNotEnableANodeWhoseReaderCannotTakeItsResult)
{
    plugins.registerStaticPlugin(*makeAcesPlugin());
    const ElementIdHashedString aces("ACES", "aces");
    // Stores the flag and sends it at once, so that an error comes back from this call and not
    // from a later frame.
    const auto disable = [&](bool disabled) {
        store.set(aces, {"disable", disabled});
        return failure([&] { processor.sendNodeMessages(aces); });
    };
    processor.addNode("ACES", "aces");
    processor.addNode("Adder", "a");
    // The node has to be disabled before it is connected: its result is in half precision, which
    // the input port of Adder does not accept.
    ASSERT_EQ(disable(true), "");
    processor.addConnection({"aces", "out", "a", "in"});
    // Enabling the node would change what it gives to "a". The change is refused, and the
    // connection stays as it was.
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "Image input port cannot be connected with Half", disable(false));
    EXPECT_EQ(readersOf("ACES", "aces"), 1u);
    processor.deleteNode("a");
    // Without a reader nothing stands against the result type, so the same message now passes.
    EXPECT_EQ(disable(false), "");
}

TEST_F(ProcessorTest, ReadsADescriptionWhateverItsRootIsCalled)
{
    using Problems = std::vector<std::string>;
    TiXmlDocument document;
    document.Parse("<graph><node id='a' type='Adder'/></graph>");
    // The wrong root name is reported, but the nodes below it are read all the same, so "a" exists
    // afterwards.
    EXPECT_EQ(GraphDescriptionReader(processor, services).parseXml(document.RootElement()),
              Problems{"Root element is not <ipgraph>, found <graph> instead."});
    EXPECT_TRUE(processor.findNodeByName("a"));
    // A null root is an error too, and it leaves the graph empty: the node from the description
    // before is gone.
    EXPECT_EQ(GraphDescriptionReader(processor, services).parseXml(nullptr), Problems{"No root element found."});
    EXPECT_FALSE(processor.findNodeByName("a"));
}

TEST_F(ProcessorTest, TellsWhichInputAFrameComesFrom)
{
    // The node gets the address of this one sample, so it has to live until the frame has been
    // processed. Width and height of 1 fit it.
    std::uint16_t pixel = 1;
    const ElementIdHashedString id("ImageInput", "in");
    processor.addNode("ImageInput", "in");
    processor.setRenderTargets({"in"});
    InputManager::InputParameter input;
    input.value = "out";
    // The input is registered under the ID of the node. Its name "file" and the port "out" come
    // back in the metadata of the frame.
    inputs.addInput(id, "file", input);
    store.set(id, {"setWidth", 1});
    store.set(id, {"setHeight", 1});
    store.set(id, {"setInputImage", &pixel});
    ASSERT_EQ(processor.process({}).message(), "");
    const auto metaData =
        processor.findNode(id)->getOutPort("out").getMetaData().get<std::shared_ptr<ImageMetaData>>("ImageMetaData");
    ASSERT_TRUE(metaData);
    // Joining the three fields checks them in one comparison.
    EXPECT_EQ(metaData->rootNodeIdB + "." + metaData->outPortName + " " + metaData->inputName, "in.out file");
}

TEST_F(ProcessorTest, GivesANewNodeWhatItWorksWith)
{
    struct Source : ImageInputCpuNode
    {
        using ImageInputCpuNode::ImageInputCpuNode;
        // Notes the manager at the moment the node is told of it, so the test sees both that the
        // call came and what it brought.
        void onInputManagerSet() override { inputs = inputManager(); }
        InputManager* inputs = nullptr;
    };
    // Points to a node that the graph owns, so it may be used only while own keeps that node.
    Source* source = nullptr;
    ostra::Gpu* given = nullptr;
    NodeInterface type = sumType("Source", {});
    // Captures by reference, so it may run only while the variables of this test are alive.
    type.createCpuNode = [&](const NodeArguments& arguments) {
        auto node = std::make_unique<Source>(arguments.id, arguments.alignment, arguments.allocator);
        source = node.get();
        given = arguments.gpu;
        return node;
    };
    plugins.registerStaticPlugin({"Sources", FeatureLevel::full, {type}});
    FileOutputManager files;
    ostra::Gpu gpu;
    // The last three entries are pointers that the fixture's own services leave out.
    ProcessorMetaGraph own(
        {factory, store, luMaLus, dataSources, scripts, inputs, hub, outputs, &monitor, &files, &gpu},
        Memory::ManagedMemAllocator());
    own.addNode("Source", "s");
    EXPECT_EQ(given, &gpu);
    EXPECT_EQ(source->inputs, &inputs);
    EXPECT_EQ(source->performanceMonitor(), &monitor);
    EXPECT_EQ(source->fileOutputManager(), &files);

    Node& node = *own.findNodeByName("s");
    // Adding a node does not initialize it. The first action does so on demand, before any frame
    // has been processed.
    EXPECT_FALSE(node.isInitialized());
    EXPECT_EQ(node.executeAction({"any", {}}).message(), "");
    EXPECT_TRUE(node.isInitialized());
}

TEST_F(ProcessorTest, DeletesNothingOutsideOfItsContext)
{
    // Declared before the GPU and the graph, so that it outlives both of them.
    LosingManager manager;
    ostra::Gpu gpu(&manager, ostra::Gpu::UseOpenGlContext);
    ProcessorMetaGraph own(
        {factory, store, luMaLus, dataSources, scripts, inputs, hub, outputs, nullptr, nullptr, &gpu},
        Memory::ManagedMemAllocator());
    own.addNode("Adder", "a");
    own.addNode("Adder", "b");
    own.addConnection({"a", "out", "b", "in"});

    // From here on the graph cannot enter its context. Each edit has to fail before it changes
    // anything, since deleting nodes may involve objects of that context.
    manager.isLost = true;
    EXPECT_EQ(own.process({}).message(), "context lost");
    EXPECT_EQ(failure([&] { own.removeConnection({"a", "out", "b", "in"}); }), "context lost");
    EXPECT_EQ(failure([&] { own.deleteNode("a"); }), "context lost");
    EXPECT_EQ(failure([&] { own.clear(); }), "context lost");
    // The connection is still there after three refused edits, so none of them was carried out
    // halfway.
    EXPECT_TRUE(own.findNodeByName("a")->getOutPort("out").isConnected());
}

TEST_F(ProcessorTest, LeavesTheHostsObjectsAloneWhereItEndsWithoutItsContext)
{
    LosingManager manager;
    ostra::Gpu gpu(&manager, ostra::Gpu::UseOpenGlContext);
    services.gpu = &gpu;
    factory.setGpuEnabled(true);
    plugins.registerStaticPlugin(*makeLookPlugin());
    // Held in an optional so that the test can choose the moment of its destruction.
    std::optional<ProcessorMetaGraph> own(std::in_place, services, Memory::ManagedMemAllocator());
    own->addNode("ImageInput", "in");
    own->addNode("PrinterLights", "lights");
    own->addConnection({"in", "out", "lights", "in"});
    own->setRenderTargets({"lights"});
    // One pixel with three planes needs three samples.
    std::uint16_t pixel[3] = {};
    for (const NodeMessage& value :
         {NodeMessage{"setWidth", 1}, {"setHeight", 1}, {"setColorPlanes", 3}, {"setInputImage", &pixel[0]}})
        store.set({"ImageInput", "in"}, value);
    // A frame has to run first, so that the graph has made what it needs by the time it is
    // destroyed.
    ASSERT_EQ(own->process({}).message(), "");

    // Each context counts its names from 1.
    const EglContext host;
    host.makeCurrent();
    // Several objects are made because equal numbers in two contexts name different objects. If
    // the graph deleted its own names while the host's context is current, it would hit these.
    std::vector<std::pair<GLuint, GLuint>> objects(8);
    for (auto& [texture, program] : objects) {
        glGenTextures(1, &texture);
        // A generated name becomes a texture only when it is first bound. Without this,
        // glIsTexture() would be false from the start.
        glBindTexture(GL_TEXTURE_2D, texture);
        program = glCreateProgram();
    }
    // Has to be set before the graph is destroyed, so that the destructor finds no way into its
    // own context and the host's stays current.
    manager.isLost = true;
    own.reset();
    ASSERT_TRUE(host.isCurrent());
    for (const auto& [texture, program] : objects) {
        EXPECT_TRUE(glIsTexture(texture)) << texture;
        EXPECT_TRUE(glIsProgram(program)) << program;
    }
    EXPECT_TRUE(ostra::hasCurrentContext());
}

TEST_F(ProcessorTest, NamesPortsAsTheTypeDoes)
{
    processor.addNode("Sum", "sum");
    // The port goes by the name in the type description, not by the node's own numbered name.
    EXPECT_EQ(processor.findNode({"Sum", "sum"})->getInPort("mask").name(), "mask");
    // The third name belongs to the port with index 2, and SumNode has no 'in2', so the error
    // names both the promised and the missing port.
    EXPECT_EQ(
        failure([&] { processor.addNode("Misnamed", "m"); }),
        "CPU implementation:\n  - Error in implementation of node plugin 'Misnamed': in port name mismatch between "
        "plugin and node. Plugin returns 'third', node says 'In port with ID 'in2' not found'");
    EXPECT_EQ(failure([&] { processor.addNode("Clinging", "c"); }),
              "Inport 'in0' of node type 'Clinging' has not been reparented. Implement Node::reparentPorts().");
    EXPECT_EQ(failure([&] { processor.addNode("GpuOnly", "g"); }), "No CPU implementation of node type 'GpuOnly'");
    // Level 2 is below the lowest accepted level of 3, so the plugin is refused as a whole.
    EXPECT_EQ(
        plugins.registerStaticPlugin({"Old", 2, {}}).message(),
        "Error loading static linked plugin.\n  - Plugin has incompatible feature level 2. Required level is 3 or "
        "higher");
}

}

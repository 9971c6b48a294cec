/*
 * Runs TransitionNode, which turns the image data of one kind of port into another, both alone and
 * as Wiring puts it between nodes. The first two tests build nodes with transition(), connect the
 * out port of a source to the in port of the node and call process(), where an empty string means
 * success. Textures there belong to the gpu of a TestGpu, which has to exist first. The Wiring
 * test processes nothing and looks at connections and at the transitions found in the graph.
 */
#include "graph/gpu/TransitionNode.h"

#include "graph/Wiring.h"
#include "support/ArithmeticNodes.h"
#include "support/EglContextManager.h"

#include <gtest/gtest.h>

namespace Kova::test
{
namespace
{

const Tobrik::Alignment alignment;

/// Has one port of any kind on either side.
std::unique_ptr<TransitionNode> transition(const char* name, DataType in, DataType out, ostra::Gpu* gpu = nullptr)
{
    // Either type being refused throws here, so a node that is returned has accepted both.
    auto node =
        std::make_unique<TransitionNode>(NodeArguments{{"T", name}, alignment, Memory::ManagedMemAllocator(), gpu});
    node->setInType(in).throwIfError();
    node->setOutType(out).throwIfError();
    return node;
}

// Asks for the out port and returns the message of the error this raised, or an empty string if
// there was none.
std::string process(Node& node)
{
    return asResult([&] { node.process(node.getOutPort("out"), {}); }).message();
}

}

TEST(TransitionNode, SaysWhatItCannotConvert)
{
    // Declared first so that it outlives the nodes and textures that use its gpu.
    TestGpu host;
    const struct
    {
        // An empty cause stands for a conversion that succeeds. The others give the beginning of
        // the message, which is why one of them can break off after "CUDA: ".
        DataType::Kind in, out;
        const char* cause;
    } cases[] = {
        {DataType::Cuda, DataType::Image16, "Invalid incoming data type 5 from parent node"},
        {DataType::Image16, DataType::HalfImage,
         "Invalid transition from Image to Half precision floating point image"},
        {DataType::Image16, DataType::CudaImage,
         "Copying from CPU Image to CUDA image failed\n  - Compiled without CUDA support"},
        {DataType::Texture, DataType::CudaImage,
         "Transition from OpenGL texture to CUDA image failed\n  - Compiled without CUDA: "},
        {DataType::CudaImage, DataType::Texture, "Transition from CUDA image to OpenGL texture failed"},
        {DataType::Texture, DataType::HalfImage, "Error in transition from GPU to CPU"},
        {DataType::CudaImage, DataType::CudaImage, ""},
        {DataType::CudaImage, DataType::Image16, ""},
    };
    for (const auto& row : cases) {
        // The source is a transition from a kind to itself. It lends its out port and is not
        // processed.
        const auto source = transition("source", row.in, row.in, &host.gpu);
        NodePortOut& data = source->getOutPort("out");
        // A pointer cast to the wrong port class gives null, so a port that matches neither class
        // keeps the contents it was made with.
        if (auto* port = dynamic_cast<NodePortOutImg*>(&data))
            port->image = noiseImage(1, 2, 2);
        if (auto* port = dynamic_cast<NodePortOutTexture*>(&data))
            port->getTexture().create(2, 2, 1).throwIfError();
        const auto node = transition("t", row.in, row.out, &host.gpu);
        node->getInPort("in").setConnection(&data);
        // Both readers are made for each row, but only the one whose kind suits row.out gets
        // connected. CUDA images have a port class of their own.
        NodePortIn reader(*source, "reader", row.out);
        NodePortInCudaImage cudaReader(*source, "reader");
        (row.out == DataType::CudaImage ? cudaReader : reader).setConnection(&node->getOutPort("out"));

        // The node wraps the cause in a line with its own id, so the cause appears as the indented
        // second line.
        const std::string expected =
            *row.cause ? formatString("Processing failed in node ElementID(T:t).\n  - %s", row.cause) : "";
        const std::string error = process(*node);
        // With a cause, the comparison stops after expected.size() characters. Without one the
        // whole message is compared, because an empty beginning would match any error.
        EXPECT_EQ(*row.cause ? error.substr(0, expected.size()) : error, expected);
        // The out port stays dirty after a failure and is clean after a success.
        EXPECT_EQ(node->getOutPort("out").dirty, !error.empty());
    }

    // A refused in type must leave the earlier one in place, so the port still says Image16
    // afterwards. No gpu is needed as nothing is processed.
    const auto node = transition("t", DataType::Image16, DataType::CudaImage);
    EXPECT_EQ(node->setInType(DataType::HalfImage).message(), "No transition from Half precision floating point image");
    EXPECT_EQ(node->getInPort("in").getDataType(), DataType::Image16);
}

// Keeps the results of two passes through one node and looks at the first after the second has
// run. If the node wrote into the same planes again, the first result would show 7 instead of
// -2.5.
TEST(TransitionNode, ReadsHalfFloatsBackIntoNewPlanes)
{
    TestGpu host;
    const auto source = transition("source", DataType::Texture, DataType::Texture, &host.gpu);
    auto& data = static_cast<NodePortOutTexture&>(source->getOutPort("out"));
    data.getTexture()
        .create(1, 1, ostra::ostraTextureInternalFormat(ostra::gl::rgba16F), {ostra::gl::rgba, ostra::gl::halfFloat})
        .throwIfError();
    const auto node = transition("t", DataType::Texture, DataType::HalfImage, &host.gpu);
    node->getInPort("in").setConnection(&data);

    std::vector<Tobrik::img<half>> results;
    // Both values lie outside 0 to 1, so any clamping on the way would show.
    for (const float blue : {-2.5F, 7.0F}) {
        // The order is red, green, blue, alpha. Blue therefore arrives in plane 2, and alpha gets
        // no plane, which leaves three.
        const half texel[] = {0.0F, 0.0F, blue, 1.0F};
        data.getTexture().upload(texel).throwIfError();
        ASSERT_EQ(process(*node), "");
        results.push_back(static_cast<NodePortOutHalf&>(node->getOutPort("out")).image);
    }
    ASSERT_EQ(results[0].planeCount(), 3);
    EXPECT_EQ(float(results[0].plane(2).rowAddress(0)[0]), -2.5F);
    EXPECT_EQ(float(results[1].plane(2).rowAddress(0)[0]), 7.0F);
}

TEST(Wiring, LeavesNoTransitionBehind)
{
    // Only the kinds of the ports count here.
    struct TextureNode : NodeImgProcKadic
    {
        TextureNode() : NodeImgProcKadic({"Adder", "gpu"}, {}, Memory::ManagedMemAllocator())
        {
            addInPort<NodePortInTexture>("in").setDataAccessPolicy(DataAccessPolicy::ReadOnly);
            addOutPort<NodePortOutTexture>(nullptr, "out");
        }
    };
    // Makes a node with two implementations that share port names, the OpenGL one having texture
    // ports.
    const auto twins = [](const char* name) {
        MetaNode::Implementations both;
        both[Implementation::Cpu] = std::make_unique<AdderNode>(name, 1, DataAccessPolicy::InPlace);
        both[Implementation::OpenGl] = std::make_unique<TextureNode>();
        return MetaNode({"Adder", name}, std::move(both));
    };
    MetaNode a = twins("a"), b = twins("b"), c = twins("c");
    Graph graph;
    const Memory::ManagedMemAllocator allocator;
    Wiring wiring(graph, nullptr, allocator, graph);
    const auto connect = [&](MetaNode& from, MetaNode& to) {
        return asResult([&] { wiring.connect({&from, "out", &to, "in"}); }).message();
    };

    EXPECT_EQ(connect(a, b), "");
    EXPECT_EQ(connect(b, c), "");
    // A transition is named after the port it feeds: type Adder, node c and port in give
    // Adder_c_in. As b feeds that port already, a second parent is refused.
    EXPECT_EQ(connect(a, c), "internal error: Found leftover TransitionNode 'ElementID(Transition:Adder_c_in)'");
    // With a to b to c in place, c to a would close a ring. The failed attempt must leave neither
    // a connection on c nor a transition in front of a.
    EXPECT_EQ(connect(c, a), "Graph consistency check failed\n  - There are cycles in the graph");
    EXPECT_FALSE(c.getOutPort("out").isConnected());
    EXPECT_EQ(graph.findNode({"Transition", "Adder_a_in"}), nullptr);

    // This link was refused above, so taking it away must not touch the one from b to the same
    // port.
    wiring.disconnect({&a, "out", &c, "in"});
    ASSERT_NE(wiring.find(c, "in"), nullptr);
    EXPECT_EQ(wiring.find(c, "in")->parent, &b);
    // The transition made by the wiring has to receive forwarded messages too.
    wiring.forwardMessages({{"maxCpuThreads", 3}});
    EXPECT_EQ(graph.findNode({"Transition", "Adder_c_in"})->getMaxCpuThreads(), 3);

    // The links were made before the switch, and isolate() must still free the neighbours on both
    // sides of b.
    b.switchImplementation(Implementation::OpenGl);
    wiring.isolate(b);
    EXPECT_FALSE(a.getOutPort("out").isConnected());
    EXPECT_EQ(c.getInPort("in").getConnection(), nullptr);
    // The same call failed above over a leftover transition, so its success shows that Adder_c_in
    // has gone from the graph.
    EXPECT_EQ(connect(a, c), "");
}

}

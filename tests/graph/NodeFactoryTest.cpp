/*
 * Builds a node type from pairs of makers, registers it with a plugin manager and lets the factory
 * create a node from it. A table gives, for each pair and setting, the implementations that the
 * node holds, 0 for Cpu and 1 for OpenGl, or the start of the error.
 */
#include "graph/NodeFactory.h"

#include "support/ArithmeticNodes.h"

#include <gtest/gtest.h>

namespace Kova
{
using namespace test;

TEST(NodeFactory, MakesWhatATypeHasOrSaysWhyNot)
{
    const NodeInterface::Maker none;
    const NodeInterface::Maker null = [](const NodeArguments&) { return nullptr; };
    const NodeInterface::Maker good = imageNodeType<Adder>("T", {}).createCpuNode;
    // Makes a node of type Sum where T was asked for, so its id is not the requested one.
    const NodeInterface::Maker misnamed = [](const NodeArguments&) { return std::make_unique<SumNode>("n"); };
    const NodeInterface::Maker throwing = [](const NodeArguments&) -> std::unique_ptr<Node> {
        throw ErrorValue("thrown");
    };
    const char* const neither = "Plugin for node type 'T' has neither a CPU nor a GPU implementation";
    // At level 9 a GPU maker does not count, so without a CPU maker the type has neither; at 12 it
    // only lacks the CPU one. With the GPU enabled, a CPU maker that gives null or the wrong type
    // is passed over if the GPU one works, but one that throws is not. A GPU maker that gives null
    // or the wrong type fails the whole creation.
    const struct
    {
        int featureLevel;
        bool gpuEnabled;
        NodeInterface::Maker cpu, gpu;
        const char* outcome; ///< the implementations, or the first line of the error
    } cases[] = {
        {12, true, good, good, "01"},
        {12, false, good, good, "0"},
        {9, false, null, good, "No CPU implementation of node type 'T'"},
        {12, false, none, good, "No CPU implementation of node type 'T'"},
        {9, false, none, good, neither},
        {12, true, null, good, "1"},
        {12, true, misnamed, good, "1"},
        {12, true, null, none, neither},
        {12, true, throwing, good, "thrown"},
        {12, true, good, null, "Unknown node type 'T'"},
        {12, true, good, misnamed, "GPU implementation:"},
    };
    for (const auto& row : cases) {
        NodeInterface type;
        type.typeName = "T";
        type.createCpuNode = row.cpu;
        type.createGpuNode = row.gpu;
        PluginManager plugins;
        plugins.registerStaticPlugin({"Tested", row.featureLevel, {type}});
        NodeFactory factory(plugins);
        factory.setGpuEnabled(row.gpuEnabled);

        std::string outcome;
        const ErrorValue error = asResult([&] {
            const auto node = factory.createNode({{"T", "n"}, {}, Memory::ManagedMemAllocator()});
            for (const Implementation number : node->getImplementationNumbers())
                outcome += std::to_string(static_cast<int>(number));
        });
        // One of the two parts is empty: a created node leaves no error, and a failed creation no
        // numbers.
        EXPECT_EQ(outcome + error.message().substr(0, error.message().find('\n')), row.outcome) << &row - cases;
    }
}

}

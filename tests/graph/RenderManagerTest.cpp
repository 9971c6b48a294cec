#include "graph/RenderManager.h"

#include "nodes/color/Aces.h"
#include "nodes/color/BayerColorBalance.h"
#include "support/GraphRunner.h"
#include "support/OperationRunner.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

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
        GraphRunner graph(realTypes());
        graph.engine.workerPool().setNumThreads(3);
        ASSERT_EQ(graph.engine.setXmlData(realGraph).message(), "");
        ASSERT_EQ(graph.engine.setRenderTarget({"ACES"}).message(), "");
        graph.set("*", "*", "maxCpuThreads", 5);
        graph.set("*", "*", "setThreadingModel", std::string(model));
        graph.set("BayerColorBalance", "balance", "red", 1.5);
        graph.set("ACES", "ACES", "setIso", 800);
        for (int frame = 0; frame < 3; ++frame) {
            Image input;
            input.duplicate(mosaic, {}, Memory::StandardMemAllocator());
            graph.setInput(input);
            ASSERT_EQ(graph.run(), "") << model;
            const RenderOutput* output = graph.last.find({"ACES", "ACES"}, "out");
            ASSERT_TRUE(output);
            EXPECT_EQ(crcsOf(std::get<Tobrik::img<half>>(output->value)), expected) << model;
        }
    }
}

}

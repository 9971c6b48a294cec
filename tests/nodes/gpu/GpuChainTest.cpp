/*
 * Runs a short chain of nodes in which each can compute or draw, and checks that pictures,
 * metadata and older results survive every change between the two. A second chain without a GPU
 * gets the same frames and parameters and serves as the measure. The other tests look at the
 * transitions that the engine puts before each node, and at the OpenGL context: whose it is, and
 * what happens when there is none.
 */
#include "support/ChainRunner.h"
#include "support/EglContextManager.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova::test
{
namespace
{

// The position in this list is also the node's id, so "0" and "1" are of one type and "2" is the
// Gain that delivers the picture.
const std::vector<std::string> chain{"Nolicv3", "Nolicv3", "Gain"};

/// Of the colour planes.
int largestDifference(const Image& a, const Image& b)
{
    // A mismatch does not end the function, so the loops below stay within the smaller of the two
    // images.
    EXPECT_EQ(std::pair(a.cols(), a.rows()), std::pair(b.cols(), b.rows()));
    int largest = 0;
    for (int plane = 0; plane < 3; ++plane)
        for (int y = 0; y < std::min(a.rows(), b.rows()); ++y)
            for (int x = 0; x < std::min(a.cols(), b.cols()); ++x)
                largest =
                    std::max(largest, std::abs(a.plane(plane).rowAddress(y)[x] - b.plane(plane).rowAddress(y)[x]));
    return largest;
}

/// A bit for each node that is to draw.
void setModes(ChainRunner& graph, unsigned onGpu)
{
    // Node 0 has the lowest bit: 0b100 lets only the Gain draw, 0b011 only the two curves.
    for (std::size_t node = 0; node < chain.size(); ++node)
        graph.set(node, {"rendermode", std::string(onGpu >> node & 1 ? "gpu" : "cpu")});
}

struct ChainCase
{
    bool releases;
    bool skipsMiddle;

    // Its text becomes part of the test's name, where only letters, digits and underscores are
    // allowed.
    friend std::ostream& operator<<(std::ostream& stream, const ChainCase& param)
    {
        return stream << (param.releases ? "Releasing" : "Keeping") << (param.skipsMiddle ? "WithoutTheMiddle" : "");
    }
};

class GpuChain : public testing::TestWithParam<ChainCase>
{};

}

TEST_P(GpuChain, GivesOnePictureInEveryChoiceOfModes)
{
    TestGpu host;
    ChainRunner graph(chain, &host.gpu);
    ChainRunner twin(chain, nullptr);
    // Only the graph under test gets the flag; the twin stays as it is in all four cases.
    if (GetParam().releases)
        graph.engine.setProcessorFlagC();
    const auto both = [&](const std::function<void(ChainRunner&)>& step) {
        step(graph);
        step(twin);
    };
    both([](ChainRunner& each) {
        each.set(1, {"disable", GetParam().skipsMiddle});
        each.set(2, {"gain", -0.7});
        each.set("*", "*", "setImageDataOffsetValue", 256);
    });

    // From every choice to every other: with a new picture, with the old one, and after a change in the middle.
    for (unsigned step = 0; step < 128; ++step) {
        // Even steps stay at one choice for 16 steps while odd steps run through all eight. Steps
        // 32 to 47 give 2, 0, 2, 1, 2, 2 and so on to 2, 7, so each pair occurs in both
        // directions, and 8 * 16 makes the 128 steps.
        const unsigned modes = step % 2 ? step / 2 % 8 : step / 16;
        setModes(graph, modes);
        both([&](ChainRunner& each) {
            MetaDataMap metaData;
            metaData.set("step", step / 3);
            // A frame serves three steps, which is why step / 3 still fits its metadata later.
            // Every fifth new frame is 31 wide instead of 47, so buffers have to change their size
            // as well.
            if (step % 3 == 0)
                each.setFrame(noiseImage(3, 9, step % 5 ? 47 : 31, step), metaData);
            if (step % 7 == 0)
                each.set(1, {"Asa", 400.0 + step});
            ASSERT_EQ(each.run(), "");
        });
        ASSERT_EQ(graph.hasDrawn(), modes >= 4);
        // From 4 on, the last node draws and may round differently by 1. Below that the picture
        // has to be exact, even if earlier nodes drew.
        ASSERT_LE(largestDifference(graph.picture(), twin.picture()), modes >= 4 ? 1 : 0) << "step " << step;
        ASSERT_EQ(graph.output().metaData.get<unsigned>("step"), step / 3);
    }
    EXPECT_EQ(host.manager.calls, std::vector<std::string>());
}

INSTANTIATE_TEST_SUITE_P(Modes, GpuChain,
                         testing::Values(ChainCase{false, false}, ChainCase{false, true}, ChainCase{true, false},
                                         ChainCase{true, true}),
                         testing::PrintToStringParamName());

TEST(GpuGraph, KeepsItsTransitionsToItself)
{
    TestGpu host;
    ChainRunner graph(chain, &host.gpu);
    graph.setFrame(noiseImage(3, 9, 47));
    ASSERT_EQ(graph.run(), "");
    EXPECT_EQ(graph.nodesRun(),
              (std::vector<std::string>{"source", "Nolicv3_0_in", "0", "Nolicv3_1_in", "1", "Gain_2_in", "2"}));
    TiXmlPrinter text;
    graph.engine.getXmlData()->Accept(&text);
    EXPECT_EQ(text.Str().find("Transition"), std::string::npos);
    EXPECT_NE(text.Str().find(R"(<connection parent="1" outport="out" inport="in" />)"), std::string::npos);

    ImageDefinition preflight;
    preflight.isPreflight = true;
    ASSERT_EQ(graph.engine.process(preflight).message(), "");
    // Four planes are announced although the frame has three.
    const PreflightInfo size = graph.engine.preflightResults().at("2.out");
    EXPECT_EQ((std::vector{size.width, size.height, size.planes}), (std::vector{47, 9, 4}));
}

TEST(GpuGraph, DoesNotCopyIntoWhatItOnceShared)
{
    // The transition before "1" first shares the result of "0", which is a target too, and then has to copy.
    for (const unsigned firstModes : {0b000u, 0b011u}) {
        TestGpu host;
        ChainRunner graph(chain, &host.gpu);
        graph.engine.setRenderTarget({"0", "2"}).throwIfError();
        setModes(graph, firstModes);
        graph.setFrame(noiseImage(3, 9, 47, 1));
        ASSERT_EQ(graph.run(), "");
        const RenderOutput held = graph.output();
        // Kept only where "0" computed at first. Where it drew, the held output is looked at
        // instead.
        const Image shared =
            firstModes
                ? Image()
                : dynamic_cast<NodePortOutImg&>(graph.engine.findNode({"Nolicv3", "0"})->getOutPort("out")).image;
        const auto before = crcsOf(graph.picture());

        // Flips node 0 alone, so the transition before "1" has to move the data where it did not
        // before. The new Asa makes the result differ, and writing into the old memory would
        // change the checksum.
        setModes(graph, firstModes ^ 1);
        graph.set(0, {"Asa", 800.0});
        ASSERT_EQ(graph.run(), "");
        graph.last.outputs.at(0) = held;
        EXPECT_EQ(crcsOf(firstModes ? graph.picture() : shared), before) << firstModes;
    }
}

TEST(GpuGraph, WorksAndEndsInAContextOfItsOwnWhereAskedTo)
{
    EglContextManager manager;
    ostra::Gpu gpu(&manager, ostra::Gpu::UseOpenGlContext);
    const EglContext hosts;
    std::array<GLuint, 16> hostTextures{};
    hosts.makeCurrent();
    glGenTextures(hostTextures.size(), hostTextures.data());
    // A generated name becomes a texture only when it is first bound; without this glIsTexture
    // would deny them all at the end.
    for (const GLuint name : hostTextures)
        glBindTexture(GL_TEXTURE_2D, name);
    {
        ChainRunner graph(chain, &gpu);
        for (int round = 0; round < 2; ++round) {
            graph.setFrame(noiseImage(3, 9, 47));
            ASSERT_EQ(graph.run(), "");
            EXPECT_FALSE(hosts.isCurrent());
            // Drops the output while the engine's context is still current. The host's context is
            // made current only afterwards, so each round starts in the wrong one and the engine
            // has to switch by itself.
            graph.last = {};
            hosts.makeCurrent();
        }
        graph.engine.setXmlData("<ipgraph version='1.0'/>");
        hosts.makeCurrent();
    }
    EXPECT_EQ(manager.calls, (std::vector<std::string>{"request", "use", "use", "use", "use", "use", "release"}));
    hosts.makeCurrent();
    // Names in separate contexts can coincide, so textures deleted in the wrong context would be
    // missing here.
    for (const GLuint name : hostTextures)
        EXPECT_TRUE(glIsTexture(name)) << name;
}

TEST(GpuGraph, FailsWithoutAContextAndGoesOnWithOne)
{
    TestGpu host;
    ChainRunner graph({"Gain"}, &host.gpu);
    graph.setFrame(noiseImage(3, 9, 47));
    EglContext::makeNoneCurrent();
    // The transition before the Gain is the first to need OpenGL, so it is the one named in the
    // error. The same graph then has to recover without a new frame.
    const std::string error = graph.run();
    EXPECT_EQ(error.find("Processing failed in node ElementID(Transition:Gain_0_in)."), 0u) << error;
    EXPECT_NE(error.find("No OpenGL context is current."), std::string::npos);
    host.context.makeCurrent();
    EXPECT_EQ(graph.run(), "");
}

}

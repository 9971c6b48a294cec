/*
 * Runs the image handler on the CPU and checks what its processing nodes produce. The usual path
 * is to choose the render mode and thread count, call parameterize, which settles the graph, then
 * decode a recorded frame and read the images left at the nodes' out ports. Images are compared
 * through checksums, so a change of a single sample shows up. Further tests compare the chain with
 * and without combined nodes, and look at how the threading model, a dead pixel map and GPU
 * settings reach the handler.
 */
#include "api/KovaInternalImageHandler.h"

#include "support/EnvironmentVariable.h"
#include "support/RawFrames.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

using namespace KovaRaw;
using namespace KovaRawPrivate;

namespace
{

using Sums = std::vector<std::uint32_t>;

// What one node is expected to leave at its out port. The steps have to stand in chain order,
// because they are matched to the laid out nodes by index.
struct Step
{
    const char* node;
    int cols, rows;
    // One checksum per image plane: a single one before debayering, three once there is colour.
    Sums sums;
};

// The node id is added to both messages, so the first id in a failing log is where the result
// starts to differ; the nodes after it usually differ only as a consequence.
template <class Sample>
void expectImage(const Tobrik::img<Sample>& image, const Step& step)
{
    EXPECT_EQ(std::pair(image.cols(), image.rows()), std::pair(step.cols, step.rows)) << step.node;
    EXPECT_EQ(Kova::test::crcsOf(image), step.sums) << step.node;
}

/// Decodes the reference frame and compares what each node after the input made of it.
template <class Sample>
void expectSteps(const KovaRawDecoderSettings& settings, const std::vector<Step>& steps)
{
    // A static in a template exists once per Sample type, so both unsigned short runs share a
    // frame and the half run builds its own.
    static Kova::test::RecordedFrame frame(2880, 1620);
    KovaInternalImageHandler handler;
    handler.applyRenderMode(KovaRawDecoder::KOVARAW_RENDER_CPU);
    handler.setNumThreads(4);
    // The assertions here leave only this function; the calling test carries on with its next
    // settings.
    ASSERT_STREQ(handler.parameterize(settings).getMsg(), "");

    // The handler's settings are laid out a second time to learn ids and types in chain order. The
    // first node is the input and is skipped, so steps[0] belongs to the node right after it.
    const IpGuiLayout layout = layOutGraph(handler.graphSettings());
    const std::vector<IpGuiLayout::GraphNode> nodes(layout.nodes().begin() + 1, layout.nodes().end());
    // Guards the loop below, which indexes both lists with the same i.
    ASSERT_EQ(nodes.size(), steps.size());
    // No node works in the memory of a render target.
    std::vector<std::string> targets;
    for (const IpGuiLayout::GraphNode& node : nodes)
        targets.push_back(node.id);
    // This has to precede decode. Otherwise a later node could write over an image before its
    // checksum is taken, and the step would be compared with another node's result.
    handler.renderManager().setRenderTarget(targets).throwIfError();

    // The sample type picks the kind of output asked for. The picture itself is not compared, only
    // the images at the ports.
    RgbImageDataTpl<Sample> picture;
    const RawFrame samples{reinterpret_cast<const unsigned char*>(frame.samples()), 2880, 1620, false};
    ASSERT_STREQ(handler.decode(samples, picture).getMsg(), "");
    for (std::size_t i = 0; i < steps.size(); ++i) {
        EXPECT_EQ(nodes[i].id, steps[i].node);
        // Nodes are looked up by type first and id second. A port holds either integer or half
        // images; the pointer cast tests for the first, and the reference cast throws if it is
        // neither, which fails the test.
        Kova::NodePortOut& port = handler.renderManager().findNode({nodes[i].type, nodes[i].id})->getOutPort("out");
        if (const auto* integers = dynamic_cast<Kova::NodePortOutImg*>(&port))
            expectImage(integers->image, steps[i]);
        else
            expectImage(dynamic_cast<Kova::NodePortOutHalf&>(port).image, steps[i]);
    }
}

}

// The sizes can be checked by hand. BayerColorBalance adds a border of 4 on each side, 2880 + 8 =
// 2888 and 1620 + 8 = 1628, which ColorMatrixV4 removes again. DownScale goes by 32/45: 2880
// becomes 2048 and 1620 becomes 1152.
TEST(KovaInternalImageHandler, MakesTheReferenceImagesStepByStep)
{
    expectSteps<unsigned short>({}, {
                                        {"QLut12to16", 2880, 1620, {0x87393da8}},
                                        {"BayerXTC", 2880, 1620, {0xfb54806d}},
                                        {"BayerColorBalance", 2888, 1628, {0xdbf1bce6}},
                                        {"DebayerQenQLutIn", 2888, 1628, {0xffe944d0}},
                                        {"debayering", 2888, 1628, {0x19fac964, 0x8be62636, 0xada296fd}},
                                        {"DebayerQenQLutOut", 2888, 1628, {0x2b910f65, 0x2b2f747f, 0xa1460035}},
                                        {"ColorMatrixV4", 2880, 1620, {0x9694a126, 0xa5efb943, 0xddc5f887}},
                                        {"Nolicv3", 2880, 1620, {0x4c572610, 0xa39ac1c0, 0x7ab4cc6d}},
                                        {"DownScale", 2048, 1152, {0x59abe41a, 0x4ede5671, 0x6fb9c428}},
                                        {"ToneMapCurveV3", 2048, 1152, {0x953aa695, 0xd89af0a7, 0x386e92df}},
                                        {"SaturationMatrix", 2048, 1152, {0xc91c5080, 0x81d01965, 0xc43ba7f5}},
                                        {"GammaCurveV3", 2048, 1152, {0xe130c403, 0x116f112e, 0x72c815e7}},
                                    });

    // Version 1.0 has no BayerXTC and no border, so the size stays 2880 x 1620 up to DownScale.
    // Only the QLut12to16 checksum equals that of the other two runs.
    KovaRawDecoderSettings firstVersion;
    firstVersion.setProcessingSettingsVersion(1.0);
    firstVersion.setDeBayeringMode(KOVARAW_DEBAYER_QEN_1_HW);
    expectSteps<unsigned short>(firstVersion,
                                {
                                    {"QLut12to16", 2880, 1620, {0x87393da8}},
                                    {"BayerColorBalance", 2880, 1620, {0xf210f4fb}},
                                    {"debayering", 2880, 1620, {0x94e58153, 0xa1a22cae, 0x0af3e7d1}},
                                    {"ColorMatrixAdaptive", 2880, 1620, {0x4f2dc455, 0x09641281, 0xedec88d7}},
                                    {"Camera2VideoCurve", 2880, 1620, {0x8dc1f61a, 0x32a10af9, 0xa89b4676}},
                                    {"DownScale", 2048, 1152, {0xb54ae58a, 0xe9000ba3, 0x9142617a}},
                                });

    // The checksums match those of the first run up to DebayerQenQLutIn and part at debayering,
    // where another method is chosen. The output is linear, hence the half samples.
    KovaRawDecoderSettings linear;
    linear.setColorSpace(KOVARAW_CS_SCENE_LINEAR_ACES);
    linear.setDeBayeringMode(KOVARAW_DEBAYER_QEN_3_SW);
    expectSteps<half>(linear, {
                                  {"QLut12to16", 2880, 1620, {0x87393da8}},
                                  {"BayerXTC", 2880, 1620, {0xfb54806d}},
                                  {"BayerColorBalance", 2888, 1628, {0xdbf1bce6}},
                                  {"DebayerQenQLutIn", 2888, 1628, {0xffe944d0}},
                                  {"debayering", 2888, 1628, {0x245ea79a, 0x4a29a264, 0x008f23d0}},
                                  {"DebayerQenQLutOut", 2888, 1628, {0x6ce68a2a, 0xeb17b2e2, 0xcfa99ce7}},
                                  {"ColorMatrixV4", 2880, 1620, {0xe2b96492, 0x18d93b4e, 0xbf9a43e6}},
                                  {"Nolicv3", 2880, 1620, {0x5042c43f, 0x92e8d868, 0x748cfb5c}},
                                  {"DownScale", 2048, 1152, {0x06392f9e, 0x600e7ce9, 0x675fa14b}},
                                  {"InvertedNolicv3", 2048, 1152, {0x21b69dda, 0x66d24978, 0x35918a82}},
                                  {"ACES", 2048, 1152, {0xc6e786ce, 0xeff0945c, 0x8f5074e8}},
                              });
}

TEST(KovaInternalImageHandler, MakesTheSamePictureWithCombinedNodes)
{
    Kova::test::RecordedFrame frame(2880, 24);
    KovaInternalImageHandler handler;
    handler.applyRenderMode(KovaRawDecoder::KOVARAW_RENDER_CPU);
    handler.setNumThreads(2);
    // Parameterizes again on each call, so a switch made between two calls takes effect. An absent
    // node gives an empty list instead of a crash.
    const auto sumsAt = [&](const Kova::ElementIdHashedString& last) {
        RgbImageDataTpl<unsigned short> picture;
        const RawFrame samples{reinterpret_cast<const unsigned char*>(frame.samples()), 2880, 24, false};
        EXPECT_STREQ(handler.parameterize({}).getMsg(), "");
        EXPECT_STREQ(handler.decode(samples, picture).getMsg(), "");
        Kova::Node* node = handler.renderManager().findNode(last);
        return node ? Kova::test::crcsOf(dynamic_cast<Kova::NodePortOutImg&>(node->getOutPort("out")).image) : Sums();
    };
    const Sums stepByStep = sumsAt({"GammaCurveV3", "GammaCurveV3"});
    // Without this check two empty lists would compare equal and the test would pass with no image
    // at all.
    ASSERT_EQ(stepByStep.size(), 3u);
    handler.setUseCombinedNodes(true);
    EXPECT_EQ(sumsAt({"OrvelLuMaLu", "Nolic->Video"}), stepByStep);
    EXPECT_NE(handler.renderManager().findNode({"PrepDebayer", "PrepDebayer"}), nullptr);
}

TEST(KovaInternalImageHandler, ReadsTheThreadingModelWhenTheNumberOfThreadsChanges)
{
    KovaInternalImageHandler handler;
    handler.applyRenderMode(KovaRawDecoder::KOVARAW_RENDER_CPU);
    // The variable is a named object and so lives until the lambda returns, covering both
    // setNumThreads and parameterize. The model is read back from the values stored for the
    // wildcard node.
    const auto modelOfNodes = [&](const char* name, int threads) {
        const Kova::test::EnvironmentVariable variable("KOVARAW_SDK_THREADING_MODEL", name);
        handler.setNumThreads(threads);
        EXPECT_STREQ(handler.parameterize({}).getMsg(), "");
        for (const Kova::NodeMessage& value : handler.renderManager().parameterStore().getValues({"*", "*"}))
            if (value.name == "setThreadingModel")
                return boost::any_cast<std::string>(value.value);
        return std::string();
    };
    EXPECT_EQ(modelOfNodes("Native", 1), "thread-pool");
    EXPECT_EQ(modelOfNodes("native", 2), "native");
    // The thread count is still 2, so the new name is not taken up; the next call changes it to 3
    // and then it is.
    EXPECT_EQ(modelOfNodes("OpenMP", 2), "native");
    EXPECT_EQ(modelOfNodes("OpenMP", 3), "OpenMP");
}

TEST(KovaInternalImageHandler, FollowsWhatNoExportedOperationSets)
{
    KovaInternalImageHandler handler;
    handler.applyRenderMode(KovaRawDecoder::KOVARAW_RENDER_CPU);
    // Written straight into the engine settings, as the test name says. A map that is not empty
    // brings the UserDeadPixel node into the graph.
    handler.engineSettings().deadPixelMapXml = "<mask/>";
    ASSERT_STREQ(handler.parameterize({}).getMsg(), "");
    EXPECT_NE(handler.renderManager().findNode({"UserDeadPixel", "UserDeadPixel"}), nullptr);
    ASSERT_STREQ(handler.setGpuMode(KOVARAW_GPU_OPENCL).getMsg(), "");
    EXPECT_EQ(handler.graphSettings().getGpuMode(), KOVARAW_GPU_OPENCL);

    // The flag is set by hand, not found on the machine, so the refusal that follows is about the
    // GPU context that nobody supplied.
    handler.engineSettings().cudaAvailable = true;
    handler.applyRenderMode(KovaRawDecoder::KOVARAW_RENDER_GPU);
    EXPECT_STREQ(handler.parameterize({}).getMsg(), "Error parametrising image decoder, no GPU context set!");
}

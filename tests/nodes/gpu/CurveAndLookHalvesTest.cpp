/*
 * Checks what the two halves of a node, the one that computes and the one that draws, have in
 * common beyond their pictures: error texts, printed messages, notifications and state that passes
 * from one to the other. Each test builds a ChainRunner on a TestGpu, sends parameters, sets a
 * frame and calls run(), which answers with an empty text on success and the error otherwise.
 * Switching "rendermode" between frames hands the work to the other half of the same node.
 */
#include "foundation/lut/LookLutCodec.h"
#include "foundation/metadata/FileHeader.h"
#include "support/ChainRunner.h"
#include "support/EglContextManager.h"
#include "support/TemporaryDirectory.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova::test
{

using namespace std::string_literals;

TEST(OrvelLuMaLuOnGpu, SaysWhatFailed)
{
    // An underscan of 3 takes 3 rows at the top and 3 at the bottom, and 6 - 2 * 3 leaves nothing
    // of the image.
    const std::pair<NodeMessage, std::string> cases[] = {
        {{"inputLut", "GammaCurveV3"s}, "internal error: No parameters supplied"},
        {{"underscan", 3}, "underscan 3 does not fit an image of size 8x6"},
    };
    TestGpu host;
    for (const auto& [parameter, cause] : cases) {
        ChainRunner graph({"OrvelLuMaLu"}, &host.gpu);
        graph.set(0, parameter);
        graph.setFrame(noiseImage(3, 6, 8));
        // The second run shows that a failure is not forgotten: the same frame has to fail again
        // with the same text.
        for (int frame = 0; frame < 2; ++frame)
            EXPECT_EQ(graph.run(), "Processing failed in node ElementID(OrvelLuMaLu:0).\n"
                                   "  - failed to apply luts or matrix to image\n  - " +
                                       cause);
    }
}

TEST(OrvelLuMaLuOnGpu, AnnouncesEachNewMatrix)
{
    TestGpu host;
    ChainRunner graph({"OrvelLuMaLu"}, &host.gpu);
    graph.setFrame(noiseImage(3, 6, 8));
    testing::internal::CaptureStdout();
    // Three frames, but two lines of output. 1e-11 still passes for the identity, the new
    // underscan leaves the matrix as it is and prints nothing, and 1e-9 is far enough off to be
    // announced.
    for (const NodeMessage& change : {NodeMessage{"set01", 1e-11}, {"underscan", 1}, {"set01", 1e-9}}) {
        graph.set(0, change);
        // This must not become an ASSERT: leaving the test here would keep stdout captured, and
        // the next capture in this program would fail.
        EXPECT_EQ(graph.run(), "");
    }
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "OrvelLuMaLu: Using identity matrix.\nOrvelLuMaLu: Using non-identity matrix.\n");
}

TEST(ColorDecisionListHalves, FollowOneSourceOfTheGrade)
{
    const struct
    {
        const char* renderMode;
        const char* sourceMode;
        float recordedSlope;
        int graded;
        bool isNews; ///< for a subscriber
    } frames[] = {
        {"cpu", "Header", 1.25F, 1250, true}, {"gpu", "Header", 2.0F, 1250, false}, {"gpu", "Node", 2.0F, 1500, true},
        {"cpu", "Node", 2.0F, 1500, false},   {"gpu", "Header", 2.0F, 2000, true},  {"cpu", "Node", 1.25F, 1500, true},
        {"gpu", "Node", 1.25F, 1500, false},
    };
    TestGpu host;
    for (const auto& [type, slope] : {std::pair("ColorDecisionList", NodeMessage{"redSlope", 1.5}),
                                      {"ColorDecisionListOKR", {"setRgbSlope", "1.5 1 1"s}}})
        for (const bool hasSubscriber : {false, true}) {
            // Declared before the graph, as the graph's notifications write to it through a
            // reference.
            int notifications = 0;
            ChainRunner graph({type}, &host.gpu);
            if (hasSubscriber)
                graph.engine.comHub().subscribe({type, "0"}, "*", 1);
            graph.engine.comHub().notification().connect([&](const auto&...) { ++notifications; });
            // Sent once only, so the node's own slope has to outlast the frames graded from the
            // header.
            graph.set(0, slope);
            for (const auto& frame : frames) {
                SCOPED_TRACE(formatString("%s, subscriber %d, frame %d", type, hasSubscriber, &frame - frames));
                const auto header = std::make_shared<KovaFileHeaderV3>();
                initFileHeaderV3(*header);
                KovaRawMeta::LookInfo& look = header->imageContentInfo.Look;
                std::fill_n(look.Slope, 3, frame.recordedSlope);
                // Offset 0 and power 1 leave the slope as the only effect of the recorded grade.
                std::fill_n(look.Offset, 3, 0.0F);
                std::fill_n(look.Power, 3, 1.0F);
                MetaDataMap metaData;
                metaData.set(fileHeaderEntry, header);
                graph.setFrame(makeImage(3, 2, 2, [](int, int, int) { return 1000; }), metaData);
                graph.set(0, {"sourceMode", std::string(frame.sourceMode)});
                graph.set(0, {"rendermode", std::string(frame.renderMode)});
                ASSERT_EQ(graph.run(), "");
                EXPECT_EQ(graph.picture().plane(0).rowAddress(0)[0], frame.graded);
                // Each half of the second type also introduces itself with its first frame.
                const bool introduces = type == "ColorDecisionListOKR"s && &frame - frames < 2;
                // The count starts at zero again for each frame. Comparing a number with a bool
                // demands exactly one notification or none, so a doubled one fails too.
                EXPECT_EQ(std::exchange(notifications, 0), hasSubscriber && (frame.isNews || introduces));
            }
        }
}

TEST(ToneMapCurveV3Halves, ShareTheLookThatOneHasRead)
{
    const TemporaryDirectory directory;
    TestGpu host;
    ChainRunner graph({"ToneMapCurveV3"}, &host.gpu);
    graph.setFrame(noiseImage(1, 6, 8));
    graph.set(0, {"toneMapping", "Look"s});
    for (const auto& [reader, other, text] :
         {std::tuple("cpu"s, "gpu"s, "0 0\n1 1\n"), {"gpu"s, "cpu"s, "0 0\n1 2\n2 2\n"}})
    {
        // One half reads the curve from the file. Before the other takes over, lookLut loses the
        // path, so that half can only have the curve from the first. The second round swaps the
        // roles and uses another curve, since one left from the first round would otherwise pass.
        graph.set(0, {"rendermode", reader});
        graph.set(0, {"lookLut", directory.write(reader, text)});
        ASSERT_EQ(graph.run(), "");
        const auto picture = crcsOf(graph.picture());
        graph.set(0, {"lookLut", ""s});
        graph.set(0, {"rendermode", other});
        ASSERT_EQ(graph.run(), "");
        EXPECT_EQ(crcsOf(graph.picture()), picture) << other;
    }
}

TEST(KovaLookLutDecoderOnGpu, WritesALutButAppliesNone)
{
    const TemporaryDirectory directory;
    TestGpu host;
    ChainRunner graph({"KovaLookLutDecoder"}, &host.gpu);
    graph.set(0, {"applyLut", true});
    graph.set(0, {"outputFile", directory.file("look.rawlut")});
    graph.setFrame(noiseImage(3, 6, 8));
    EXPECT_EQ(graph.run(), "");

    // applyLut was on for the first frame too, but that frame carried no table and went through.
    // Now there is one, and the run fails, yet the directory has to hold exactly one file at the
    // end.
    MetaDataMap withLut;
    withLut.set(lookLutEntry, PackedLookLut(packedLookLutSize));
    graph.setFrame(noiseImage(3, 6, 8), withLut);
    EXPECT_EQ(graph.run(), "Processing failed in node ElementID(KovaLookLutDecoder:0).\n"
                           "  - Applying LUt on GPU not yet implemented");
    EXPECT_EQ(directory.fileCount(), 1);
}

}

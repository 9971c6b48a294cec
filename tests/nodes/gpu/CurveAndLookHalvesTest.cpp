#include "foundation/lut/LookLutCodec.h"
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
    const std::pair<NodeMessage, std::string> cases[] = {
        {{"inputLut", "GammaCurveV3"s}, "internal error: No parameters supplied"},
        {{"underscan", 3}, "underscan 3 does not fit an image of size 8x6"},
    };
    TestGpu host;
    for (const auto& [parameter, cause] : cases) {
        ChainRunner graph({"OrvelLuMaLu"}, &host.gpu);
        graph.set(0, parameter);
        graph.setFrame(noiseImage(3, 6, 8));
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
    for (const NodeMessage& change : {NodeMessage{"set01", 1e-11}, {"underscan", 1}, {"set01", 1e-9}}) {
        graph.set(0, change);
        EXPECT_EQ(graph.run(), "");
    }
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "OrvelLuMaLu: Using identity matrix.\nOrvelLuMaLu: Using non-identity matrix.\n");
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

    MetaDataMap withLut;
    withLut.set(lookLutEntry, PackedLookLut(packedLookLutSize));
    graph.setFrame(noiseImage(3, 6, 8), withLut);
    EXPECT_EQ(graph.run(), "Processing failed in node ElementID(KovaLookLutDecoder:0).\n"
                           "  - Applying LUt on GPU not yet implemented");
    EXPECT_EQ(directory.fileCount(), 1);
}

}

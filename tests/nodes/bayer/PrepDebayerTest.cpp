/*
 * Checks that PrepDebayer gives the same picture as the chain of single nodes it stands for:
 * expansion, cross talk correction, color balance and compression. Both sides get the same
 * settings and codes, and the checksums must agree bit for bit, with one thread and with seven.
 * Further tests cover the change of the table file between frames and the refusal of invalid
 * parameters.
 */
#include "nodes/bayer/PrepDebayer.h"

#include "MosaicGraph.h"
#include "XtcTables.h"
#include "nodes/bayer/BayerXtc.h"
#include "nodes/color/balance/BayerColorBalance.h"
#include "nodes/curves/QLut.h"
#include "support/OperationRunner.h"
#include "support/TemporaryDirectory.h"

namespace Kova
{
namespace
{

using namespace test;
using namespace std::string_literals;

TEST(PrepDebayerTest, equalsItsSingleNodes)
{
    struct Case
    {
        int rows;
        int cols;
        int overscan;
        std::string pattern;
        std::string preset;
        std::string interpolation;
        int bitDepth;
        int dataOffset;
        double red;
    };
    // The rows reach for limits: an overscan of 22 with 23 rows, a gain of 0 and one of a million,
    // a negative offset, 32 bits, and a single site without overscan.
    const Case cases[] = {
        {40, 64, 8, "GRBG", "free", "trilinear", 16, 256, 1.5},
        {23, 1045, 3, "bggr", "free", "tetrahedral", 32, 1000, 9.7},
        {23, 30, 22, "RGGB", "off", "trilinear", 12, 0, 0.0},
        {18, 31, 0, "GBRG", "OrvelDefault", "trilinear", 16, -50, 1e6},
        {1, 1, 0, "GBRG", "free", "trilinear", 16, 256, 2.0},
    };
    const TemporaryDirectory directory;
    // Written once and shared by both sides. Cases with another preset leave the file name set, so
    // it must have no effect there.
    const std::string lutFile = directory.write("lut", fullXtcTable());
    for (const int threads : {1, 7}) {
        // One node for all cases, so that it has to notice every change.
        OperationRunner<PrepDebayer> fused(threads);
        fused.send("xtcLutFile", lutFile);
        for (const Case& c : cases) {
            OperationRunner<QLut> expansion(1, QLut(QLutDirection::Expand));
            OperationRunner<BayerXtc> crossTalk;
            OperationRunner<BayerColorBalance> balance;
            OperationRunner<QLut> compression(1, QLut(QLutDirection::Compress));
            expansion.shareInput();
            crossTalk.send("setXTCLut", lutFile);
            crossTalk.send("setPreset", c.preset);
            // The single node is switched off by a message of its own, whereas the fused node
            // takes "off" as a preset.
            crossTalk.send("disable", c.preset == "off");
            crossTalk.send("setLutInterpolation", c.interpolation);
            crossTalk.send("setImageDataOffsetValue", c.dataOffset);
            balance.send("setImageDataOffsetValue", c.dataOffset);
            // The fused node takes depths up to 32. The balance node gets at most 16, so the
            // comparison expects 32 to act like 16.
            balance.send("bitDepth", std::min(c.bitDepth, 16));
            fused.send("xtcPreset", c.preset);
            fused.send("xtcInterpolation", c.interpolation);
            fused.send("dataOffset", c.dataOffset);
            fused.send("bitDepth", c.bitDepth);
            // These names are understood by both nodes, so one list can feed them without
            // translation.
            for (const auto& [name, value] : MosaicGraph::Parameters{{"bayerPattern", c.pattern},
                                                                     {"overscan", c.overscan},
                                                                     {"setColorBalanceRed", c.red},
                                                                     {"setColorBalanceGreen", 1.1},
                                                                     {"setColorBalanceBlue", 2.1}})
            {
                balance.send(name, value);
                fused.send(name, value);
            }
            // Some codes lie beyond 12 bits.
            const Image codes =
                makeImage(1, c.rows, c.cols, [](int, int y, int x) { return referenceCode(y, x) + 50; });
            EXPECT_EQ(crcsOf(fused.run(codes)),
                      crcsOf(compression.run(balance.run(crossTalk.run(expansion.run(codes))))))
                << c.rows << "x" << c.cols << ", " << threads;
        }
    }
}

TEST(PrepDebayerTest, readsAnotherLutFileForNextFrame)
{
    const TemporaryDirectory directory;
    OperationRunner<PrepDebayer> runner;
    runner.send("xtcPreset", "free"s);
    // The picture has 6 rows, too few for the default overscan of 8.
    runner.send("overscan", 0);
    for (const int correction : {5, 40}) {
        std::string table = "XTCLUT\nN 2\nVERTICES 0 99\n";
        for (int row = 0; row < 8; ++row)
            table += formatString("%d %d %d %d 0\n", row % 2 * 99, row / 4 * 99, row / 2 % 2 * 99, correction);
        runner.send("xtcLutFile", directory.write(std::to_string(correction), table));
        const Image codes = makeImage(1, 6, 6, [](int, int, int) { return 300; });
        // Site 2, 2 lies in an even row, where the first table is subtracted: 295 with the first
        // file, 260 with the second. The second pass uses the same node, which must therefore drop
        // the table it has already read.
        EXPECT_EQ(runner.run(codes).plane(0).rowAddress(2)[2], 300 - correction);
    }
}

TEST(PrepDebayerTest, refusesInvalidData)
{
    OperationRunner<PrepDebayer> runner;
    // The checks are stricter than those of BayerPattern, which ignores blanks around the letters:
    // here "RGGB " is refused. Presets and interpolation names must match in case as well.
    for (const NodeMessage& message : std::vector<NodeMessage>{{"bayerPattern", "RGBG"s},
                                                               {"bayerPattern", "RGGB "s},
                                                               {"bitDepth", 0},
                                                               {"bitDepth", 33},
                                                               {"overscan", -1},
                                                               {"xtcInterpolation", "Trilinear"s},
                                                               {"xtcPreset", "Off"s}})
        EXPECT_TRUE(contains(runner.send(message.name, message.value).error.message(), ": invalid data "))
            << message.name;
    // No change, so the default is GRBG in either case and the refused patterns above have not
    // replaced it.
    EXPECT_FALSE(runner.send("bayerPattern", "grbg"s).stateChanged);

    runner.send("xtcPreset", "free"s);
    // No table file has been sent, so reading fails. The message with the preset is accepted, and
    // the error appears with each frame, not just the first.
    for (int frame = 0; frame < 2; ++frame)
        EXPECT_TRUE(contains(asResult([&] { runner.run(referenceCodes()); }).message(), "Failed to read XTC lut ''"));
}

}
}
